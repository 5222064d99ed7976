#include "font/program/font_program_type1.h"

#include "bse/stream/stream.h"
#include "font/cff/cff.h"
#include "font/encoding/glyph_list.h"
#include "font/program/charstring_outline.h"
#include "font/type1/char_string_parser.h"

namespace PDF {

bool CFontProgramType1::Read(const FONT::CFontData& data, const BSE::WChar* faceName, bool checkGlyphs) {
  ClearCaches();
  m_File = data;
  m_Converted = {};
  // Damaged glyphs are found when they are converted, which spares interpreting each one twice.
  return m_Font.Read(data, false);
}

bool CFontProgramType1::Write(BSE::IStream* stream) {
  return BSE::IsValidStream(stream) && stream->WriteAll(m_File.GetData(), m_File.GetSize());
}

FONT::CFontData CFontProgramType1::GetRenderingData() {
  if (CFF::CCFF set; !m_Converted && set.CreateFromType1(m_Font)) m_Converted = WriteToMemory(set);
  return m_Converted;
}

const std::vector<double>& CFontProgramType1::GetWidths() {
  if (!m_Widths.empty()) return m_Widths;
  PFB::CType1CharWidthParser parser(&m_Font);
  for (const auto& glyph : m_Font.glyphs) m_Widths.push_back(Em * parser.Parse(glyph.program) * m_Font.FontMatrix[0]);
  return m_Widths;
}

const std::vector<const char*>& CFontProgramType1::GetGlyphNames() {
  if (m_GlyphNames.empty())
    for (const auto& glyph : m_Font.glyphs) m_GlyphNames.push_back(glyph.name);
  return m_GlyphNames;
}

const std::vector<uint16_t>& CFontProgramType1::GetUnicodes() {
  if (m_Unicodes.empty())
    for (const auto& glyph : m_Font.glyphs) m_Unicodes.push_back(GetGlyphNameUnicode(glyph.name));
  return m_Unicodes;
}

std::vector<uint16_t> CFontProgramType1::GetCodeToGlyphMap(int count, bool symbolic, const char* const* names) {
  return names ? FindGlyphs(count, names) : std::vector<uint16_t>();
}

int CFontProgramType1::GetWeight() const {
  return m_Font.Weight && std::string_view(m_Font.Weight) == "Bold" ? BoldWeight : NormalWeight;
}

bool CFontProgramType1::HasGlyphOutline(int glyph) {
  if (glyph < 0 || glyph >= GetGlyphCount()) return false;
  const FONT::CBytes program = m_Font.glyphs[glyph].program;
  return !program.empty() && PFB::CType1CharStringParser(&m_Font).ParseCharString(program) >= 0;
}

std::unique_ptr<COutline> CFontProgramType1::CreateOutline(int glyph, bool withStems) {
  return CreateCharStringOutline(m_Font, glyph, withStems);
}

}  // namespace PDF
