/*
 * Compares font names without regard to blanks, and reads the names of one font from its name
 * table, which the offset table at the font's place in the file leads to.
 */
#include "font/truetype/font_names.h"

#include <algorithm>

#include "font/truetype/offset_table.h"
#include "font/truetype/tables.h"

namespace TTF {

int CompareNames(const BSE::WChar* a, const BSE::WChar* b) {
  for (;; ++a, ++b) {
    while (*a == ' ') ++a;
    while (*b == ' ') ++b;
    // The closing zero is no blank, so the skipping stops at it; "Arial Bold" and "ArialBold" give
    // 0.
    if (*a != *b || !*a) return int(*a) - int(*b);
  }
}

bool IsOneOfNames(const BSE::WChar* name, const BSE::CWString& primary, const std::vector<BSE::CWString>& others) {
  auto matches = [name](const BSE::CWString& other) { return CompareNames(name, other) == 0; };
  return matches(primary) || std::ranges::any_of(others, matches);
}

bool ReadFontNames(const FONT::CFontData& file, size_t offset, BSE::CWString& primary,
                   std::vector<BSE::CWString>& others) {
  CName name;
  name.Refer(COffsetTable(file, offset).Find(Tag("name")));
  name.Parse(nullptr);
  BSE::CWString family, subfamily;
  return name.GetNames(family, subfamily, primary, others);
}

}  // namespace TTF
