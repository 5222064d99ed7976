// The codes of the error catalog that copying a document reports.
#pragma once

namespace PDF::Code {

inline constexpr unsigned BadCopyArgument = 0x80300052;
inline constexpr unsigned NoPagesToCopy = 0x80410408;
inline constexpr unsigned CannotLinearizeVersion = 0x83410546;

}  // namespace PDF::Code
