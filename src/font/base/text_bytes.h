// The bytes of a font program seen as text, and the other way round.
#pragma once

#include <string_view>

#include "font/base/font_data.h"

namespace FONT {

inline std::string_view ToText(CBytes bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }
inline std::string_view ToText(const char* text) { return text ? text : ""; }
inline CBytes ToBytes(std::string_view text) {
  return {reinterpret_cast<const unsigned char*>(text.data()), text.size()};
}

}  // namespace FONT
