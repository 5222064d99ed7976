// A choice of pages that is given as text: "1-3,7,last", "odd,not_first". It serves documents of any length.
#pragma once

#include <string_view>
#include <vector>

#include "bse/text/cstring.h"

namespace PDF {

class CDocument;

class CPageRanges {
public:
  // From 1. A negative bound counts from the end: -1 is the last page.
  void AddRange(int first, int last) { m_ranges.push_back({first, last}); }

  // Adds numbers, ranges and the words "first", "last", "even", "odd", "all", "not_first" and "not_last", between
  // commas. False for null and at the first invalid range; what stood before it has been added.
  bool Parse(const char* text);
  bool Parse(const BSE::WChar* text);
  // Parses what Parse does, and also "^" before a number that counts from the end: "^3-^1".
  bool ParseExtended(const BSE::WChar* text);

  // "first" and "last" go before their negations, and those before everything else.
  bool Contains(int page, CDocument& document) const;

private:
  enum EFlag : unsigned { First = 1, Last = 2, Even = 4, Odd = 8, NotFirst = 16, NotLast = 32 };
  struct SRange {
    int first, last;
  };

  template <class T>
  bool ParseText(const T* text, bool extended);
  bool ParseToken(std::string_view token, bool extended);
  void AddKeywords(std::string_view text);

  std::vector<SRange> m_ranges;
  unsigned m_flags = 0;
};

}  // namespace PDF
