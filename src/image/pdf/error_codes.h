// The codes of the error catalog that images report.
#pragma once

namespace PDF::Code {

inline constexpr unsigned ShortImageData = 0x80410218;

}  // namespace PDF::Code
