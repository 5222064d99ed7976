// Gives each code of a PDF font a character of its own, so that a character map can lead to all its glyphs.
#include <bitset>
#include <tuple>

#include "font/cmap/cmap_encoding.h"
#include "font/cmap/to_unicode.h"
#include "font/encoding/unicode.h"
#include "font/pdf/font.h"
#include "font/pdf/font_encoding.h"
#include "font/program/font_program_truetype.h"

namespace PDF {

namespace {

// Not a control, a mark for the direction or the end of lines, half a pair or a placeholder for objects.
bool IsUsable(uint32_t c) {
  // 0 is not usable, so it can stand for "no character" below. The upper bound keeps values within
  // 16 bits before they are cast or used as an index.
  return c >= ' ' && !(c >= 0x7F && c <= 0x9F) && c != 0x200E && c != 0x200F && !(c >= 0x2028 && c <= 0x202E) &&
         !Unicode::IsSurrogate(c) && !(c >= 0xFFF9 && c <= 0xFFFC) && c < UINT16_MAX;
}

bool IsUsableGuess(uint32_t c) { return IsUsable(c) && !Unicode::IsPrivate(c); }

// Only the first unit of a longer text counts: a ligature mapped to "fi" gives 'f', and
// ResolveConflicts later parts it from the glyph of the real 'f'. Without a map or a text the
// result is 0.
uint16_t GetFirstUnit(const IToUnicode* map, uint32_t code) {
  BSE::WChar units[CToUnicode::MaxTextLength];
  return map && map->GetUnicode(code, units, std::size(units)) ? units[0] : 0;
}

// The order of calls is Add for codes with a known or guessed character, AddMadeUp for the rest,
// ResolveConflicts, then Finish. The steps share m_taken, which only ever gains characters, so a
// newly chosen one can't clash with one given before.
class CAssignment {
public:
  // How far the source of a character can be trusted.
  enum ERank { MadeUp, Guessed, FromEncoding, FromToUnicode };
  struct SRecord {
    uint16_t code, glyph, unicode;
    ERank rank;
  };

  explicit CAssignment(CFont& font)
      : m_font(font), m_program(font.GetFontProgram()), m_glyphs(font.GetGlyphsOfCodes()) {}

  uint16_t GetGlyph(size_t code) const { return code < m_glyphs.size() ? m_glyphs[code] : NoGlyph; }

  // Whether a code is worth a character that has to be found for it.
  bool ShowsSomething(uint32_t code) const {
    const uint16_t glyph = GetGlyph(code);
    if (!glyph || glyph == NoGlyph || !m_program || glyph >= m_program->GetGlyphCount()) return false;
    return m_font.GetGlyphIndexTable() || m_program->HasGlyphOutline(glyph);
  }

  void Add(size_t code, uint16_t unicode, ERank rank) {
    m_records.push_back({uint16_t(code), GetGlyph(code), unicode, rank});
    m_taken.set(unicode);
    // A guessed or made-up character comes from neither the font's own map nor its encoding, so
    // Finish has to write it into the map.
    isChanged |= rank < FromEncoding;
  }

  // Call it when all codes that have a character are added. One for which none is left stays without.
  void AddMadeUp(size_t code, uint32_t firstChoice) {
    if (const uint16_t unicode = FindFreePrivate(firstChoice)) return Add(code, unicode, MadeUp);
    if (const uint16_t unicode = FindAnyFree()) Add(code, unicode, MadeUp);
  }

  // Of two glyphs with the same character one gets another. keepsFirst(first, second) decides where they draw alike.
  void ResolveConflicts(auto keepsFirst) {
    // Brings equal characters together, and among them equal glyphs, so one pass over neighbours
    // finds each conflict. Reassign changes characters during the pass, but only to ones that no
    // other record has, so the order needs no repair.
    std::ranges::stable_sort(m_records, {}, [](const SRecord& r) { return std::tuple(r.unicode, r.glyph); });
    std::vector<SRecord*> holders;  // of one character, all with one glyph
    for (SRecord& record : m_records) {
      if (!holders.empty() && holders.back()->unicode != record.unicode) holders.clear();
      if (!holders.empty() && holders.back()->glyph != record.glyph) {
        const std::optional<bool> byGlyph = CompareGlyphs(*holders.back(), record);
        // Say codes 65 and 97 have glyphs 36 and 68, both drawn, and both have the character 'A'.
        // For a simple font without a judge the first one stays, as 97 is not the value of 'A',
        // and code 97 gets 'a' if that is free.
        if (byGlyph ? *byGlyph : keepsFirst(*holders.back(), record)) {
          Reassign(record);
          continue;
        }
        // The holders share one glyph, so they lose together, and the record becomes the new
        // holder.
        for (SRecord* loser : std::exchange(holders, {})) Reassign(*loser);
      }
      holders.push_back(&record);
    }
  }

  // Codes without a record get 0. The code of each record must be below unicodes.size(), which the
  // loops of both callers ensure.
  void Finish(std::span<uint32_t> unicodes) {
    std::ranges::fill(unicodes, 0);
    std::vector<BSE::WChar> table(unicodes.size());
    for (const SRecord& record : m_records) unicodes[record.code] = table[record.code] = record.unicode;
    if (isChanged) m_font.CreateToUnicode()->SetFromTable(table);
  }

  bool isChanged = false;

private:
  // Whether the first one has the better claim; nothing when their glyphs do not tell.
  std::optional<bool> CompareGlyphs(const SRecord& first, const SRecord& second) const {
    if (second.glyph == NoGlyph) return true;
    if (first.glyph == 0) return false;
    // A space is expected to draw nothing, so a missing outline is no argument against it.
    if (!m_program || first.unicode <= ' ') return std::nullopt;
    const bool draws = m_program->HasGlyphOutline(first.glyph);
    return draws != m_program->HasGlyphOutline(second.glyph) ? std::optional(draws) : std::nullopt;
  }

  bool IsFree(uint32_t unicode) const { return IsUsable(unicode) && !m_taken[unicode]; }

  // Does not mark the character as taken; Add or Reassign must do that. The search goes on from
  // where it last stopped, as characters never become free again.
  uint16_t FindFreePrivate(uint32_t firstChoice) {
    if (Unicode::IsPrivate(firstChoice) && IsFree(firstChoice)) return uint16_t(firstChoice);
    while (m_nextPrivate < Unicode::LastPrivate && !IsFree(m_nextPrivate)) ++m_nextPrivate;
    return m_nextPrivate < Unicode::LastPrivate ? m_nextPrivate : 0;
  }

  uint16_t FindAnyFree() {
    while (m_nextAny < UINT16_MAX && !IsFree(m_nextAny)) ++m_nextAny;
    return m_nextAny < UINT16_MAX ? m_nextAny : 0;
  }

  uint16_t FindReplacement(const SRecord& record) {
    // Flipping bit 0x20 changes the case of a letter: 'A' 0x41 becomes 'a' 0x61. The test on
    // `small` lets only ASCII letters through; '[' 0x5B, for one, becomes 0x7B, which is past 'z'.
    const uint16_t otherCase = record.unicode ^ ('a' - 'A'), small = record.unicode | ('a' - 'A');
    if (small >= 'a' && small <= 'z' && IsFree(otherCase)) return otherCase;
    // The cast wraps codes above 255, but the test on the code then refuses what was looked up for
    // them.
    if (const uint16_t winAnsi = GetWinAnsiEncoding().GetUnicode(uint8_t(record.code));
        record.code <= UINT8_MAX && IsFree(winAnsi))
      return winAnsi;
    if (const uint16_t unicode = FindFreePrivate(0)) return unicode;
    return FindAnyFree();
  }

  void Reassign(SRecord& record) {
    const uint16_t unicode = FindReplacement(record);
    // When no character is left, the record keeps the one it shares.
    if (!unicode) return;
    m_taken.set(record.unicode = unicode);
    isChanged = true;
  }

  CFont& m_font;
  CFontProgram* m_program;
  const std::vector<uint16_t> m_glyphs;
  std::vector<SRecord> m_records;
  std::bitset<UINT16_MAX + 1> m_taken;
  uint16_t m_nextPrivate = Unicode::FirstPrivate, m_nextAny = ' ';
};

// For a font that tells nothing: private characters while they last, else each CID for itself where that is usable.
std::vector<BSE::WChar> MakeUpCharacters(size_t count) {
  // The cap keeps a CID that stands for itself below the surrogates, and so also clear of the
  // private characters handed out beside it.
  std::vector<BSE::WChar> table(std::min<size_t>(count, Unicode::FirstSurrogate));
  uint16_t nextPrivate = Unicode::FirstPrivate;
  // CID 0 stays without a character. With fewer CIDs than private characters, CIDs 1 and 2 get the
  // first two private ones; otherwise CID 32 gets U+0020, and only unusable ones such as 1 to 31
  // get private ones.
  for (uint16_t cid = 1; cid < table.size(); ++cid)
    table[cid] = count >= Unicode::PrivateCount && IsUsable(cid) ? cid : nextPrivate++;
  return table;
}

}  // namespace

void CFontProgramTrueType::AssignSimpleFontUnicodes(const CEncoding* encoding, CFont& font,
                                                    std::span<uint32_t> unicodes) {
  if (!dynamic_cast<const CSimpleEncoding*>(encoding) || font.IsComposite()) return;
  const IToUnicode *known = font.GetToUnicode(), *guessed = font.GetUnicodeMap();
  CAssignment assignment(font);
  std::vector<size_t> left;
  for (size_t code = 0; code < std::min<size_t>(unicodes.size(), SimpleCodeCount); ++code) {
    if (const uint16_t unicode = GetFirstUnit(known, code); IsUsable(unicode))
      assignment.Add(code, unicode, CAssignment::FromToUnicode);
    else if (!assignment.ShowsSomething(code))
      continue;
    else if (const uint16_t guess = GetFirstUnit(guessed, code); IsUsableGuess(guess))
      assignment.Add(code, guess, CAssignment::Guessed);
    else
      left.push_back(code);
  }
  // Only now are all known and guessed characters marked as taken. Code 65 asks for FirstPrivate +
  // 65 and gets another free one if that is gone.
  for (size_t code : left) assignment.AddMadeUp(code, Unicode::FirstPrivate + code);

  const auto* differences = dynamic_cast<const CDifferenceEncoding*>(encoding);
  const CEncoding* judge = encoding->HasUnicode() && known != encoding ? encoding
                           : differences                               ? differences->GetBase()
                                                                       : nullptr;
  // The second glyph wins only if its code is the one where the judge has the character or,
  // without a judge, if code and character are the same number.
  assignment.ResolveConflicts([&](const CAssignment::SRecord&, const CAssignment::SRecord& second) {
    return second.code != (judge ? CEncoding::FindCode(*judge, second.unicode) : second.unicode);
  });
  assignment.Finish(unicodes);
}

void CFontProgramTrueType::AssignCIDFontUnicodes(const CCMapEncoding* encoding, CFont& font,
                                                 std::span<uint32_t> unicodes) {
  if (!encoding || !font.IsComposite()) return;
  const auto* known = dynamic_cast<const CToUnicode*>(font.GetToUnicode());
  if (!known) {
    if (!encoding->HasUnicode()) font.CreateToUnicode()->SetFromTable(MakeUpCharacters(unicodes.size()));
    // The map is asked for again because the line before may just have made it.
    font.GetToUnicode()->GetUnicodeTable(unicodes.data(), int(unicodes.size()));
    return;
  }
  std::vector<uint32_t> ofCollection(unicodes.size());
  encoding->GetUnicodeTable(ofCollection.data(), int(ofCollection.size()));
  CAssignment assignment(font);
  std::vector<size_t> left;
  for (size_t cid = 0; cid < std::min<size_t>(unicodes.size(), MaxCID + 1); ++cid) {
    const SCodeRange* range = known->GetRanges().Find(cid);
    // Finish writes one character for each CID, so a map with texts is written anew even if
    // nothing else changes.
    assignment.isChanged |= known->HasText(cid);
    if (range && IsUsable(range->GetValue(cid)))
      assignment.Add(cid, range->GetValue(cid), CAssignment::FromToUnicode);
    else if (IsUsable(ofCollection[cid]))
      assignment.Add(cid, uint16_t(ofCollection[cid]), CAssignment::FromEncoding);
    else if (!assignment.ShowsSomething(cid))
      continue;
    else if (const uint16_t guess = known->HasText(cid) ? 0 : GetFirstUnit(font.GetUnicodeMap(), cid);
             IsUsableGuess(guess))
      assignment.Add(cid, guess, CAssignment::Guessed);
    else
      left.push_back(cid);
  }
  for (size_t cid : left) assignment.AddMadeUp(cid, 0);
  // The better source wins. At equal rank the second one wins only if its CID equals the
  // character.
  assignment.ResolveConflicts([](const CAssignment::SRecord& first, const CAssignment::SRecord& second) {
    return first.rank != second.rank ? first.rank > second.rank : second.code != second.unicode;
  });
  assignment.Finish(unicodes);
}

}  // namespace PDF
