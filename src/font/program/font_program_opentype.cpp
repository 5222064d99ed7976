#include "font/program/font_program_opentype.h"

#include <cmath>

namespace PDF {

namespace {

constexpr uint32_t CFFTag = TTF::Tag("CFF ");

}  // namespace

bool CFontProgramOpenType::Read(const FONT::CFontData& data, const BSE::WChar* faceName, bool checkGlyphs) {
  ClearCaches();
  m_Glyphs = &m_Tables;
  if (!m_Tables.Read(data, faceName, checkGlyphs)) return false;
  const TTF::CTTF& tables = m_Tables.GetTables();
  const TTF::CTable* outlines = tables.FindTable(CFFTag);
  if (!outlines || !tables.IsOpenTypeCFF()) return true;
  m_Glyphs = &m_CFF;
  return m_CFF.Read(outlines->Share(), faceName, checkGlyphs);
}

bool CFontProgramOpenType::Write(BSE::IStream* stream) {
  if (HasCFF()) m_Tables.GetTables().FindTable(CFFTag)->Refer(m_CFF.GetRenderingData());
  return m_Tables.Write(stream);
}

// The CFF table is a font by itself, and one that does not depend on the other tables being there and sound. Only when
// they give the em another size than it does are they needed.
FONT::CFontData CFontProgramOpenType::GetRenderingData() {
  const int unitsPerEm = m_Tables.GetTables().head.unitsPerEm;
  const bool standsAlone = HasCFF() && (!unitsPerEm || std::abs(unitsPerEm * m_CFF.GetGlyphScale(0) - 1) < 0.01);
  return standsAlone ? m_CFF.GetRenderingData() : m_Tables.GetRenderingData();
}

const std::vector<double>& CFontProgramOpenType::GetWidths() {
  if (!m_Widths.empty()) return m_Widths;
  m_Widths = m_Tables.GetWidths();
  if (HasCFF() && m_Widths.size() < size_t(GetGlyphCount())) {
    const std::vector<double>& own = m_CFF.GetWidths();
    m_Widths.insert(m_Widths.end(), own.begin() + m_Widths.size(), own.end());
  }
  m_Widths.resize(GetGlyphCount());
  return m_Widths;
}

std::vector<uint16_t> CFontProgramOpenType::GetCodeToGlyphMap(int count, bool symbolic, const char* const* names) {
  // Outlines without names are reached through the character map.
  const bool needsTables = names && IsCIDKeyed() && m_Tables.FindCMapSubtable(symbolic);
  return (needsTables ? &m_Tables : m_Glyphs)->GetCodeToGlyphMap(count, symbolic, names);
}

}  // namespace PDF
