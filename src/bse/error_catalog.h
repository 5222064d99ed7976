// The text of every error, warning and message code.
#pragma once

namespace BSE {

// The bits of a code that tell how grave it is. Below the lower one lie the errno values.
inline constexpr unsigned ErrorBit = 0x80000000, WarningBit = 0x8000, SeverityBits = ErrorBit | WarningBit;

inline constexpr unsigned UnknownError = 0x8030FFFF;

// The text that belongs to a code, or null. "%name%" stands for a property of the error.
const char16_t* FindMessage(unsigned code);

}  // namespace BSE
