// Finds the glyphs of a font program by their names.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <unordered_map>

namespace PDF {

// The Unicode value of a name of the glyph list or of the form uniXXXX; 0 for any other.
uint16_t GetUnicodeOfGlyphName(const char* name);

class CGlyphNameIndex {
public:
  // One name for each glyph, null for none. The names outlive the index.
  explicit CGlyphNameIndex(std::span<const char* const> names);

  // The first glyph of that name, or else the first whose name stands for the same character; NoGlyph for none.
  uint16_t Find(const char* name);

private:
  std::span<const char* const> m_Names;
  std::unordered_map<std::string_view, uint16_t> m_ByName;
  std::unordered_map<uint16_t, uint16_t> m_ByUnicode;  // made when first needed; then holds at least the key 0
};

}  // namespace PDF
