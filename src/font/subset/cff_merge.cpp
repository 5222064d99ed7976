// Merging of CFF programs.
#include <unordered_map>

#include "font/base/text_bytes.h"
#include "font/cff/operators.h"
#include "font/cff/standard_strings.h"
#include "font/program/font_program_type1c.h"
#include "font/subset/merging.h"

namespace PDF {

namespace {

using CFF::CDictionary;

// Order counts, because charstrings call subroutines by number. Comparing the counts first keeps
// b[i] in range.
bool AreSameItems(const CFF::CIndex& a, const CFF::CIndex& b) {
  if (a.GetCount() != b.GetCount()) return false;
  for (int i = 0; i < a.GetCount(); ++i)
    if (!AreSame(a[i], b[i])) return false;
  return true;
}

bool RefuseForDifferent(const char* what) { return RefuseMerge("Aborting CFF merge because of different %s.", what); }

// Serves for the top dictionaries and for pairs of font DICTs. Copied glyphs run with the target's
// values and subroutines, so these must agree. The matrix has a tighter tolerance, as its usual
// entries of 0.001 would be lost in a slack of 0.01.
bool CheckDictsForMerge(const CDictionary& a, const CDictionary& b) {
  constexpr double Slack = 0.01;
  if (a.hasFontMatrix != b.hasFontMatrix || !AreNear(a.FontMatrix, b.FontMatrix, 1e-5))
    return RefuseForDifferent("font matrices");
  if (!AreNear(a.FontBBox, b.FontBBox, Slack)) return RefuseForDifferent("FontBBox");
  if (a.CharstringType != b.CharstringType) return RefuseForDifferent("CharstringType");
  if (!AreNear(a.BlueValues, b.BlueValues, Slack)) return RefuseForDifferent("BlueValues");
  if (!AreNear(a.OtherBlues, b.OtherBlues, Slack)) return RefuseForDifferent("OtherBlues");
  if (std::abs(a.StdHW - b.StdHW) > Slack) return RefuseForDifferent("StdHW");
  if (std::abs(a.StdVW - b.StdVW) > Slack) return RefuseForDifferent("StdVW");
  if (!AreNear(a.StemSnapH, b.StemSnapH, Slack)) return RefuseForDifferent("StemSnapH");
  if (!AreNear(a.StemSnapV, b.StemSnapV, Slack)) return RefuseForDifferent("StemSnapV");
  if (!AreSameItems(a.Subrs, b.Subrs)) return RefuseForDifferent("font dict subr");
  return a.defaultWidthX == b.defaultWidthX && a.nominalWidthX == b.nominalWidthX;  // glyphs count from these
}

// Subsets that keep the numbers of their glyphs leave the others empty. The space is so by nature.
bool IsDefined(const CDictionary& font, int glyph) {
  constexpr uint16_t Space = 1;
  const FONT::CBytes program = font.CharStrings[glyph];
  // A program that begins with endchar counts as a gap, as does an empty one, and a gap may be
  // filled from the other font.
  return (!program.empty() && program[0] != CFF::Op::EndChar) || font.charset[glyph] == Space;
}

std::string_view GetString(const CDictionary& font, uint16_t sid) { return FONT::ToText(font.owner->GetString(sid)); }

// Finds out what a merge would do, and then does it.
class CCFFMerge {
public:
  // Every place starts with the target's own glyph, so own glyphs never move. A font DICT starts
  // as Unchecked when an own glyph uses it, otherwise as Unused.
  CCFFMerge(const CDictionary& own, const CDictionary& other, uint32_t uses)
      : origins(GetOwnOrigins(own.GetGlyphCount())),
        places(other.GetGlyphCount(), Unplaced),
        m_own(own),
        m_other(other),
        m_uses(uses),
        m_dicts(own.FDArray.size(), Unused) {
    for (int glyph = 0; glyph < own.GetGlyphCount() && !m_dicts.empty(); ++glyph)
      m_dicts[own.GetFontDictNumber(glyph)] = Unchecked;
  }

  // Changes neither font. The fonts are compared first, because matching relies on equal kinds and
  // equal numbers of font DICTs. MatchByCharset comes last, since it leaves alone the places that
  // MatchByNumber has set.
  int Plan() {
    if (!CompareFonts() || !MatchByNumber() || !MatchByCharset() || origins.size() > MaxGlyphCount)
      return CFontProgram::NotMerged;
    // At least one glyph must be defined alike in both fonts. Two fonts that hold just glyph 0 are
    // let through with nothing to add.
    if (!m_hasCommon) {
      const bool areBlank = m_own.GetGlyphCount() == 1 && m_other.GetGlyphCount() == 1 && !m_own.charset[0];
      return areBlank ? CFontProgram::NothingToAdd : CFontProgram::NotMerged;
    }
    // Codes alone are enough for a merge: the glyphs may all be there while one of them gets a
    // further code.
    const bool adds = m_takesCodes || std::ranges::any_of(origins, &SGlyphOrigin::isOther);
    return adds ? CFontProgram::Merged : CFontProgram::NothingToAdd;
  }

  // Needs a successful Plan for the same font. MergeCFF has made sure beforehand that the other
  // font's strings find room.
  void Apply(CDictionary& target) const {
    const bool byCID = target.IsCIDKeyed();
    const auto getOwnSID = [&](uint16_t sid) { return target.owner->GetSID(GetString(m_other, sid)); };
    target.CharStrings.SetCount(int(origins.size()));
    target.charset.resize(origins.size());
    if (byCID) target.FDSelect.resize(origins.size());
    for (size_t place = 0; place < origins.size(); ++place) {
      const auto [isOther, glyph] = origins[place];
      // An own glyph has the same number in origins as in the target, so it is already in place.
      if (!isOther) continue;
      target.CharStrings.Set(int(place), m_other.CharStrings[glyph]);
      target.charset[place] = byCID ? m_other.charset[glyph] : getOwnSID(m_other.charset[glyph]);
      // The number can be copied, since both FDArrays have the same size and the DICT there was
      // compared or is taken below.
      if (byCID) target.FDSelect[place] = m_other.GetFontDictNumber(glyph);
    }
    for (size_t i = 0; i < m_dicts.size(); ++i) {
      if (m_dicts[i] != Wanted) continue;
      CDictionary& dict = target.FDArray[i];
      dict.CopyFrom(m_other.FDArray[i]);
      // The copied SIDs still refer to the other font's strings, so each is translated by way of
      // its text.
      for (uint16_t* sid : {&dict.FontName, &dict.version, &dict.Notice, &dict.Copyright, &dict.FullName,
                            &dict.FamilyName, &dict.Weight, &dict.PostScript})
        *sid = getOwnSID(*sid);
    }
    for (size_t code = 0; code < std::size(target.encoding) && !byCID; ++code)
      if (!target.encoding[code]) target.encoding[code] = getOwnSID(m_other.encoding[code]);
    target.CIDCount = std::max(target.CIDCount, m_other.CIDCount);
  }

  CGlyphOrigins origins;
  CGlyphPlaces places;

private:
  // A font DICT that no glyph here uses has been emptied, and is taken from the other font when it is wanted.
  enum EDictState { Unused, Wanted, Unchecked, Checked };

  bool CompareFonts() const {
    if (m_own.IsCIDKeyed() != m_other.IsCIDKeyed())
      return RefuseMerge("Aborting CFF merge because of CID type difference.");
    const CFF::CIndex &own = m_own.owner->globalSubrs, &other = m_other.owner->globalSubrs;
    if (!CheckDictsForMerge(m_own, m_other) || own.GetCount() != other.GetCount()) return false;
    if (!AreSameItems(own, other)) return RefuseForDifferent("global subr");
    return m_own.FDArray.size() == m_other.FDArray.size() || RefuseForDifferent("FDArray");
  }

  // Named glyphs of a CID font are addressed by their numbers, which they must keep.
  bool MatchByNumber() {
    if (!(m_uses & CFontProgram::ForCIDFont) || m_own.IsCIDKeyed()) return true;
    for (int glyph = 0; glyph < m_other.GetGlyphCount(); ++glyph) {
      places[glyph] = glyph;
      // Glyphs come in rising order, so push_back puts this one exactly at its own number.
      if (glyph >= m_own.GetGlyphCount()) {
        origins.push_back({true, glyph});
      } else if (IsDefined(m_other, glyph) && !IsDefined(m_own, glyph)) {
        origins[glyph] = {true, glyph};
      } else if (IsDefined(m_other, glyph)) {
        if (!AreSame(m_own.CharStrings[glyph], m_other.CharStrings[glyph]))
          return RefuseMerge("Aborting CFF merge because of different char string (GID %d).", glyph);
        m_hasCommon = true;
      }
    }
    return true;
  }

  // The same for the same name or CID in both fonts.
  static std::string GetKey(const CDictionary& font, uint16_t identifier) {
    // CIDs become decimal text. They can't be mistaken for names, as CompareFonts lets only fonts
    // of one kind get here.
    return font.IsCIDKeyed() ? std::to_string(identifier) : std::string(GetString(font, identifier));
  }

  // If the target has .notdef and A, and the other font .notdef, B and A, then B is new and gets
  // place 2, while A is common and gets place 1. A glyph whose charset entry is 0 stays Unplaced
  // unless it was matched by number.
  bool MatchByCharset() {
    std::unordered_map<std::string, int> ownGlyphs;
    for (int glyph = 0; glyph < m_own.GetGlyphCount(); ++glyph)
      ownGlyphs.emplace(GetKey(m_own, m_own.charset[glyph]), glyph);
    for (int glyph = 0; glyph < m_other.GetGlyphCount(); ++glyph) {
      if (!m_other.charset[glyph]) continue;
      const auto found = ownGlyphs.find(GetKey(m_other, m_other.charset[glyph]));
      const int own = found == ownGlyphs.end() ? Unplaced : found->second;
      const bool isCommon = own != Unplaced && IsDefined(m_own, own) && IsDefined(m_other, glyph);
      if (isCommon && !CompareGlyphs(own, glyph)) return false;
      if (places[glyph] != Unplaced) continue;
      const bool isNew = own == Unplaced;
      const bool fillsGap = !isNew && !isCommon && IsDefined(m_other, glyph);
      places[glyph] = isNew ? int(origins.size()) : own;
      if (!isNew && !fillsGap) continue;
      if (isNew) origins.emplace_back();
      origins[places[glyph]] = {true, glyph};
      if (!NeedFontDict(glyph)) return false;
    }
    return true;
  }

  bool CompareGlyphs(int own, int glyph) {
    const uint16_t identifier = m_other.charset[glyph];
    m_hasCommon = true;
    if (!AreSame(m_own.CharStrings[own], m_other.CharStrings[glyph])) {
      if (m_own.IsCIDKeyed() || identifier < CFF::StandardStringCount)
        return RefuseMerge("Aborting CFF merge because of different char string (SID %d).", identifier);
      return RefuseMerge("Aborting CFF merge because of different char string (%s).",
                         GetKey(m_other, identifier).c_str());
    }
    if (!m_own.IsCIDKeyed())
      return !(m_uses & CFontProgram::ForOwnEncoding) || CompareCodes(m_own.charset[own], identifier);
    if (m_own.GetFontDictNumber(own) != m_other.GetFontDictNumber(glyph)) return RefuseForDifferent("FDSelect");
    return NeedFontDict(glyph);
  }

  // Looks at the codes that the other font gives to this glyph. The target may have the same glyph
  // there, or none, which Apply then fills, but not another glyph. If the other font has it at 65
  // and the target has 0 there, m_takesCodes is set.
  bool CompareCodes(uint16_t ownSID, uint16_t otherSID) {
    for (size_t code = 0; code < std::size(m_own.encoding); ++code) {
      if (m_other.encoding[code] != otherSID || m_own.encoding[code] == ownSID) continue;
      if (m_own.encoding[code])
        return RefuseMerge("Aborting CFF merge because of different intrinsic encoding for SID %d.", otherSID);
      m_takesCodes = true;
    }
    return true;
  }

  // An Unused DICT becomes Wanted and is copied by Apply. An Unchecked one is compared once and
  // becomes Checked, so later glyphs with the same DICT pass at once. A font without an FDArray
  // passes.
  bool NeedFontDict(int glyph) {
    if (m_dicts.empty()) return true;
    const int number = m_other.GetFontDictNumber(glyph);
    EDictState& state = m_dicts[number];
    if (state == Unused) state = Wanted;
    if (state != Unchecked) return true;
    state = Checked;
    return CheckDictsForMerge(m_own.FDArray[number], m_other.FDArray[number]);
  }

  const CDictionary &m_own, &m_other;
  const uint32_t m_uses;
  std::vector<EDictState> m_dicts;
  bool m_hasCommon = false, m_takesCodes = false;
};

}  // namespace

int CFontProgramType1C::MergeCFF(const CFontProgramType1C& other, uint32_t uses,
                                 const std::function<bool(const CGlyphOrigins&)>& accept) {
  // Assumes the worst, that every string of the other font is new, and refuses before anything has
  // changed.
  if (!m_set.HasRoomForStrings(other.m_set.strings.GetCount())) return NotMerged;
  CCFFMerge merge(GetFont(), other.GetFont(), uses);
  const int result = merge.Plan();
  // This is the last chance to refuse, and an OpenType program merges its tables in accept, so it
  // must come before Apply. It isn't asked when there is nothing to add.
  if (result == NotMerged || (result == Merged && !accept(merge.origins))) return NotMerged;
  if (result == Merged) {
    merge.Apply(EditFont());
    AddFontBBox(other.GetFont().FontBBox);
    OnGlyphsChanged();
  }
  // Done even when nothing was added, since the other program may use glyphs that were unused
  // here. It follows Apply, so that the places of new glyphs exist.
  TakeOverUsage(*this, other, merge.places);
  return result;
}

int CFontProgramType1C::MergeProgram(CFontProgram& other, uint32_t uses) {
  const auto* source = dynamic_cast<const CFontProgramType1C*>(&other);
  return source ? MergeCFF(*source, uses, [](const CGlyphOrigins&) { return true; }) : NotMerged;
}

}  // namespace PDF
