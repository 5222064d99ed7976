// Cutting down CFF programs, copying their glyphs, and their fingerprints.
#include <bitset>
#include <string>

#include "font/cff/operators.h"
#include "font/cff/standard_strings.h"
#include "font/program/font_program_type1c.h"
#include "font/subset/charstring_checkers.h"
#include "font/subset/fingerprint.h"

namespace PDF {

namespace {

// Subroutines stay as they are, so that subsets of one font can be merged again.
void KeepGlyphs(CFF::CDictionary& font, const std::vector<uint8_t>& kept) {
  // Glyphs move up: with flags 1, 0, 1 the old glyph 2 becomes glyph 1, but keeps its name or CID.
  // The new lists are built aside, because the loop still reads the old ones by the old numbers.
  CFF::CIndex programs;
  std::vector<uint16_t> charset;
  std::vector<uint8_t> selector;
  std::bitset<UINT8_MAX + 1> usedDicts;
  for (size_t glyph = 0; glyph < kept.size(); ++glyph) {
    if (!kept[glyph]) continue;
    programs.Add(font.CharStrings[int(glyph)]);
    charset.push_back(font.charset[glyph]);
    if (!font.IsCIDKeyed()) continue;
    selector.push_back(font.GetFontDictNumber(int(glyph)));
    usedDicts.set(selector.back());
  }
  font.CharStrings = std::move(programs);
  font.charset = std::move(charset);
  font.FDSelect = std::move(selector);
  // Unused font DICTs are emptied but stay in the array, so the numbers in FDSelect remain valid
  // and a later merge finds arrays of equal size.
  for (size_t i = 0; i < font.FDArray.size(); ++i)
    if (i >= usedDicts.size() || !usedDicts[i]) font.FDArray[i].Clear();
}

// The others become blank, and use the font DICT of the first. `kept` may be shorter than the font, which then ends
// there.
void KeepGlyphsInPlace(CFF::CDictionary& font, const std::vector<uint8_t>& kept) {
  static constexpr unsigned char Blank[] = {CFF::Op::EndChar};
  std::vector<bool> areUsed(font.FDArray.size());
  font.CharStrings.SetCount(int(kept.size()));
  font.charset.resize(kept.size());
  if (font.IsCIDKeyed()) font.FDSelect.resize(kept.size());
  for (size_t glyph = 0; glyph < kept.size(); ++glyph) {
    if (!kept[glyph]) font.CharStrings.Set(int(glyph), Blank);
    if (!font.IsCIDKeyed()) continue;
    if (!kept[glyph]) font.FDSelect[glyph] = font.GetFontDictNumber(0);
    if (const uint8_t number = font.GetFontDictNumber(int(glyph)); number < areUsed.size()) areUsed[number] = true;
  }
  for (size_t i = 0; i < font.FDArray.size(); ++i)
    if (!areUsed[i]) font.FDArray[i].Clear();
}

// The count and the length of each item go in too, so that the items ab, c and the items a, bc
// give different bytes.
void AddSubroutines(CFingerprint& print, const CFF::CIndex& subroutines) {
  print.Add(uint32_t(subroutines.GetCount()));
  for (int i = 0; i < subroutines.GetCount(); ++i) print.AddBytes<uint64_t>(subroutines[i]);
}

void AddDictionary(CFingerprint& print, const CFF::CDictionary& dict) {
  print.Add<uint8_t>(dict.hasFontMatrix);
  if (dict.hasFontMatrix) print.AddScaled(dict.FontMatrix, 10000);
  print.AddScaled(dict.FontBBox, 10000);
  print.Add(dict.CharstringType);
  print.AddScaled(dict.BlueValues, 10);
  print.AddScaled(dict.OtherBlues, 10);
  print.Add(dict.StdHW);
  print.Add(dict.StdVW);
  print.AddScaled(dict.StemSnapH, 10);
  print.AddScaled(dict.StemSnapV, 10);
  AddSubroutines(print, dict.Subrs);
}

}  // namespace

// The checker sets its flags in the same array that the loop reads, so a part with a higher number
// is itself examined in this pass. A glyph whose charset entry is 0, .notdef, is flagged in any
// case.
void CFontProgramType1C::MarkParts(std::vector<uint8_t>& usage) {
  CType2SeacChecker checker(&GetFont(), usage);
  for (size_t glyph = 0; glyph < usage.size(); ++glyph) {
    if (!GetFont().charset[glyph]) usage[glyph] = 1;
    if (usage[glyph] && !IsCIDKeyed()) checker.ParseGlyph(int(glyph));
  }
}

bool CFontProgramType1C::Subset(uint32_t uses) {
  if (!HasGlyphUsage() || !CanServe(uses)) return false;
  const std::vector<uint8_t> needed = GetNeededGlyphs();
  const size_t keptCount = needed.size() - std::ranges::count(needed, 0);
  const bool converts = uses & ForCIDFont && !IsCIDKeyed();
  // A conversion is worth doing even when every glyph stays. Without either, false says that the
  // program is unchanged.
  if (!converts && keptCount == needed.size()) return false;
  // This precedes the cut, because KeepGlyphs carries font DICT numbers over only for a CID-keyed
  // font.
  if (converts) ConvertToCIDKeyed();
  KeepGlyphs(EditFont(), needed);
  m_usage.assign(keptCount, 1);
  OnGlyphsChanged();
  return true;
}

void CFontProgramType1C::SubsetInPlace(const std::vector<uint8_t>& needed) {
  KeepGlyphsInPlace(EditFont(), needed);
  OnGlyphsChanged();
}

// GetSID gives a known string its present number, so a SID below firstNew means that the name is
// taken. If g5.dup0 exists, g5.dup1 is tried next.
uint16_t CFontProgramType1C::GetNameOfCopy(int glyph) {
  const unsigned firstNew = CFF::StandardStringCount + m_set.strings.GetCount();
  for (int number = 0;; ++number) {
    const uint16_t sid = m_set.GetSID('g' + std::to_string(glyph) + ".dup" + std::to_string(number));
    if (sid >= firstNew) return sid;
  }
}

// Changes nothing, so an OpenType program can ask before it touches its tables. A null name is
// allowed, as one is then made up; an empty one is refused for a font with names.
bool CFontProgramType1C::CanDuplicate(int glyph, int code, const char* name) const {
  return glyph >= 0 && glyph < GetGlyphCount() && size_t(GetGlyphCount()) < MaxGlyphCount && code > 0 &&
         code <= UINT16_MAX && (IsCIDKeyed() || (m_set.HasRoomForStrings(1) && (!name || *name)));
}

// Returns the number of the copy, or 0 for failure, which no copy can have. In a font of 10 glyphs
// the copy becomes glyph 10.
int CFontProgramType1C::DuplicateGlyph(int glyph, int code, const char* name) {
  if (!CanDuplicate(glyph, code, name)) return 0;
  const int count = GetGlyphCount();
  const uint16_t identifier = IsCIDKeyed() ? uint16_t(code) : name ? m_set.GetSID(name) : GetNameOfCopy(glyph);
  CFF::CDictionary& font = EditFont();
  if (IsCIDKeyed()) {
    // Brought to the old glyph count first, so the new entry lands at the copy's index.
    font.FDSelect.resize(count);
    font.FDSelect.push_back(font.GetFontDictNumber(glyph));
    font.CIDCount = std::max<uint32_t>(font.CIDCount, code + 1);
  } else if (code < SimpleCodeCount) {
    font.encoding[code] = identifier;
  }
  font.charset.push_back(identifier);
  font.CharStrings.Add(font.CharStrings[glyph]);
  OnGlyphsChanged();
  return count;
}

void CFontProgramType1C::AddFingerprint(CFingerprint& print) {
  print.Add<uint8_t>(IsCIDKeyed());
  AddDictionary(print, GetFont());
  AddSubroutines(print, m_set.globalSubrs);
}

void CFontProgramType1C::AddGlyphFingerprint(CFingerprint& print, int glyph, bool withMetrics) {
  // Glyphs of a CID-keyed font depend on the values and subroutines of their own font DICT, so
  // equal programs alone don't make equal glyphs.
  if (IsCIDKeyed()) AddDictionary(print, GetFont().GetPrivate(glyph));
  print.AddBytes<uint64_t>(GetFont().CharStrings[glyph]);
}

}  // namespace PDF
