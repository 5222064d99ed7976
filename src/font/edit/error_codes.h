// The codes of the error catalog that the decoders of text report.
#pragma once

namespace DOC::Code {

inline constexpr unsigned UndecodableText = 0x80310002;
inline constexpr unsigned UnexpectedCmapToken = 0x80310010;
inline constexpr unsigned CodeLengthMismatch = 0x80310011;
inline constexpr unsigned BackwardCodeRange = 0x80310012;
inline constexpr unsigned WrongStringCount = 0x80310013;
inline constexpr unsigned ConflictingCidSystem = 0x80310014;
inline constexpr unsigned UnknownCidSystem = 0x80310015;

}  // namespace DOC::Code
