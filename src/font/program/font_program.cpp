/*
 * Holds what all kinds of font programs share: caches filled on demand, figures derived from the
 * widths, and the flags of used glyphs. Changes to glyphs drop the caches but leave the flags;
 * reading a new program drops both.
 */
#include "font/program/font_program.h"

#include <algorithm>
#include <numeric>

#include "font/cmap/range_array.h"
#include "font/encoding/code_pages.h"
#include "font/program/outline.h"

namespace PDF {

CFontProgram::CFontProgram() = default;
CFontProgram::~CFontProgram() = default;

void CFontProgram::ClearCaches() {
  DropGlyphCaches();
  m_usage.clear();
  m_isChanged = false;
}

void CFontProgram::DropGlyphCaches() {
  m_widths.clear();
  m_glyphNames.clear();
  m_encoding.clear();
  m_unicodes.clear();
  m_outlines.clear();
  m_outlineMade.clear();
}

bool CFontProgram::ReplaceEncoding(const char* const* names) {
  if (!names || !SetEncoding(names)) return false;
  m_encoding.clear();
  return true;
}

bool CFontProgram::GetCodePageRanges(uint32_t (&ranges)[2]) {
  ranges[0] = ranges[1] = 0;
  CRangeArray codes, glyphs;
  GetUnicodeRanges(codes, glyphs);
  // Only the first word gets bits. Without a character map both stay 0, and the answer is still
  // true.
  for (const SCodeRange& characters : codes) ranges[0] |= GetCodePageBits(characters.first, characters.last);
  return true;
}

double CFontProgram::GetAverageWidth() {
  const std::vector<double>& widths = GetWidths();
  return widths.empty() ? 0 : std::accumulate(widths.begin(), widths.end(), 0.0) / widths.size();
}

double CFontProgram::GetMaxWidth() {
  const std::vector<double>& widths = GetWidths();
  return widths.empty() ? 0 : std::max(std::ranges::max(widths), 0.0);
}

const CFontProgram::COutline* CFontProgram::GetOutline(int glyph, bool withStems) {
  if (glyph < 0 || glyph >= GetGlyphCount()) return nullptr;
  m_outlines.resize(GetGlyphCount());
  m_outlineMade.resize(GetGlyphCount());
  // A flag of its own is needed because null is a valid result, which would otherwise be computed
  // at each call.
  if (!m_outlineMade[glyph]) {
    m_outlines[glyph] = CreateOutline(glyph, withStems);
    m_outlineMade[glyph] = true;
  }
  return m_outlines[glyph].get();
}

std::vector<uint8_t>& CFontProgram::GetGlyphUsage() {
  // Old flags survive and new glyphs start at 0. Once there are flags, IsChanged answers true even
  // if none is set.
  m_usage.resize(GetGlyphCount());
  return m_usage;
}

const BSE::WChar* CFontProgram::MakeSubsetTag() {
  constexpr size_t GroupSize = 24;  // six letters can tell that many bits apart
  constexpr int LetterCount = 26;
  if (m_usage.empty()) return nullptr;
  uint32_t value = 0;
  for (size_t first = 0; first < m_usage.size(); first += GroupSize) {
    uint32_t bits = 0;
    for (size_t i = first; i < std::min(first + GroupSize, m_usage.size()); ++i) bits = bits << 1 | (m_usage[i] != 0);
    // Groups are folded together, so different sets of more than 24 glyphs can share a tag.
    value ^= bits;
  }
  // Fills from the end and spares the terminating zero: flags 1, 0, 1 make the value 5 and the tag
  // AAAAAF.
  for (int i = int(std::size(m_subsetTag)) - 2; i >= 0; --i, value /= LetterCount)
    m_subsetTag[i] = BSE::WChar('A' + value % LetterCount);
  return m_subsetTag;
}

}  // namespace PDF
