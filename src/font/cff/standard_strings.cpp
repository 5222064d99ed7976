/*
 * Looks up predefined strings, charsets and encodings in constant tables; a string is found by
 * number through its offset, or by text through a sorted list of numbers.
 */
#include "font/cff/standard_strings.h"

#include <algorithm>
#include <iterator>

namespace CFF {

namespace {
#include "font/cff/standard_strings_table.inc"
}  // namespace

const char* GetStandardString(unsigned sid) { return StandardStrings + StandardStringOffsets[sid]; }

// The list has to be sorted as string_view compares. The search gives the first string not below
// the text, so equality is tested afterwards.
int FindStandardString(std::string_view text) {
  const uint16_t* end = std::end(SortedStandardStrings);
  const uint16_t* found = std::lower_bound(
      std::begin(SortedStandardStrings), end, text,
      [](uint16_t sid, std::string_view text) { return std::string_view(GetStandardString(sid)) < text; });
  return found != end && GetStandardString(*found) == text ? *found : -1;
}

std::span<const uint16_t> GetPredefinedCharset(int id) {
  switch (id) {
    case ISOAdobeCharsetID:
      return ISOAdobeCharset;
    case ExpertCharsetID:
      return ExpertCharset;
    default:
      return ExpertSubsetCharset;
  }
}

std::span<const uint16_t, 256> GetPredefinedEncoding(int id) {
  return id == StandardEncodingID ? StandardEncoding : ExpertEncoding;
}

}  // namespace CFF
