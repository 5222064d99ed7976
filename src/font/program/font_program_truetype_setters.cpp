// Changes to the names and the metrics of a TrueType program.
#include <algorithm>
#include <cmath>

#include "font/program/font_program_truetype.h"

namespace PDF {

namespace {

// The width that each glyph is to have, 0 for one that stays as it is.
std::vector<double> GetTargetWidths(int glyphCount, const std::vector<uint16_t>& glyphs, const double* widths,
                                    std::span<const uint8_t> codeFlags) {
  std::vector<double> targets(glyphCount);
  for (size_t code = 0; code < glyphs.size(); ++code) {
    // Written as a negation so that a width that is not a number is skipped too, along with glyph
    // 0 and glyphs out of range.
    if (!glyphs[code] || glyphs[code] >= glyphCount || !(widths[code] > 0)) continue;
    double& target = targets[glyphs[code]];
    // Several codes may share a glyph. The first one sets the width; after that a code with a flag
    // entry replaces it only if the flag is set, and a code without an entry only if its width is
    // smaller. Without flags, 600 and then 500 give 500.
    if (!target || (code < codeFlags.size() ? codeFlags[code] : widths[code] < target)) target = widths[code];
  }
  return targets;
}

// Stretches the decoded glyph and answers its data.
FONT::CFontData Stretch(TTF::CTTF& font, double factor) {
  TTF::CGlyf stretched;
  // Works on a copy, so font.glyf keeps the glyph as decoded. Only x values change; heights stay
  // as they are.
  stretched.Assign(font.glyf);
  for (int16_t& x : stretched.x) x = TTF::RoundToUnits(x * factor);
  stretched.xMin = TTF::RoundToUnits(stretched.xMin * factor);
  stretched.xMax = TTF::RoundToUnits(stretched.xMax * factor);
  // The box of the font only grows here, even where the glyph becomes narrower.
  font.head.xMin = std::min(font.head.xMin, stretched.xMin);
  font.head.xMax = std::max(font.head.xMax, stretched.xMax);
  stretched.Serialize(&font);
  return stretched.Share();
}

}  // namespace

int16_t CFontProgramTrueType::ToUnits(double value) const {
  // The fraction is cut off towards zero. With 2048 units per em, a value of half of Em becomes
  // 1024.
  return TTF::RoundToUnits(std::trunc(m_font.head.unitsPerEm * value / Em));
}

bool CFontProgramTrueType::SetFontName(const BSE::WChar* name) {
  if (name) EditTables().SetNames(name);
  return name;
}

bool CFontProgramTrueType::SetWeight(int weight) {
  // The style bit is only ever set: a lighter weight leaves the tables untouched and still
  // succeeds.
  if (weight >= BoldWeight) EditTables().head.macStyle |= TTF::BoldStyle;
  return true;
}

bool CFontProgramTrueType::SetFlags(uint32_t flags) {
  if (!(flags & FontFlag::FixedPitch)) return true;
  EditTables().post.isFixedPitch = 1;
  m_font.Refresh(m_font.post);
  return true;
}

bool CFontProgramTrueType::SetItalicAngle(double degrees) {
  // The limit keeps the 16.16 value within int32_t, and the negated test also refuses a value that
  // is not a number. An angle of -12.5 is stored as -819200.
  if (!(std::abs(degrees) <= INT16_MAX)) return false;
  EditTables().post.italicAngle = int32_t(degrees * 0x10000);
  m_font.Refresh(m_font.post);
  return true;
}

bool CFontProgramTrueType::AddFontBBox(const double (&box)[4]) {
  // The box is ordered left, bottom, right, top, so its second and fourth values also serve as
  // descent and ascent.
  EditTables().head.Include({ToUnits(box[0]), ToUnits(box[1]), ToUnits(box[2]), ToUnits(box[3])});
  return SetDescent(box[1]) && SetAscent(box[3]);
}

bool CFontProgramTrueType::SetAscent(double ascent) {
  // Only raises the ascender: with 1900 in the font, 1800 changes nothing. SetDescent and
  // SetLeading likewise only extend what is there.
  m_font.hhea.ascender = std::max(m_font.hhea.ascender, ToUnits(ascent));
  EditTables().hhea.MarkChanged();
  return true;
}

bool CFontProgramTrueType::SetDescent(double descent) {
  m_font.hhea.descender = std::min(m_font.hhea.descender, ToUnits(descent));
  EditTables().hhea.MarkChanged();
  return true;
}

bool CFontProgramTrueType::SetLeading(double leading) {
  m_font.hhea.lineGap = std::max(m_font.hhea.lineGap, ToUnits(leading));
  EditTables().hhea.MarkChanged();
  return true;
}

bool CFontProgramTrueType::ScaleToWidths(const BSE::WChar* name, const char* const* glyphNames, const double* widths,
                                         std::span<const uint8_t> codeFlags) {
  constexpr double Unnoticed = 0.01;
  // The name is set last, so that a font refused by the other tests keeps its own. A null name
  // makes the whole call fail. The factor below divides by unitsPerEm, which therefore can't be 0.
  if (!m_font.head.unitsPerEm || m_font.IsOpenTypeCFF() || !SetFontName(name)) return false;
  const int count = GetGlyphCount();
  const std::vector<double> targets =
      GetTargetWidths(count, GetCodeToGlyphMap(SimpleCodeCount, !glyphNames, glyphNames), widths, codeFlags);
  m_font.SetGlyphCount(count);
  std::vector<FONT::CBytes> glyphs;
  // Holds the data of the stretched glyphs until SetGlyphs has received the list.
  std::vector<FONT::CFontData> stretched;
  for (int glyph = 0; glyph < count; ++glyph) {
    glyphs.push_back(m_font.GetGlyph(glyph));
    TTF::SMetric& metric = m_font.hmtx.metrics[glyph];
    // A glyph without a target keeps its data and metrics, and so does one with a zero advance,
    // for which no factor exists.
    if (!targets[glyph] || !metric.advance) continue;
    // An advance of 1024 at 2048 units per em is half of Em; a target of 0.6 Em then gives the
    // factor 1.2.
    const double factor = targets[glyph] / (metric.advance * Em / m_font.head.unitsPerEm);
    // ParseGlyph has to come before Stretch, which reads the glyph from m_font.glyf. Where the
    // change is within one percent, or the glyph is a composite, the points stay and only the
    // metrics below are scaled.
    if (std::abs(factor - 1) > Unnoticed && ParseGlyph(glyph) && !m_font.glyf.IsComposite())
      glyphs.back() = stretched.emplace_back(Stretch(m_font, factor)).GetBytes();
    metric = {TTF::RoundToAdvance(metric.advance * factor), TTF::RoundToUnits(metric.sideBearing * factor)};
    m_font.hhea.Include(metric, TTF::GetGlyphBox(glyphs.back()));
  }
  m_font.SetGlyphs(glyphs);
  // The caches still describe the glyphs as they were before SetGlyphs.
  OnGlyphsChanged();
  return true;
}

}  // namespace PDF
