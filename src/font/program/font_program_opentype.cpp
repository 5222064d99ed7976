#include "font/program/font_program_opentype.h"

#include <cmath>

namespace PDF {

namespace {

constexpr uint32_t CFFTag = TTF::Tag("CFF ");

}  // namespace

bool CFontProgramOpenType::Read(const FONT::CFontData& data, const BSE::WChar* faceName, bool checkGlyphs) {
  ClearCaches();
  m_glyphs = &m_tables;
  if (!m_tables.Read(data, faceName, checkGlyphs)) return false;
  const TTF::CTTF& tables = m_tables.GetTables();
  const TTF::CTable* outlines = tables.FindTable(CFFTag);
  if (!outlines || !tables.IsOpenTypeCFF()) return true;
  m_glyphs = &m_cff;
  return m_cff.Read(outlines->Share(), faceName, checkGlyphs);
}

bool CFontProgramOpenType::Write(BSE::IStream* stream) {
  if (HasCFF()) m_tables.GetTables().FindTable(CFFTag)->Refer(m_cff.GetRenderingData());
  return m_tables.Write(stream);
}

// The CFF table is a font by itself, and one that does not depend on the other tables being there and sound. Only when
// they give the em another size than it does are they needed.
FONT::CFontData CFontProgramOpenType::GetRenderingData() {
  const int unitsPerEm = m_tables.GetTables().head.unitsPerEm;
  const bool standsAlone = HasCFF() && (!unitsPerEm || std::abs(unitsPerEm * m_cff.GetGlyphScale(0) - 1) < 0.01);
  return standsAlone ? m_cff.GetRenderingData() : m_tables.GetRenderingData();
}

const std::vector<double>& CFontProgramOpenType::GetWidths() {
  if (!m_widths.empty()) return m_widths;
  m_widths = m_tables.GetWidths();
  if (HasCFF() && m_widths.size() < size_t(GetGlyphCount())) {
    const std::vector<double>& own = m_cff.GetWidths();
    m_widths.insert(m_widths.end(), own.begin() + m_widths.size(), own.end());
  }
  m_widths.resize(GetGlyphCount());
  return m_widths;
}

std::vector<uint16_t> CFontProgramOpenType::GetCodeToGlyphMap(int count, bool symbolic, const char* const* names) {
  // Outlines without names are reached through the character map.
  const bool needsTables = names && IsCIDKeyed() && m_tables.FindCMapSubtable(symbolic);
  return (needsTables ? &m_tables : m_glyphs)->GetCodeToGlyphMap(count, symbolic, names);
}

}  // namespace PDF
