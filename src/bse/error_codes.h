// The codes of the error catalog that the base services report.
#pragma once

namespace BSE::Code {

// Filters.
inline constexpr unsigned ASCII85GroupTooLarge = 0x80300002;
// In ASCII85, 'z' stands for four zero bytes and may come only between groups.
inline constexpr unsigned ASCII85ZeroGroupInside = 0x80300003;
// A last group of n digits gives n - 1 bytes, so a single digit would give none.
inline constexpr unsigned ASCII85LoneDigit = 0x80300004;
inline constexpr unsigned ASCII85InvalidCharacter = 0x80300005;
inline constexpr unsigned ASCII85MissingEnd = 0x80300006;
inline constexpr unsigned InvalidHexCharacter = 0x80300007;
inline constexpr unsigned FaxLineTooLong = 0x80300009;
inline constexpr unsigned FaxUnknownExtension1D = 0x8030000A;
inline constexpr unsigned FaxInvalid1D = 0x8030000B;
inline constexpr unsigned FaxUnknownExtension2D = 0x8030000C;
inline constexpr unsigned FaxInvalid2D = 0x8030000D;
inline constexpr unsigned LZWMissingEnd = 0x80300019;
inline constexpr unsigned LZWInvalidCode = 0x8030001A;

// The network.
inline constexpr unsigned CannotConnect = 0x8030001D;
// FindMessage looks a code up by its number, so one without a row in the table has no text, and
// GetMessage returns 0 for it.
inline constexpr unsigned NoResponse = 0x8030001E;
inline constexpr unsigned CannotSend = 0x8030001F;
inline constexpr unsigned UnwantedStatus = 0x80300020;
inline constexpr unsigned MessageFormatError = 0x80300022;
// Codes are grouped by subject and not by number: this one is higher than the first stream code,
// 0x80300040. Look through the whole list before taking a new number.
inline constexpr unsigned InvalidChunk = 0x80300044;

// Streams and text.
inline constexpr unsigned UnexpectedEnd = 0x80300040;
inline constexpr unsigned InvalidUtf8 = 0x80300041;
inline constexpr unsigned InvalidUtf16 = 0x80300042;
inline constexpr unsigned CannotRead = 0x80300060;
inline constexpr unsigned CannotWrite = 0x80300061;
inline constexpr unsigned CannotSeek = 0x80300062;

// Anywhere.
inline constexpr unsigned TaskFailed = 0x80300033;
inline constexpr unsigned FeatureNotImplemented = 0x80300050;
inline constexpr unsigned OutOfMemory = 0x80308001;

}  // namespace BSE::Code
