// Cutting down and merging of OpenType programs: their two parts keep the same glyphs in the same order.
#include "font/program/font_program_opentype.h"
#include "font/subset/merging.h"

namespace PDF {

// Lends the usage flags of a program to the part that has its outlines, which keeps them in step with its glyphs.
class CFontProgramOpenType::CUsageLoan {
public:
  explicit CUsageLoan(CFontProgramOpenType& program) : m_program(program) { Swap(); }
  ~CUsageLoan() { Swap(); }
  CUsageLoan(const CUsageLoan&) = delete;

private:
  void Swap() { m_program.m_usage.swap(m_program.m_glyphs->m_usage); }

  CFontProgramOpenType& m_program;
};

bool CFontProgramOpenType::Subset(uint32_t uses) {
  if (!HasGlyphUsage()) return false;
  if (HasCFF() && uses & ForCIDFont) return SubsetInPlace();
  if (HasCFF()) {
    const std::vector<uint8_t> needed = GetNeededGlyphs();
    if (std::ranges::count(needed, 0) && !m_tables.SubsetRenumbered(needed)) return false;
  }
  const CUsageLoan loan(*this);
  if (!m_glyphs->Subset(uses)) return false;
  DropGlyphCaches();
  return true;
}

// Some readers of a composite font take its CIDs, or what CIDToGIDMap makes of them, for numbers of glyphs, and some go
// through the charset. They agree as long as no glyph moves.
bool CFontProgramOpenType::SubsetInPlace() {
  std::vector<uint8_t> needed = GetNeededGlyphs();
  if (!std::ranges::count(needed, 0)) return false;
  while (!needed.back()) needed.pop_back();
  std::vector<uint8_t> stay(GetGlyphCount());
  std::fill_n(stay.begin(), needed.size(), 1);
  if (!m_tables.SubsetRenumbered(stay)) return false;
  m_cff.SubsetInPlace(needed);
  m_usage = std::move(needed);
  DropGlyphCaches();
  return true;
}

int CFontProgramOpenType::DuplicateGlyph(int glyph, int code, const char* name) {
  if (HasCFF()) {
    // Tables that do not describe every glyph can't describe the next one.
    const bool areInStep = m_tables.GetGlyphCount() == GetGlyphCount();
    if (!m_cff.CanDuplicate(glyph, code, name) || (areInStep && !m_tables.DuplicateGlyph(glyph, code, name))) return 0;
  }
  const CUsageLoan loan(*this);
  const int copy = m_glyphs->DuplicateGlyph(glyph, code, name);
  if (copy) DropGlyphCaches();
  return copy;
}

bool CFontProgramOpenType::CanMerge(const CFontProgramOpenType& other, uint32_t uses) const {
  if (HasCFF() != other.HasCFF()) return RefuseMerge("Aborting OTF merge because of different outline types.");
  if (HasVerticalOrigins() || other.HasVerticalOrigins())
    return RefuseMerge("Aborting OTF merge because of VORG table.");
  if ((m_cff.IsCIDKeyed() || other.m_cff.IsCIDKeyed()) && uses & (ForUnicodeFont | ForSymbolicFont))
    return RefuseMerge("Aborting OTF merge because of CFF font with CID extensions.");
  return true;
}

int CFontProgramOpenType::MergeProgram(CFontProgram& other, uint32_t uses) {
  auto* source = dynamic_cast<CFontProgramOpenType*>(&other);
  if (!source || !CanMerge(*source, uses)) return NotMerged;
  const CUsageLoan own(*this), others(*source);
  const auto mergeTables = [&](const CGlyphOrigins* origins) {
    return m_tables.MergeTrueType(source->m_tables, uses, origins);
  };
  const int result =
      !HasCFF() ? mergeTables(nullptr) : m_cff.MergeCFF(source->m_cff, uses, [&](const CGlyphOrigins& origins) {
        return mergeTables(&origins) != NotMerged;
      });
  if (result == Merged) DropGlyphCaches();
  return result;
}

void CFontProgramOpenType::AddFingerprint(CFingerprint& print) {
  if (HasCFF()) m_glyphs->AddFingerprint(print);
  static_cast<CFontProgram&>(m_tables).AddFingerprint(print);
}

void CFontProgramOpenType::AddGlyphFingerprint(CFingerprint& print, int glyph, bool withMetrics) {
  if (HasCFF()) m_glyphs->AddGlyphFingerprint(print, glyph, withMetrics);
  static_cast<CFontProgram&>(m_tables).AddGlyphFingerprint(print, glyph, withMetrics);
}

}  // namespace PDF
