// From characters to the names that one font or encoding has for their glyphs.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

namespace PDF {

class CUnicodeToGlyphNameMap {
public:
  // The names outlive the map.
  CUnicodeToGlyphNameMap(int count, const char16_t* unicodes, const char* const* names) {
    for (int i = 0; i < count; ++i) m_entries.push_back({unicodes[i], names[i]});
    std::ranges::stable_sort(m_entries, {}, &SEntry::unicode);
  }

  // The first name that was given for the character; null for none.
  const char* Find(char16_t unicode) const {
    const auto found = std::ranges::lower_bound(m_entries, unicode, {}, &SEntry::unicode);
    return found != m_entries.end() && found->unicode == unicode ? found->name : nullptr;
  }

private:
  struct SEntry {
    char16_t unicode;
    const char* name;
  };
  std::vector<SEntry> m_entries;
};

}  // namespace PDF
