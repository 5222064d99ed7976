// What the XML parser reports, each with "message", "line" and "column".
#pragma once

namespace XML::Code {

inline constexpr unsigned FatalError = 0x8A080000;
inline constexpr unsigned Error = 0x0A088000;
inline constexpr unsigned Warning = 0x0A080000;

}  // namespace XML::Code
