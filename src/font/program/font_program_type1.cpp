/*
 * Keeps one parsed Type 1 font and answers questions about it from caches that are filled on
 * demand: widths, names, characters, a verdict on each glyph and a CFF conversion for rendering.
 * Changes go through EditFont, which drops the conversion; when the glyphs themselves change,
 * OnGlyphsChanged must drop the rest. Outlines are made only of glyphs whose program has passed
 * the check in HasGlyphOutline.
 */
#include "font/program/font_program_type1.h"

#include "font/cff/cff.h"
#include "font/encoding/glyph_list.h"
#include "font/program/charstring_outline.h"

namespace PDF {

bool CFontProgramType1::Read(const FONT::CFontData& data, const BSE::WChar* faceName, bool checkGlyphs) {
  ClearCaches();
  m_converted = {};
  m_isSound.clear();
  // Damaged glyphs are found when they are converted, which spares interpreting each one twice.
  return m_font.Read(data, false);
}

bool CFontProgramType1::Write(BSE::IStream* stream) {
  PFB::CPFB written = m_font;  // writing adds glyphs and mends the encoding
  if (!written.Write(stream, false)) return false;
  // The lengths are the only thing taken back from the copy, so that GetLength1 matches what was
  // written. If writing fails, m_font stays as it was.
  m_font.clearTextLength = written.clearTextLength;
  m_font.encryptedLength = written.encryptedLength;
  m_font.trailerLength = written.trailerLength;
  return true;
}

PFB::CPFB& CFontProgramType1::EditFont() {
  m_converted = {};
  m_isChanged = true;
  return m_font;
}

void CFontProgramType1::OnGlyphsChanged() {
  DropGlyphCaches();
  m_isSound.clear();
  // Usage is kept for each glyph, so its size follows the glyph count.
  if (HasGlyphUsage()) m_usage.resize(GetGlyphCount());
}

bool CFontProgramType1::SetFontName(const BSE::WChar* name) {
  if (!name) return false;
  const std::string bytes = EncodeFontName(name);
  EditFont().SetFontName(bytes.c_str(), bytes.c_str());
  return true;
}

bool CFontProgramType1::SetEncoding(const char* const* names) {
  EditFont().SetEncoding(names);
  return true;
}

bool CFontProgramType1::SetWeight(int weight) {
  if (weight == BoldWeight) EditFont().Weight = "Bold";
  return true;
}

FONT::CFontData CFontProgramType1::GetRenderingData() {
  // A CID-keyed font is never converted, so the result for it is empty data.
  if (m_converted || m_font.IsCIDKeyed()) return m_converted;
  CFF::CCFF set;
  set.CreateFromType1(m_font);  // where glyphs are lost, the others can still be drawn
  m_converted = WriteToMemory(set);
  return m_converted;
}

const std::vector<double>& CFontProgramType1::GetWidths() {
  if (!m_widths.empty()) return m_widths;
  PFB::CType1CharWidthParser parser(&m_font);
  // FontMatrix[0] turns glyph units into ems: a width of 500 with a matrix entry of 0.001 is half
  // of Em.
  for (const auto& glyph : m_font.glyphs) m_widths.push_back(Em * parser.Parse(glyph.program) * m_font.FontMatrix[0]);
  return m_widths;
}

const std::vector<const char*>& CFontProgramType1::GetGlyphNames() {
  if (m_glyphNames.empty())
    for (const auto& glyph : m_font.glyphs) m_glyphNames.push_back(glyph.name);
  return m_glyphNames;
}

const std::vector<BSE::WChar>& CFontProgramType1::GetUnicodes() {
  if (m_unicodes.empty())
    for (const auto& glyph : m_font.glyphs) m_unicodes.push_back(GetGlyphNameUnicode(glyph.name));
  return m_unicodes;
}

std::vector<uint16_t> CFontProgramType1::GetCodeToGlyphMap(int count, bool symbolic, const char* const* names) {
  // Without names there is nothing to look up, and the map comes back empty rather than filled
  // with NoGlyph.
  return names ? FindGlyphs(count, names) : std::vector<uint16_t>();
}

int CFontProgramType1::GetWeight() const {
  return m_font.Weight && std::string_view(m_font.Weight) == "Bold" ? BoldWeight : RegularWeight;
}

bool CFontProgramType1::HasGlyphOutline(int glyph) {
  if (glyph < 0 || glyph >= GetGlyphCount()) return false;
  const FONT::CBytes program = m_font.glyphs[glyph].program;
  // Resizing keeps the verdicts already reached, and new entries start out unset.
  m_isSound.resize(GetGlyphCount());
  // Each program is interpreted at most once until the verdicts are cleared. An empty program or a
  // negative parser result makes the glyph unsound.
  if (!m_isSound[glyph]) m_isSound[glyph] = !program.empty() && m_checker.ParseCharString(program) >= 0;
  return *m_isSound[glyph];
}

bool CFontProgramType1::IsGlyphDamaged(int glyph) {
  // Any glyph that fails the check counts as damaged, also one with an empty program. Numbers out
  // of range don't.
  return glyph >= 0 && glyph < GetGlyphCount() && !HasGlyphOutline(glyph);
}

std::unique_ptr<CFontProgram::COutline> CFontProgramType1::CreateOutline(int glyph, bool withStems) {
  return HasGlyphOutline(glyph) ? CreateCharStringOutline(m_font, glyph, withStems) : nullptr;
}

}  // namespace PDF
