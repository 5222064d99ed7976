// The strings, charsets and encodings that the Compact Font Format predefines.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace CFF {

inline constexpr unsigned StandardStringCount = 391;

const char* GetStandardString(unsigned sid);    // sid below StandardStringCount
int FindStandardString(std::string_view text);  // its SID, or -1

// SIDs by glyph; 0 ISOAdobe, 1 Expert, 2 ExpertSubset.
std::span<const uint16_t> GetPredefinedCharset(int number);
// SIDs by character code; 0 Standard, 1 Expert.
std::span<const uint16_t, 256> GetPredefinedEncoding(int number);

}  // namespace CFF
