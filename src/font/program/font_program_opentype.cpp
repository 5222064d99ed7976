/*
 * Treats an OpenType file as two programs, its TrueType tables and the CFF font in one of them,
 * and joins them again for output. Read decides which part has the outlines, and later calls
 * follow that choice. A changed CFF font gets into the file through StoreOutlines, which therefore
 * runs before the tables are written.
 */
#include "font/program/font_program_opentype.h"

#include <cmath>

namespace PDF {

namespace {

constexpr uint32_t CFFTag = TTF::Tag("CFF ");

}  // namespace

bool CFontProgramOpenType::Read(const FONT::CFontData& data, const BSE::WChar* faceName, bool checkGlyphs) {
  ClearCaches();
  // Until a CFF table is found the TrueType part answers for the glyphs.
  m_glyphs = &m_tables;
  if (!m_tables.Read(data, faceName, checkGlyphs)) return false;
  const TTF::CTTF& tables = m_tables.GetTables();
  const TTF::CTable* outlines = tables.FindTable(CFFTag);
  if (!outlines || !tables.IsOpenTypeCFF()) return true;
  m_glyphs = &m_cff;
  return m_cff.Read(outlines->Share(), faceName, checkGlyphs);
}

bool CFontProgramOpenType::StoreOutlines() {
  if (!HasCFF()) return true;
  const FONT::CFontData outlines = m_cff.GetRenderingData();
  // Other bytes than those in the table mean that the CFF font was written anew. The table exists
  // here, since HasCFF is true only after Read found it.
  if (outlines && outlines.GetData() != m_tables.GetTables().FindTable(CFFTag)->GetData())
    m_tables.EditTables().FindTable(CFFTag)->Refer(outlines);
  return bool(outlines);
}

bool CFontProgramOpenType::Write(BSE::IStream* stream) { return StoreOutlines() && m_tables.Write(stream); }

// The CFF table is a font by itself, and one that does not depend on the other tables being there and sound. Only when
// they give the em another size than it does are they needed.
bool CFontProgramOpenType::OutlinesStandAlone() const {
  const int unitsPerEm = m_tables.GetTables().head.unitsPerEm;
  // With 1000 units and a glyph scale of 0.001 the product is 1 and the sizes agree; 2048 units
  // would give 2.048, and the tables are needed.
  return HasCFF() && (!unitsPerEm || std::abs(unitsPerEm * m_cff.GetGlyphScale(0) - 1) < 0.01);
}

FONT::CFontData CFontProgramOpenType::GetRenderingData() {
  if (OutlinesStandAlone()) return m_cff.GetRenderingData();
  return StoreOutlines() ? m_tables.GetRenderingData() : FONT::CFontData();
}

std::unique_ptr<CFontProgram> CFontProgramOpenType::ExtractInnerProgram() {
  const FONT::CFontData file = HasCFF() ? m_cff.GetRenderingData() : m_tables.EditTables().Build();
  std::unique_ptr<CFontProgram> inner = file ? Create(file, nullptr, false) : nullptr;
  if (inner && HasGlyphUsage()) {
    inner->m_usage = m_usage;
    // The usage flags must match the glyph count of the program just opened.
    inner->m_usage.resize(inner->GetGlyphCount());
  }
  return inner;
}

bool CFontProgramOpenType::RepairCharMap() {
  m_cff.UseGlyphNumbersAsCIDs();
  return true;
}

const std::vector<double>& CFontProgramOpenType::GetWidths() {
  if (!m_widths.empty()) return m_widths;
  m_widths = m_tables.GetWidths();
  // The tables' widths take precedence. If they cover 3 of 5 glyphs, the CFF font supplies those
  // of glyphs 3 and 4.
  if (HasCFF() && m_widths.size() < size_t(GetGlyphCount())) {
    const std::vector<double>& own = m_cff.GetWidths();
    m_widths.insert(m_widths.end(), own.begin() + m_widths.size(), own.end());
  }
  m_widths.resize(GetGlyphCount());
  return m_widths;
}

// Outlines without names are reached through the character map.
CFontProgram& CFontProgramOpenType::GetMapper(bool symbolic, const char* const* names) {
  return names && IsCIDKeyed() && m_tables.FindCMapSubtable(symbolic) ? m_tables : *m_glyphs;
}

}  // namespace PDF
