/*
 * Looks glyphs up first by exact name, then by the character that a name stands for. The table of
 * characters is built only when a name is first missed, as many lookups never need it.
 */
#include "font/program/glyph_name_index.h"

#include <algorithm>
#include <charconv>

#include "font/encoding/glyph_list.h"
#include "font/program/font_program.h"

namespace PDF {

uint16_t GetUnicodeOfGlyphName(const char* name) {
  if (!name) return 0;
  constexpr std::string_view Prefix = "uni";
  if (const std::string_view text = name; text.size() == Prefix.size() + 4 && text.starts_with(Prefix)) {
    uint16_t value = 0;
    // The parser must stop at the terminator: uni0041 gives 0x41, while uni00G1 goes on to the
    // glyph list.
    if (!*std::from_chars(name + Prefix.size(), name + text.size(), value, 16).ptr) return value;
  }
  return GetGlyphNameUnicode(name);
}

CGlyphNameIndex::CGlyphNameIndex(std::span<const char* const> names)
    : m_Names(names.first(std::min<size_t>(names.size(), NoGlyph))) {
  m_ByName.reserve(m_Names.size());
  for (size_t glyph = 0; glyph < m_Names.size(); ++glyph)
    if (m_Names[glyph]) m_ByName.try_emplace(m_Names[glyph], uint16_t(glyph));
}

uint16_t CGlyphNameIndex::Find(const char* name) {
  if (!name || !*name) return NoGlyph;
  if (std::string_view(name) == ".notdef") return 0;
  if (const auto found = m_ByName.find(name); found != m_ByName.end()) return found->second;
  if (m_ByUnicode.empty()) {
    // Names without a character have the value 0. Taking that key beforehand makes them find
    // NoGlyph instead of each other.
    m_ByUnicode[0] = NoGlyph;
    for (size_t glyph = 0; glyph < m_Names.size(); ++glyph)
      m_ByUnicode.try_emplace(GetUnicodeOfGlyphName(m_Names[glyph]), uint16_t(glyph));
  }
  const auto found = m_ByUnicode.find(GetUnicodeOfGlyphName(name));
  return found == m_ByUnicode.end() ? NoGlyph : found->second;
}

}  // namespace PDF
