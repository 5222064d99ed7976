// The strings, charsets and encodings that the Compact Font Format predefines.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace CFF {

inline constexpr unsigned StandardStringCount = 391;

const char* GetStandardString(unsigned sid);    // sid below StandardStringCount
int FindStandardString(std::string_view text);  // its SID, or -1

// Offsets of charsets and encodings below these counts are no offsets, but name a predefined one.
enum EPredefinedCharset { ISOAdobeCharsetID, ExpertCharsetID, ExpertSubsetCharsetID, PredefinedCharsetCount };
enum EPredefinedEncoding { StandardEncodingID, ExpertEncodingID, PredefinedEncodingCount };
// In the format byte of any other encoding: further codes follow.
inline constexpr int HasSupplements = 0x80;

std::span<const uint16_t> GetPredefinedCharset(int id);        // SIDs by glyph
std::span<const uint16_t, 256> GetPredefinedEncoding(int id);  // SIDs by character code

}  // namespace CFF
