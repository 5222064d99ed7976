// Merging of TrueType programs.
#include <numeric>
#include <set>
#include <utility>

#include "bse/limits.h"
#include "font/program/cmap_ranges.h"
#include "font/program/font_program_truetype.h"
#include "font/subset/merging.h"

namespace PDF {

namespace {

using TTF::CTTF;

bool RefuseTrueType(const char* reason) { return RefuseMerge("Aborting TTF merge because of %s", reason); }

// A glyph's instructions rely on the font program, the control values and the preparation program
// of its font. Glyphs can therefore move only between fonts where these are identical byte for
// byte. Of loca and glyf only the presence has to agree, as their contents are what gets merged.
bool CompareTables(const CTTF& a, const CTTF& b) {
  if (a.cmap.subTables.size() != b.cmap.subTables.size())
    return RefuseMerge("Aborting TTF merge because of CMAP table number difference: %d vs %d",
                       int(a.cmap.subTables.size()), int(b.cmap.subTables.size()));
  if (a.fpgm.GetLength() != b.fpgm.GetLength()) return RefuseTrueType("FPGM table length difference");
  if (a.prep.GetLength() != b.prep.GetLength()) return RefuseTrueType("PREP table length difference");
  if (a.cvt.GetLength() != b.cvt.GetLength()) return RefuseTrueType("CVT table length difference");
  if (!a.loca.GetLength() != !b.loca.GetLength()) return RefuseTrueType("loca table availability difference.");
  if (!a.glyf.GetLength() != !b.glyf.GetLength()) return RefuseTrueType("glyf table availability difference.");
  if (!AreSame(a.fpgm.GetBytes(), b.fpgm.GetBytes())) return RefuseTrueType("FPGM table difference");
  if (!AreSame(a.prep.GetBytes(), b.prep.GetBytes())) return RefuseTrueType("PREP table difference");
  if (!AreSame(a.cvt.GetBytes(), b.cvt.GetBytes())) return RefuseTrueType("CVT table difference");
  if (a.HasVerticalMetrics() != b.HasVerticalMetrics()) return RefuseTrueType("vhea difference");
  // Outlines are copied without scaling, so one unit must mean the same in both fonts.
  return a.head.unitsPerEm == b.head.unitsPerEm;
}

// 0 for a glyph that the font lacks.
int GetGlyphOfCode(const CTTF& font, size_t map, uint16_t code) {
  const int glyph = font.cmap.subTables[map].GetGlyph(code);
  return glyph < font.maxp.numGlyphs ? glyph : 0;
}

// The fields are pointers to members, and the fold expression makes one assignment for each of
// them.
template <class T>
void Raise(T& own, const T& other, auto... fields) {
  ((own.*fields = std::max(own.*fields, other.*fields)), ...);
}

template <class T>
void Lower(T& own, const T& other, auto... fields) {
  ((own.*fields = std::min(own.*fields, other.*fields)), ...);
}

// Takes the bounds from both headers without measuring glyphs, so they may end up wider than the
// glyphs taken over would need.
void WidenExtremes(CTTF& own, const CTTF& other) {
  using TTF::Chhea, TTF::Cmaxp, TTF::Cvhea;
  own.head.Include(other.head.GetBox());
  Raise(own.maxp, other.maxp, &Cmaxp::maxPoints, &Cmaxp::maxContours, &Cmaxp::maxCompositePoints,
        &Cmaxp::maxCompositeContours, &Cmaxp::maxSizeOfInstructions, &Cmaxp::maxComponentElements,
        &Cmaxp::maxComponentDepth);
  Raise(own.hhea, other.hhea, &Chhea::advanceWidthMax, &Chhea::xMaxExtent);
  Lower(own.hhea, other.hhea, &Chhea::minLeftSideBearing, &Chhea::minRightSideBearing);
  Raise(own.vhea, other.vhea, &Cvhea::advanceHeightMax, &Cvhea::yMaxExtent);
  Lower(own.vhea, other.vhea, &Cvhea::minTopSideBearing, &Cvhea::minBottomSideBearing);
}

// Finds out what a merge would do, and then does it.
class CTrueTypeMerge {
public:
  // `places` leads from the other font's glyph to its number in the result, `m_origins` from a
  // number in the result back to the font and glyph it comes from. At the start the result is the
  // own font unchanged. There is at least one place, so that glyph 0 can be set even for a font
  // without glyphs.
  CTrueTypeMerge(const CFontProgram& ownProgram, CTTF& own, const CFontProgram& otherProgram, CTTF& other,
                 uint32_t uses)
      : places(std::max<int>(other.maxp.numGlyphs, 1), Unplaced),
        m_ownProgram(ownProgram),
        m_otherProgram(otherProgram),
        m_own(own),
        m_other(other),
        m_keepsNumbers(uses & CFontProgram::ForCIDFont),
        m_origins(GetOwnOrigins(own.maxp.numGlyphs)) {
    // Missing glyphs correspond to each other, so matching never appends the other font's.
    places[0] = 0;
  }

  // Only reads both fonts and collects the result in the members, so a refusal at any step leaves
  // the own font as it was. With given origins the caller has already decided what to take, so the
  // glyphs aren't compared and the answer is never NothingToAdd. The maps come last because they
  // need the final places.
  int Plan(const CGlyphOrigins* given) {
    if (!CompareTables(m_own, m_other) || !(given ? Follow(*given) : Match())) return CFontProgram::NotMerged;
    if (!given && !m_hasCommon) return CFontProgram::NotMerged;
    if (!given && !m_adds) return CFontProgram::NothingToAdd;
    return m_origins.size() <= MaxGlyphCount && MergeMaps() ? CFontProgram::Merged : CFontProgram::NotMerged;
  }

  // May run only after Plan returned Merged. The glyph count is set before the metrics and names
  // are filled in, since these go to places that the own font may not have had.
  void Apply() {
    // A font with CFF outlines has no loca table; here it gets only the metrics, names and maps.
    if (m_own.loca.GetLength()) ApplyGlyphs();
    m_own.SetGlyphCount(int(m_origins.size()));
    for (size_t place = 0; place < m_origins.size(); ++place) {
      const auto [isOther, glyph] = m_origins[place];
      if (!isOther) continue;
      if (place < m_own.hmtx.metrics.size()) m_own.hmtx.metrics[place] = m_other.GetMetric(glyph);
      if (place < m_own.vmtx.metrics.size() && size_t(glyph) < m_other.vmtx.metrics.size())
        m_own.vmtx.metrics[place] = m_other.vmtx.metrics[glyph];
      m_own.post.SetGlyphName(&m_own, int(place), m_other.post.GetGlyphName(glyph));
    }
    m_own.Refresh(m_own.post);
    WidenExtremes(m_own, m_other);
    if (!m_maps.empty()) m_own.SetCharacterMaps(std::move(m_maps));
  }

  // Holds the own number where an equal glyph was found, a new number where one was taken over,
  // and Unplaced for the rest. The caller needs it afterwards to carry over the usage.
  CGlyphPlaces places;

private:
  // The other font may have fewer glyphs than the list assumes, so each number is checked before
  // it is used as an index.
  bool Follow(const CGlyphOrigins& given) {
    m_origins = given;
    for (size_t place = 0; place < given.size(); ++place) {
      if (!given[place].isOther) continue;
      if (given[place].glyph >= m_other.maxp.numGlyphs)
        return RefuseMerge("Aborting TTF merge because number of glyphs in OT/TTF and OT/CFF differs");
      places[given[place].glyph] = int(place);
    }
    return true;
  }

  bool Match() {
    // With fixed numbers each glyph's place is known from the start, so no code can append one and
    // CompareComponents accepts only parts with equal numbers.
    if (m_keepsNumbers) std::iota(places.begin(), places.end(), 0);
    for (size_t map = 0; map < m_own.cmap.subTables.size(); ++map)
      if (!MatchCodes(map)) return false;
    if (m_keepsNumbers) return MatchNumbers();
    PlaceComponents();
    return true;
  }

  // Subtables are paired by position, so both fonts must list the same kinds in the same order.
  bool MatchCodes(size_t index) {
    const TTF::CCMapSubTable &own = m_own.cmap.subTables[index], &other = m_other.cmap.subTables[index];
    if (!own.Is(other.platformID, other.encodingID) || own.format != other.format)
      return RefuseTrueType("CMAP platform/encoding/format difference");
    if (!own.HasCommonFormat())
      return RefuseMerge("Aborting TTF merge because of cmap(%d,%d) format %d.", own.platformID, own.encodingID,
                         own.format);
    bool agrees = true;
    other.ForEachCode([&](uint16_t code, uint16_t) {
      const int a = GetGlyphOfCode(m_own, index, code), b = GetGlyphOfCode(m_other, index, code);
      // The walk over the codes can't be stopped, so once a code disagrees the rest are skipped;
      // otherwise a later success would overwrite the failure. Codes without a glyph in the other
      // font ask for nothing.
      if (agrees && b) agrees = a ? MatchCommonCode(own, code, a, b) : AddCode(own, code, b);
    });
    return agrees;
  }

  bool AddCode(const TTF::CCMapSubTable& map, int code, int glyph) {
    if (!std::exchange(m_adds, true))
      BSE::Trace("D", FontProgramTrace, "Need TTF merge because of cmap(%d,%d) format %d GID difference (CID %d)",
                 map.platformID, map.encodingID, map.format, code);
    // A glyph with several codes is appended only for the first of them.
    if (places[glyph] == Unplaced) Append(glyph);
    // Format 0 stores a glyph number in one byte: place 255 still fits, 256 refuses the merge.
    return map.format != 0 || places[glyph] <= UINT8_MAX ||
           RefuseMerge("Aborting TTF merge because of cmap(%d,%d) format 0 byte overflow.", map.platformID,
                       map.encodingID);
  }

  bool MatchCommonCode(const TTF::CCMapSubTable& map, int code, int a, int b) {
    // Where numbers must stay, the same code with two different numbers can't be reconciled, even
    // if the outlines are equal.
    if (m_keepsNumbers && a != b)
      return RefuseMerge("Aborting TTF merge because of cmap(%d,%d) format %d GID difference (CID %d) %d vs %d",
                         map.platformID, map.encodingID, map.format, code, a, b);
    if (!CompareGlyphs(a, b, true))
      return RefuseMerge("Aborting TTF merge because of cmap(%d,%d) format %d GLYF difference (CID %d, %s %d and %d)",
                         map.platformID, map.encodingID, map.format, code, map.format == 4 ? "GIDs" : "GID", a, b);
    if (places[b] == Unplaced) places[b] = a;
    // Blank glyphs don't count: sharing just a space wouldn't show that the fonts belong together.
    m_hasCommon |= !m_own.GetGlyph(a).empty();
    return true;
  }

  bool MatchNumbers() {
    for (int glyph = 0; glyph < m_other.maxp.numGlyphs; ++glyph) {
      const bool isHere = !m_own.GetGlyph(glyph).empty(), isThere = !m_other.GetGlyph(glyph).empty();
      // A used space has no outline in either font, so the usage has to tell that both have it.
      const bool isCommon =
          (isHere && isThere) || (m_ownProgram.IsGlyphUsed(glyph) && m_otherProgram.IsGlyphUsed(glyph));
      // The glyph for missing characters must be the same in both, used or not.
      const bool mustAgree = glyph == 0 ? isHere && isThere : isCommon;
      if ((glyph == 0 && isHere != isThere) || (mustAgree && !CompareGlyphs(glyph, glyph, true)))
        return RefuseMerge("Aborting TTF merge because of GLYF difference (GID %d)", glyph);
      m_hasCommon |= isCommon;
      // Some subsets keep no metrics for the glyphs that they leave out, and a space has nothing else.
      const bool addsWidth = !m_own.GetMetric(glyph).advance && m_other.GetMetric(glyph).advance;
      // A glyph that is blank here is replaced if the other font has an outline for it, or at
      // least an advance where this one has none.
      const bool fillsGap = !isHere && (isThere || addsWidth);
      if (glyph < m_own.maxp.numGlyphs && !fillsGap) continue;
      if (!std::exchange(m_adds, true))
        BSE::Trace("D", FontProgramTrace, "Need TTF merge because of GLYF difference (GID %d)", glyph);
      // From the own glyph count upwards every glyph is taken, even a blank one, so the list grows
      // one by one without holes. With 3 own glyphs and 5 in the other font, 3 and 4 are both
      // added.
      m_origins.resize(std::max<size_t>(m_origins.size(), glyph + 1));
      m_origins[glyph] = {true, glyph};
    }
    return true;
  }

  void Append(int glyph) {
    places[glyph] = int(m_origins.size());
    m_origins.push_back({true, glyph});
  }

  // The loop also visits the glyphs that it appends, so parts of parts are found as well. It ends
  // because a glyph that has a place isn't appended again.
  void PlaceComponents() {
    for (size_t place = m_own.maxp.numGlyphs; place < m_origins.size(); ++place) {
      const FONT::CBytes data = m_other.GetGlyph(m_origins[place].glyph);
      for (size_t at : TTF::FindComponents(data)) {
        const uint16_t part = BSE::GetUInt16(&data[at]);
        if (part >= places.size() || places[part] != Unplaced) continue;
        // Tries the same number first: subsets of one font that kept their numbers often have the
        // part there already, and it needn't be added twice.
        if (part < m_own.maxp.numGlyphs && CompareGlyphs(part, part, true))
          places[part] = part;
        else
          Append(part);
      }
    }
  }

  // Components that turn out to be equal get their places on the way.
  bool CompareGlyphs(int a, int b, bool withMetrics) {
    // Components lead back into this function, so damaged fonts could nest without end. Beyond the
    // limit glyphs count as different, which refuses the merge or adds a copy.
    const BSE::CNesting level(m_depth);
    if (!level || (withMetrics && m_own.GetMetric(a) != m_other.GetMetric(b))) return false;
    const FONT::CBytes own = m_own.GetGlyph(a), other = m_other.GetGlyph(b);
    if (TTF::GetContourCount(own) >= 0) return AreSame(TTF::TrimGlyph(own), TTF::TrimGlyph(other));
    const TTF::SComposite first = m_own.GetComposite(a), second = m_other.GetComposite(b);
    // Composites can't be compared as bytes, since equal parts may have different numbers in the
    // two fonts. A glyph that contains itself is never equal to another.
    return first.instructions == second.instructions &&
           std::ranges::equal(first.components, second.components, [&](const auto& x, const auto& y) {
             return x.glyphIndex != a && y.glyphIndex != b && CompareComponents(x, y);
           });
  }

  bool CompareComponents(const TTF::CGlyf::SComponent& own, const TTF::CGlyf::SComponent& other) {
    const auto getPlacing = [](const auto& c) { return std::tuple(c.a, c.b, c.c, c.d, c.dx, c.dy); };
    if (getPlacing(own) != getPlacing(other) || other.glyphIndex >= places.size()) return false;
    const std::pair<int, int> pair(own.glyphIndex, other.glyphIndex);
    // The reference stays valid through the recursion because `places` is never resized, but its
    // value may change there, so it is read again below.
    int& place = places[other.glyphIndex];
    // With fixed numbers the outlines of the parts aren't compared here; MatchNumbers does that
    // when it reaches their numbers.
    if (place == own.glyphIndex || m_equalParts.contains(pair)) return true;
    if (m_keepsNumbers || !CompareGlyphs(pair.first, pair.second, other.flags & TTF::CGlyf::UseMyMetrics)) return false;
    // Remembers pairs whose place can't be set because their metrics differ, so that parts shared
    // by many composites aren't compared again.
    m_equalParts.insert(pair);
    // It may have a code of its own too, under which its metrics count.
    if (place == Unplaced && m_own.GetMetric(pair.first) == m_other.GetMetric(pair.second)) place = own.glyphIndex;
    return true;
  }

  bool MergeMaps() {
    for (size_t index = 0; index < m_own.cmap.subTables.size(); ++index) {
      const TTF::CCMapSubTable &own = m_own.cmap.subTables[index], &other = m_other.cmap.subTables[index];
      TTF::CCMapSubTable& merged = m_maps.emplace_back(own);
      // With given origins MatchCodes never ran, so subtables of different kinds can meet here.
      // The own one is then kept as it is.
      if (!own.HasCommonFormat() || !own.Is(other.platformID, other.encodingID)) continue;
      CRangeArray ranges;
      own.ForEachCode([&](uint16_t code, uint16_t glyph) {
        if (glyph < m_own.maxp.numGlyphs) ranges.AddRange(code, code, glyph);
      });
      other.ForEachCode([&](uint16_t code, uint16_t glyph) {
        // The own font's codes win, and only codes that lead nowhere there are added. If the other
        // font has A as glyph 1 and that was placed at 5, A now leads to 5.
        if (glyph < places.size() && places[glyph] > 0 && !GetGlyphOfCode(m_own, index, code))
          ranges.AddRange(code, code, uint16_t(places[glyph]));
      });
      if (!RebuildSubtable(ranges, merged)) return false;
    }
    return true;
  }

  // The other font's glyph with the new numbers of its components.
  std::vector<unsigned char> Renumber(int glyph) const {
    const FONT::CBytes old = m_other.GetGlyph(glyph);
    std::vector<unsigned char> data(old.begin(), old.end());
    for (size_t at : TTF::FindComponents(data)) {
      const uint16_t part = BSE::GetUInt16(&data[at]);
      // The number is overwritten in place, so the length stays the same. A composite of 1 and 2
      // whose parts were placed at 5 and 4 becomes one of 5 and 4. Parts without a place turn into
      // glyph 0.
      BSE::PutNumber(&data[at], part < places.size() ? std::max(places[part], 0) : 0, 2);
    }
    return data;
  }

  void ApplyGlyphs() {
    // Keeps the renumbered copies until SetGlyphs has run. When this vector grows, the inner
    // vectors are moved and their buffers stay where they are.
    std::vector<std::vector<unsigned char>> taken;
    std::vector<FONT::CBytes> glyphs;
    for (const auto [isOther, glyph] : m_origins)
      glyphs.push_back(isOther ? FONT::CBytes(taken.emplace_back(Renumber(glyph))) : m_own.GetGlyph(glyph));
    m_own.head.indexToLocFormat = 0;
    m_own.SetGlyphs(glyphs);
  }

  const CFontProgram &m_ownProgram, &m_otherProgram;
  CTTF &m_own, &m_other;
  const bool m_keepsNumbers;
  CGlyphOrigins m_origins;
  std::vector<TTF::CCMapSubTable> m_maps;
  // Pairs of own and other glyph, in this order, that were found equal as components.
  std::set<std::pair<int, int>> m_equalParts;
  bool m_adds = false, m_hasCommon = false;
  int m_depth = 0;
};

}  // namespace

// The tables are opened for editing only once the plan stands, so a refused merge changes nothing.
// The usage is taken over even when there was nothing to add, or a later subset would drop glyphs
// that only the other program used.
int CFontProgramTrueType::MergeTrueType(CFontProgramTrueType& other, uint32_t uses, const CGlyphOrigins* origins) {
  CTrueTypeMerge merge(*this, m_font, other, other.m_font, uses);
  const int result = merge.Plan(origins);
  if (result == Merged) {
    EditTables();
    merge.Apply();
    OnGlyphsChanged();
  }
  if (result != NotMerged) TakeOverUsage(*this, other, merge.places);
  return result;
}

// A program of another kind is refused, not converted.
int CFontProgramTrueType::MergeProgram(CFontProgram& other, uint32_t uses) {
  auto* source = dynamic_cast<CFontProgramTrueType*>(&other);
  return source ? MergeTrueType(*source, uses, nullptr) : NotMerged;
}

}  // namespace PDF
