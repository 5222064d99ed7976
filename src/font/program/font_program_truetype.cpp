/*
 * Loads a TrueType font into parsed tables and answers questions about its names, metrics and
 * style from them. Read fills m_font and keeps the input bytes in m_file while they still match
 * the tables. EditTables drops those bytes, so the next GetRenderingData builds new ones. Lengths
 * in font units are divided by head.unitsPerEm, and a font where that is zero gets 0, an empty
 * list or false instead.
 */
#include "font/program/font_program_truetype.h"

#include <cmath>

namespace PDF {

namespace {

using enum TTF::EMacStyle;

// The high byte of sFamilyClass; those below sans serif have serifs.
constexpr int SansSerifClass = 8, ScriptClass = 10;

}  // namespace

bool CFontProgramTrueType::Read(const FONT::CFontData& data, const BSE::WChar* faceName, bool checkGlyphs) {
  ClearCaches();
  const bool isRead = m_font.Read(data, faceName, checkGlyphs);
  // The bytes of a repaired font differ from its tables, and those of a collection hold more than
  // the face that was read.
  const bool isAsRead = !m_font.repaired && TTF::GetFileVersion(data.GetBytes()) != TTF::CollectionVersion;
  m_file = isAsRead ? data : FONT::CFontData();
  return isRead;
}

FONT::CFontData CFontProgramTrueType::GetRenderingData() {
  if (!m_file) m_file = m_font.Build();
  return m_file;
}

TTF::CTTF& CFontProgramTrueType::EditTables() {
  // Call this before each round of changes: a file built by GetRenderingData in between stays
  // cached and would lack whatever is changed later through an older reference.
  m_file = {};
  m_isChanged = true;
  return m_font;
}

void CFontProgramTrueType::OnGlyphsChanged() {
  DropGlyphCaches();
  if (HasGlyphUsage()) m_usage.resize(GetGlyphCount());
}

double CFontProgramTrueType::Scale(int value) const {
  // With 2048 units per em, 1434 units give 700.
  return m_font.head.unitsPerEm ? std::round(value * Em / m_font.head.unitsPerEm) : 0;
}

const std::vector<double>& CFontProgramTrueType::GetWidths() {
  if (m_widths.empty() && m_font.head.unitsPerEm)
    for (const TTF::SMetric& metric : m_font.hmtx.metrics)
      m_widths.push_back(metric.advance * Em / m_font.head.unitsPerEm);
  return m_widths;
}

bool CFontProgramTrueType::GetCodePageRanges(uint32_t (&ranges)[2]) {
  ranges[0] = m_font.OS_2.ulCodePageRange1;
  ranges[1] = m_font.OS_2.ulCodePageRange2;
  return ranges[0] || ranges[1] || CFontProgram::GetCodePageRanges(ranges);
}

const BSE::WChar* CFontProgramTrueType::GetFontName() {
  constexpr size_t MaxLength = 255;
  BSE::CWString family, subfamily, primary;
  std::vector<BSE::CWString> others;
  if (!m_font.name.GetNames(family, subfamily, primary, others)) return nullptr;
  m_fontName.Empty();
  // "Times New Roman" becomes "TimesNewRoman"; units past the limit are dropped.
  for (BSE::WChar unit : primary.GetView())
    if (unit != ' ' && m_fontName.GetLength() < MaxLength) m_fontName += unit;
  return m_fontName;
}

bool CFontProgramTrueType::GetFontMatrix(double (&matrix)[6]) const {
  if (!m_font.head.unitsPerEm) return false;
  matrix[0] = matrix[3] = 1.0 / m_font.head.unitsPerEm;
  matrix[1] = matrix[2] = matrix[4] = matrix[5] = 0;
  return true;
}

bool CFontProgramTrueType::GetFontBBox(double (&box)[4]) const {
  const TTF::CHead& head = m_font.head;
  if (!head.unitsPerEm) return false;
  box[0] = Scale(head.xMin);
  box[1] = Scale(head.yMin);
  box[2] = Scale(head.xMax);
  box[3] = Scale(head.yMax);
  return true;
}

const char* CFontProgramTrueType::GetStretch() const {
  const int style = m_font.head.macStyle;
  // Condensed wins when both bits are set.
  return style & CondensedStyle ? "Condensed" : style & ExtendedStyle ? "Expanded" : "Normal";
}

int CFontProgramTrueType::GetWeight() const {
  return HasOS2() ? m_font.OS_2.usWeightClass : m_font.head.macStyle & BoldStyle ? BoldWeight : RegularWeight;
}

uint32_t CFontProgramTrueType::GetFlags() const {
  uint32_t flags = m_font.head.macStyle & ItalicStyle ? FontFlag::Italic : 0;
  if (HasOS2()) {
    // A class of 0x0805 gives 8, which is sans serif and sets no flag here.
    const int familyClass = m_font.OS_2.sFamilyClass >> 8;
    flags |= familyClass < SansSerifClass ? FontFlag::Serif : familyClass == ScriptClass ? FontFlag::Script : 0;
  }
  if (HasPost())
    flags |= (m_font.post.isFixedPitch ? FontFlag::FixedPitch : 0) | (m_font.post.italicAngle ? FontFlag::Italic : 0);
  // A Windows Unicode map rules out symbolic. Without one, the font is symbolic if it has a
  // Windows symbol map or no usable map at all, so a Macintosh Roman map alone leaves it
  // nonsymbolic.
  const bool symbolic = !FindSubtable(TTF::Windows, TTF::WindowsUnicode) &&
                        (FindSubtable(TTF::Windows, TTF::WindowsSymbol) || !FindCMapSubtable(false));
  return flags | (symbolic ? FontFlag::Symbolic : FontFlag::Nonsymbolic);
}

double CFontProgramTrueType::GetItalicAngle() const {
  // The angle is a 16.16 fixed-point number, rounded here to tenths of a degree: -819200 gives
  // -125, then -12.5.
  return HasPost() ? std::round(m_font.post.italicAngle * 10.0 / 0x10000) / 10 : 0;
}

}  // namespace PDF
