// Cutting down and merging of Type 1 programs.
#include <unordered_map>

#include "font/cff/operators.h"
#include "font/program/font_program_type1.h"
#include "font/subset/charstring_checkers.h"
#include "font/subset/fingerprint.h"
#include "font/subset/merging.h"

namespace PDF {

namespace {

// Type 1 glyph programs call subroutines by number, so the two lists must agree entry by entry
// before a glyph can move between fonts.
bool ShapeGlyphsAlike(const PFB::CPFB& a, const PFB::CPFB& b) {
  return !a.IsCIDKeyed() && !b.IsCIDKeyed() && AreNear(a.FontMatrix, b.FontMatrix, 1e-6) &&
         AreNear(a.BlueValues, b.BlueValues, 0.01) && AreNear(a.OtherBlues, b.OtherBlues, 0.01) &&
         a.WeightVector == b.WeightVector && std::ranges::equal(a.Subrs, b.Subrs, AreSame);
}

// Finds out what a merge would do, and then does it.
class CType1Merge {
public:
  CType1Merge(const PFB::CPFB& own, const PFB::CPFB& other) : m_own(own), m_other(other) {
    for (size_t glyph = 0; glyph < own.glyphs.size(); ++glyph)
      m_byName.emplace(FONT::ToText(own.glyphs[glyph].name), int(glyph));
  }

  // Gives each glyph of the other font its index in the merged font, without touching either font.
  // With 5 own glyphs, a shared name at 2 and then a new name give places {2, 5} and a count of 6.
  // It adds to m_byName and places, so it may run only once per object.
  int Plan(uint32_t uses) {
    if (!ShapeGlyphsAlike(m_own, m_other)) return CFontProgram::NotMerged;
    bool hasCommon = false, adds = false;
    int count = int(m_own.glyphs.size());
    for (const PFB::CPFB::SGlyph& glyph : m_other.glyphs) {
      const auto [entry, isNew] = m_byName.emplace(FONT::ToText(glyph.name), count);
      places.push_back(entry->second);
      count += isNew;
      adds |= isNew;
      if (size_t(entry->second) >= m_own.glyphs.size()) continue;
      const FONT::CBytes own = m_own.glyphs[entry->second].program;
      if (own.size() == 1 && own[0] == CFF::Op::EndChar) continue;
      if (!AreSame(own, glyph.program)) return CFontProgram::NotMerged;
      // Sets adds as well when the glyph is shared but a code for it has yet to be entered.
      if (uses & CFontProgram::ForOwnEncoding && !CompareCodes(glyph.name, adds)) return CFontProgram::NotMerged;
      hasCommon = true;
    }
    // Without one glyph that is equal in both, nothing shows that the fonts belong together.
    if (!hasCommon || size_t(count) > MaxGlyphCount) return CFontProgram::NotMerged;
    return adds ? CFontProgram::Merged : CFontProgram::NothingToAdd;
  }

  // Needs a Plan that returned Merged. New glyphs were numbered in order from the old count, so
  // each one's place equals the size just when it is due. A repeated name finds the size already
  // past its place and is not added twice.
  void Apply(PFB::CPFB& target) const {
    for (size_t glyph = 0; glyph < places.size(); ++glyph)
      if (size_t(places[glyph]) == target.glyphs.size())
        target.glyphs.push_back(
            {target.InternName(m_other.glyphs[glyph].name), target.InternProgram(m_other.glyphs[glyph].program)});
    // Codes that already name a glyph here keep it.
    for (size_t code = 0; code < std::size(target.Encoding); ++code)
      if (!PFB::NamesGlyph(target.Encoding[code]) && PFB::NamesGlyph(m_other.Encoding[code]))
        target.Encoding[code] = target.InternName(m_other.Encoding[code]);
  }

  CGlyphPlaces places;

private:
  // False when a code that the other font has for the glyph means another one here.
  bool CompareCodes(const char* name, bool& adds) const {
    if (!PFB::NamesGlyph(name)) return true;
    for (size_t code = 0; code < std::size(m_own.Encoding); ++code) {
      if (FONT::ToText(m_other.Encoding[code]) != name || FONT::ToText(m_own.Encoding[code]) == name) continue;
      if (PFB::NamesGlyph(m_own.Encoding[code])) return false;
      // The code is free here. The glyph exists, but the result must still be Merged so that Apply
      // fills the encoding.
      adds = true;
    }
    return true;
  }

  const PFB::CPFB &m_own, &m_other;
  // The keys are views that own no text, so the names in both fonts must outlive the merge.
  std::unordered_map<std::string_view, int> m_byName;  // the merged font's glyphs
};

void AddPrivate(CFingerprint& print, const PFB::CPFB& font) {
  print.AddScaled(font.FontMatrix, 10000);
  print.AddScaled(font.BlueValues, 10);
  print.AddScaled(font.OtherBlues, 10);
  print.Add(uint32_t(font.Subrs.size()));
  for (FONT::CBytes subroutine : font.Subrs) print.AddBytes<uint64_t>(subroutine);
}

}  // namespace

// Usage is read while the loop runs: a glyph that gets marked further on is parsed in its turn. It
// must not be longer than the glyph list.
void CFontProgramType1::MarkParts(std::vector<uint8_t>& usage) {
  CType1SeacChecker checker(&m_font, usage);
  for (size_t glyph = 0; glyph < usage.size(); ++glyph)
    if (usage[glyph]) checker.ParseCharString(m_font.glyphs[glyph].program);
}

bool CFontProgramType1::Subset(uint32_t uses) {
  if (!HasGlyphUsage()) return false;
  const std::vector<uint8_t> needed = GetNeededGlyphs();
  std::vector<PFB::CPFB::SGlyph> kept;
  // The order stays but indices close up: needed {1, 0, 1} makes glyph 2 the new glyph 1.
  for (size_t glyph = 0; glyph < needed.size(); ++glyph)
    if (needed[glyph]) kept.push_back(m_font.glyphs[glyph]);
  if (kept.size() == needed.size()) return false;
  // Usage goes by glyph index, so it has to be replaced together with the glyph list.
  m_usage.assign(kept.size(), 1);
  EditFont().glyphs = std::move(kept);
  OnGlyphsChanged();
  return true;
}

// Returns the index of the copy, which is the old glyph count, or 0 when an argument is out of
// range or the font is full.
int CFontProgramType1::DuplicateGlyph(int glyph, int code, const char* name) {
  const int count = GetGlyphCount();
  if (glyph < 0 || glyph >= count || code < 0 || code >= SimpleCodeCount || !name || size_t(count) >= MaxGlyphCount)
    return 0;
  PFB::CPFB& font = EditFont();
  font.Encoding[code] = font.InternName(name);
  font.glyphs.push_back({font.Encoding[code], font.glyphs[glyph].program});
  OnGlyphsChanged();
  return count;
}

int CFontProgramType1::MergeProgram(CFontProgram& other, uint32_t uses) {
  const auto* source = dynamic_cast<const CFontProgramType1*>(&other);
  if (!source) return NotMerged;
  CType1Merge merge(m_font, source->m_font);
  // Planned before EditFont is called, so that a refused merge leaves this font as it was.
  const int result = merge.Plan(uses);
  if (result == Merged) {
    merge.Apply(EditFont());
    AddFontBBox(source->m_font.FontBBox);
    OnGlyphsChanged();
  }
  // Also needed when nothing was added, as the other font's used glyphs are then used here, at the
  // indices in places.
  if (result != NotMerged) TakeOverUsage(*this, other, merge.places);
  return result;
}

void CFontProgramType1::AddFingerprint(CFingerprint& print) {
  print.Add<uint8_t>(IsCIDKeyed());
  AddPrivate(print, m_font);
  if (!IsCIDKeyed()) return;
  print.Add(uint32_t(m_font.FDArray.size()));
  for (const PFB::CPFB& dict : m_font.FDArray) AddPrivate(print, dict);
}

// withMetrics makes no difference, since a Type 1 program sets its own side bearing and width.
void CFontProgramType1::AddGlyphFingerprint(CFingerprint& print, int glyph, bool withMetrics) {
  print.AddBytes<uint64_t>(m_font.glyphs[glyph].program);
}

}  // namespace PDF
