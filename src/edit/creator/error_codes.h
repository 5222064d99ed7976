// The codes that a creator reports. Their texts stand in the error catalog.
#pragma once

namespace PDF::Code {

inline constexpr unsigned UnreadableFontProgram = 0x8A1A0001;

}  // namespace PDF::Code
