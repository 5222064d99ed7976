// Writing of CFF font programs.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "bse/big_endian.h"
#include "bse/system/trace.h"
#include "font/cff/cff.h"
#include "font/cff/char_string_generator.h"
#include "font/cff/data.h"
#include "font/cff/standard_strings.h"

namespace CFF {

namespace {

// Stands for an offset that is not known yet: as long as any offset can be.
constexpr int64_t Placeholder = 32768;
// A font selector of format 3 that gives all glyphs the first font DICT; their number follows.
constexpr unsigned char OneRange[] = {3, 0, 1, 0, 0, 0};

// Tells whether a number differs from 0 by more than rounding; callers pass a difference to
// compare with another default.
bool IsSet(double value) { return std::abs(value) > 1e-7; }

// Writes DICT entries, in which the operands come before their operator. PutOpnd adds a leading
// operand to an entry that a following PutInt completes.
class CDictWriter {
public:
  explicit CDictWriter(CData& output) : m_generator(output, CCharStringGenerator::Dict) {}

  void Put(int op, double value) {
    m_generator.PutReal(value);
    m_generator.PutOperator(op);
  }
  void PutInt(int op, int64_t value) {
    m_generator.PutOpnd(int(value));
    m_generator.PutOperator(op);
  }
  // For keys that may be left out when their value is 0. An offset must therefore not be 0 while
  // its size is being measured.
  void PutIntIf(int op, int64_t value) {
    if (value) PutInt(op, value);
  }
  template <int N>
  void PutAll(int op, const double (&values)[N]) {
    for (double value : values) m_generator.PutReal(value);
    m_generator.PutOperator(op);
  }
  template <int N>
  void PutDeltas(int op, const FONT::SNumbers<N>& values) {
    if (!values.count) return;
    double last = 0;
    // Each number is stored as the difference from the one before: -10 0 480 490 becomes -10 10
    // 480 10.
    for (double value : values) m_generator.PutReal(value - std::exchange(last, value));
    m_generator.PutOperator(op);
  }
  void PutOpnd(int64_t value) { m_generator.PutOpnd(int(value)); }
  void Finish() { m_generator.Finish(); }

private:
  CCharStringGenerator m_generator;
};

// The codes of a name-keyed font's glyphs, as the file has them: one code for each of the first glyphs, and further
// codes.
struct SEncodingTable {
  std::vector<uint8_t> codes;                             // from glyph 1 on
  std::vector<std::pair<uint8_t, uint16_t>> supplements;  // code and SID
  // A format byte and a count, one byte for each code, then a second count and three bytes for
  // each supplement, if there are any.
  size_t GetSize() const { return 2 + codes.size() + (supplements.empty() ? 0 : 1 + 3 * supplements.size()); }

  explicit SEncodingTable(const CDictionary& font) {
    if (font.GetGlyphCount() < 2) return;
    // Codes by SID, in ascending order.
    uint8_t sorted[256];
    for (int i = 0; i < 256; ++i) sorted[i] = uint8_t(i);
    // Being stable, the sort keeps codes with the same SID in ascending order, so a glyph's lowest
    // code becomes its main one and the others become supplements.
    std::ranges::stable_sort(sorted, {}, [&](int code) { return font.encoding[code]; });
    const int count = std::min<int>(font.GetGlyphCount(), int(font.charset.size()));
    int encoded = 0;
    for (int glyph = 1; glyph < count; ++glyph) {
      const uint16_t sid = font.charset[glyph];
      // SID 0 is .notdef, which needs no code.
      if (!sid) continue;
      const auto range = std::ranges::equal_range(sorted, sid, {}, [&](int code) { return font.encoding[code]; });
      if (range.empty()) continue;
      encoded = glyph;
      auto code = range.begin();
      // The count of codes is a single byte, so glyphs above 255 get their codes as supplements
      // only. The code of glyph n is at codes[n - 1]: if glyph 1 has 65, glyph 2 none and glyph 3
      // has 66, the list is 65 66 66.
      if (glyph <= 255) {
        // Glyphs without a code can't be left out here. They get that of the next one, which takes it from them.
        codes.resize(glyph, *code++);
      }
      // Goes on behind the main code, or starts with the first code if the glyph was too high for
      // the list. The number of supplements is a single byte too.
      for (; code != range.end() && supplements.size() < 255; ++code) supplements.emplace_back(*code, sid);
    }
    if (encoded > 255) BSE::Trace("I", "CFF", "Number of encoded glyphs is %8d (greater than 255).", encoded);
    if (!supplements.empty())
      BSE::Trace("I", "CFF", "No. of supplemental encodings is %8d (more than 0).", int(supplements.size()));
  }
};

// What the layout needs to know of a font, and what is written at the offsets it finds.
struct SFontParts {
  int index;  // in the set
  CDictionary* font;
  std::vector<uint8_t> encoding;  // empty for CID-keyed fonts and predefined encodings
  int predefinedEncoding = -1;
  size_t charStringsSize = 0;
  struct SPrivate {
    // Points to the font itself or into its FDArray, which must not grow once this is set.
    CDictionary* font;
    CData dict;
    size_t subrsSize;
  };
  std::vector<SPrivate> privates;
  CIndex fontDicts;
};

std::vector<uint8_t> MakeEncoding(const CDictionary& font) {
  const SEncodingTable table(font);
  std::vector<uint8_t> bytes;
  bytes.reserve(table.GetSize());
  // Format 0, one code for each glyph, with a flag in the same byte if supplements follow.
  bytes.push_back(table.supplements.empty() ? 0 : HasSupplements);
  bytes.push_back(uint8_t(table.codes.size()));
  bytes.insert(bytes.end(), table.codes.begin(), table.codes.end());
  if (!table.supplements.empty()) bytes.push_back(uint8_t(table.supplements.size()));
  for (auto [code, sid] : table.supplements) bytes.insert(bytes.end(), {code, uint8_t(sid >> 8), uint8_t(sid)});
  return bytes;
}

// Lays a font set out and writes it in one go. Prepare gives each font placeholders for its
// offsets, Settle repeats Layout until the offsets fit the DICTs that hold them, and Write puts
// the parts into a buffer of exactly that size. The results go into the set's own fonts and top
// DICTs, so writing changes the set. Layout and Write must go through the parts in the same order
// and agree on their sizes.
class CWriter {
public:
  explicit CWriter(CCFF& set) : m_set(set) {}

  bool Write(CData& output) {
    for (int i = 0; i < std::min<int>(m_set.topDicts.GetCount(), CCFF::MaxFonts); ++i)
      if (CDictionary* font = m_set.GetFont(i)) Prepare(i, *font);
    const int64_t total = Settle();
    // DICT numbers and offsets are written as 32-bit integers, so a larger program can't be
    // expressed.
    if (total < 0 || total >= INT32_MAX - 1) return false;
    output.SetSize(total);
    m_start = m_next = output.GetData();
    m_end = m_start + total;
    return Write();
  }

private:
  // Offsets get shorter as they become known, which moves what follows: until nothing moves any more. Returns the size
  // of the program, or -1.
  int64_t Settle() {
    constexpr int MostRounds = 100;
    int64_t last = -1;
    for (int round = 0; round < MostRounds; ++round) {
      const int64_t size = Layout();
      // Two equal sizes in a row mean that the offsets have settled. For example, 32768 takes five
      // bytes in a DICT but 500 only two, so the first real offset shortens the DICT by three and
      // moves all that follows.
      if (size == std::exchange(last, size)) return size;
    }
    return -1;
  }

  void Prepare(int i, CDictionary& font) {
    SFontParts& parts = m_fonts.emplace_back();
    parts.index = i;
    parts.font = &font;
    // Write reads one entry for each glyph; those that the charset lacks become 0.
    font.charset.resize(font.GetGlyphCount());
    parts.charStringsSize = font.CharStrings.GetSize();
    // Not 0, or the keys would be left out and the top DICT measured too short.
    font.charsetOffset = font.CharStringsOffset = Placeholder;
    // Clears what an earlier reading or writing may have left; the offsets this kind of font needs
    // are set below.
    font.EncodingOffset = font.PrivateSize = font.PrivateOffset = font.SubrsOffset = font.FDArrayOffset =
        font.FDSelectOffset = 0;
    if (font.IsCIDKeyed()) {
      // Must happen before pointers to the font DICTs are taken, as adding one can move them.
      if (font.FDArray.empty()) font.FDArray.emplace_back(font.owner);
      font.FDSelect.resize(font.GetGlyphCount());
      font.FDArrayOffset = font.FDSelectOffset = Placeholder;
      for (CDictionary& dict : font.FDArray) parts.privates.push_back({&dict, {}, 0});
      parts.fontDicts.SetCount(int(font.FDArray.size()));
    } else {
      for (int number : {StandardEncodingID, ExpertEncodingID})
        if (parts.predefinedEncoding < 0 && std::ranges::equal(font.encoding, GetPredefinedEncoding(number)))
          parts.predefinedEncoding = number;
      // A predefined encoding takes no space in the program: its number is written in place of the
      // offset.
      if (parts.predefinedEncoding < 0) parts.encoding = MakeEncoding(font);
      font.EncodingOffset = Placeholder;
      parts.privates.push_back({&font, {}, 0});
    }
    for (auto& part : parts.privates) {
      part.font->PrivateOffset = part.font->PrivateSize = Placeholder;
      // The offset 0 keeps the Subrs key out of a private DICT without subroutines.
      part.font->SubrsOffset = part.font->Subrs.GetCount() ? Placeholder : 0;
      part.subrsSize = part.font->Subrs.GetCount() ? part.font->Subrs.GetSize() : 0;
    }
    // Layout starts by measuring the top DICTs, so they must exist in their placeholder form by
    // then.
    SetTopDict(i, font);
  }

  void SetTopDict(int i, const CDictionary& font) {
    font.WriteTopDict(m_scratch);
    m_set.topDicts.Set(i, m_scratch.GetBytes());
  }

  void SetFontDicts(SFontParts& parts) {
    for (int i = 0; i < parts.fontDicts.GetCount(); ++i) {
      parts.font->FDArray[i].WriteTopDict(m_scratch);
      parts.fontDicts.Set(i, m_scratch.GetBytes());
    }
  }

  // Gives every part its offset and returns the size of the whole program.
  int64_t Layout() {
    // The third header byte is the header's own length. The four indexes follow without gaps, in
    // the order in which Write puts them.
    int64_t position = m_set.header[2] + int64_t(m_set.names.GetSize()) + m_set.topDicts.GetSize() +
                       m_set.strings.GetSize() + m_set.globalSubrs.GetSize();
    for (SFontParts& parts : m_fonts) {
      CDictionary& font = *parts.font;
      const int64_t count = font.GetGlyphCount();
      if (!font.IsCIDKeyed()) {
        font.EncodingOffset = parts.predefinedEncoding >= 0 ? parts.predefinedEncoding : position;
        position += parts.encoding.size();
      }
      font.charsetOffset = position;
      // A format byte and two bytes for each glyph but the first, 1 + 2 * (count - 1): 3 glyphs
      // take 5 bytes. A font without glyphs still has the format byte.
      position += std::max<int64_t>(2 * count - 1, 1);
      if (font.IsCIDKeyed()) {
        font.FDSelectOffset = position;
        // With a single font DICT one range covers all glyphs in 8 bytes; otherwise there is a
        // format byte and one byte for each glyph.
        position += font.FDArray.size() == 1 ? std::size(OneRange) + 2 : 1 + count;
      }
      font.CharStringsOffset = position;
      position += parts.charStringsSize;
      if (font.IsCIDKeyed()) {
        // The font DICTs tell where the private DICTs are, which is found only further down. Their
        // size here thus comes from the offsets of the round before, one reason for repeating the
        // layout.
        SetFontDicts(parts);
        font.FDArrayOffset = position;
        position += parts.fontDicts.GetSize();
      }
      for (auto& part : parts.privates) position = LayoutPrivate(part, position);
    }
    // Done last, when all offsets of this round are known. If a DICT changes its size by this, the
    // next round moves everything behind it.
    for (SFontParts& parts : m_fonts) SetTopDict(parts.index, *parts.font);
    return position;
  }

  static int64_t LayoutPrivate(SFontParts::SPrivate& part, int64_t position) {
    CDictionary& font = *part.font;
    font.PrivateOffset = position;
    font.WritePrivateDict(part.dict);
    if (part.subrsSize) {
      // The subroutines follow the DICT that tells where they are. Its size depends on that number's size.
      while (font.SubrsOffset != int64_t(part.dict.GetSize())) {
        font.SubrsOffset = part.dict.GetSize();
        font.WritePrivateDict(part.dict);
      }
    }
    font.PrivateSize = part.dict.GetSize();
    return position + (part.subrsSize ? font.SubrsOffset + int64_t(part.subrsSize) : font.PrivateSize);
  }

  bool Write() {
    Put(m_set.header, 4);
    // Only four header bytes are kept, so a longer header is filled up with zeros. One declared
    // shorter than that fails here.
    if (!FillUpTo(m_set.header[2])) return false;
    for (const CIndex* index : {&m_set.names, &m_set.topDicts, &m_set.strings, &m_set.globalSubrs}) Put(*index);
    for (SFontParts& parts : m_fonts)
      if (!Write(parts)) return false;
    // Also catches a last part that had no room.
    return FillUpTo(m_end - m_start);
  }

  bool Write(SFontParts& parts) {
    CDictionary& font = *parts.font;
    if (!parts.encoding.empty()) {
      if (!FillUpTo(font.EncodingOffset)) return false;
      Put(parts.encoding.data(), parts.encoding.size());
    }
    if (!FillUpTo(font.charsetOffset)) return false;
    // Format 0: the SID or CID of each glyph in turn. Glyph 0 is always .notdef and isn't listed.
    PutNumber(0, 1);
    for (int glyph = 1; glyph < font.GetGlyphCount(); ++glyph) PutNumber(font.charset[glyph], 2);
    if (font.IsCIDKeyed()) {
      if (!FillUpTo(font.FDSelectOffset)) return false;
      if (font.FDArray.size() == 1) {
        Put(OneRange, std::size(OneRange));
        // Ends the only range: the number after the last glyph.
        PutNumber(font.GetGlyphCount(), 2);
      } else {
        PutNumber(0, 1);
        Put(font.FDSelect.data(), font.FDSelect.size());
      }
    }
    if (!FillUpTo(font.CharStringsOffset)) return false;
    Put(font.CharStrings);
    if (font.IsCIDKeyed()) {
      // Made anew, because Layout wrote them before it had placed the private DICTs.
      SetFontDicts(parts);
      if (!FillUpTo(font.FDArrayOffset)) return false;
      Put(parts.fontDicts);
    }
    for (const auto& part : parts.privates) {
      if (!FillUpTo(part.font->PrivateOffset)) return false;
      Put(part.dict.GetData(), part.dict.GetSize());
      if (!part.subrsSize) continue;
      if (!FillUpTo(part.font->PrivateOffset + part.font->SubrsOffset)) return false;
      Put(part.font->Subrs);
    }
    return true;
  }

  // Checks that what was written so far agrees with the layout. A gap is filled with zeros; a
  // position already passed means that some part was larger than planned, and the writing fails.
  bool FillUpTo(int64_t position) {
    const int64_t missing = position - (m_next - m_start);
    if (m_hasOverflowed || missing < 0 || missing > m_end - m_next) {
      BSE::Trace("E", "CFF", "Positioning error.");
      return false;
    }
    memset(m_next, 0, missing);
    m_next += missing;
    return true;
  }
  // What has no room is left out, and the next FillUpTo fails.
  bool HasRoom(size_t size) {
    // Once set, the flag keeps out smaller parts as well, which would otherwise land in the wrong
    // place.
    if (size > size_t(m_end - m_next)) m_hasOverflowed = true;
    return !m_hasOverflowed;
  }
  void Put(const unsigned char* bytes, size_t size) {
    if (HasRoom(size)) m_next = std::copy_n(bytes, size, m_next);
  }
  void Put(const CIndex& index) {
    if (HasRoom(index.GetSize())) m_next = index.Write(m_next);
  }
  void PutNumber(int value, int size) {
    if (HasRoom(size)) m_next = BSE::PutNumber(m_next, value, size);
  }

  CCFF& m_set;
  std::vector<SFontParts> m_fonts;
  CData m_scratch;
  unsigned char* m_start = nullptr;
  unsigned char* m_next = nullptr;
  unsigned char* m_end = nullptr;
  bool m_hasOverflowed = false;
};

}  // namespace

void CDictionary::WriteTopDict(CData& output) const {
  // A fresh dictionary supplies the defaults; entries equal to them are mostly left out, since
  // readers assume them.
  const CDictionary defaults(nullptr);
  CDictWriter dict(output);
  if (IsCIDKeyed()) {
    // ROS takes three operands and has to be the first entry, as it marks the font as CID-keyed.
    dict.PutOpnd(Registry);
    dict.PutOpnd(Ordering);
    dict.PutInt(Key::ROS, Supplement);
  } else {
    dict.PutIntIf(Key::SyntheticBase, SyntheticBase);
  }
  dict.PutIntIf(Key::Version, version);
  dict.PutIntIf(Key::Notice, Notice);
  dict.PutIntIf(Key::Copyright, Copyright);
  dict.PutIntIf(Key::FullName, FullName);
  dict.PutIntIf(Key::FamilyName, FamilyName);
  dict.PutIntIf(Key::Weight, Weight);
  dict.PutIntIf(Key::IsFixedPitch, isFixedPitch);
  if (IsSet(ItalicAngle)) dict.Put(Key::ItalicAngle, ItalicAngle);
  if (IsSet(UnderlinePosition - defaults.UnderlinePosition)) dict.Put(Key::UnderlinePosition, UnderlinePosition);
  if (IsSet(UnderlineThickness - defaults.UnderlineThickness)) dict.Put(Key::UnderlineThickness, UnderlineThickness);
  dict.PutIntIf(Key::PaintType, PaintType);
  if (CharstringType != defaults.CharstringType) dict.PutInt(Key::CharstringType, CharstringType);
  if (hasFontMatrix) dict.PutAll(Key::FontMatrix, FontMatrix);
  dict.PutIntIf(Key::UniqueID, UniqueID);
  if (std::ranges::any_of(FontBBox, IsSet)) dict.PutAll(Key::FontBBox, FontBBox);
  if (IsSet(StrokeWidth)) dict.Put(Key::StrokeWidth, StrokeWidth);
  dict.PutIntIf(Key::Charset, charsetOffset);
  // Left out for 0, which readers take as StandardEncoding.
  dict.PutIntIf(Key::Encoding, EncodingOffset);
  dict.PutIntIf(Key::CharStrings, CharStringsOffset);
  if (!IsCIDKeyed()) {
    // Private has two operands, the size before the offset.
    dict.PutOpnd(PrivateSize);
    dict.PutInt(Key::Private, PrivateOffset);
  }
  dict.PutIntIf(Key::PostScript, PostScript);
  if (IsCIDKeyed()) {
    dict.PutIntIf(Key::CIDFontVersion, CIDFontVersion);
    dict.PutIntIf(Key::CIDFontRevision, CIDFontRevision);
    dict.PutIntIf(Key::CIDFontType, CIDFontType);
    if (CIDCount != defaults.CIDCount) dict.PutInt(Key::CIDCount, CIDCount);
    dict.PutIntIf(Key::UIDBase, UIDBase);
    // Written in every CID-keyed font, which can't be read without these two.
    dict.PutInt(Key::FDArray, FDArrayOffset);
    dict.PutInt(Key::FDSelect, FDSelectOffset);
  } else {
    dict.PutInt(Key::FontName, FontName);
  }
  dict.Finish();
}

void CDictionary::WritePrivateDict(CData& output) const {
  const CDictionary defaults(nullptr);
  CDictWriter dict(output);
  dict.PutDeltas(Key::BlueValues, BlueValues);
  dict.PutDeltas(Key::OtherBlues, OtherBlues);
  dict.PutDeltas(Key::FamilyBlues, FamilyBlues);
  dict.PutDeltas(Key::FamilyOtherBlues, FamilyOtherBlues);
  // Compared exactly, so even a tiny deviation from the default is kept.
  if (BlueScale != defaults.BlueScale) dict.Put(Key::BlueScale, BlueScale);
  if (BlueShift != defaults.BlueShift) dict.PutInt(Key::BlueShift, BlueShift);
  if (BlueFuzz != defaults.BlueFuzz) dict.PutInt(Key::BlueFuzz, BlueFuzz);
  if (StdHW != 0) dict.Put(Key::StdHW, StdHW);
  if (StdVW != 0) dict.Put(Key::StdVW, StdVW);
  dict.PutDeltas(Key::StemSnapH, StemSnapH);
  dict.PutDeltas(Key::StemSnapV, StemSnapV);
  dict.PutIntIf(Key::ForceBold, ForceBold);
  dict.PutIntIf(Key::LanguageGroup, LanguageGroup);
  if (ExpansionFactor != defaults.ExpansionFactor) dict.Put(Key::ExpansionFactor, ExpansionFactor);
  dict.PutIntIf(Key::InitialRandomSeed, initialRandomSeed);
  // The length of this number changes the size of the DICT, which LayoutPrivate allows for.
  dict.PutIntIf(Key::Subrs, SubrsOffset);
  if (defaultWidthX != 0) dict.Put(Key::DefaultWidthX, defaultWidthX);
  if (nominalWidthX != 0) dict.Put(Key::NominalWidthX, nominalWidthX);
  dict.Finish();
}

bool CCFF::Write(CData& output) { return CWriter(*this).Write(output); }

bool CCFF::Write(BSE::IStream* stream) {
  CData program;
  // The program is complete in memory before the stream gets anything, so a failed layout leaves
  // the stream untouched.
  return Write(program) && program.Write(stream);
}

}  // namespace CFF
