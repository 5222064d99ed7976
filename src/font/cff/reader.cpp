// Reading of CFF font programs.
#include <algorithm>
#include <numeric>

#include "bse/byte_reader.h"
#include "bse/system/trace.h"
#include "font/cff/cff.h"
#include "font/cff/failure.h"
#include "font/cff/standard_strings.h"
#include "font/cff/type2_parser.h"

namespace CFF {

namespace {

constexpr int MaxFontDicts = 256;  // a glyph selects its font DICT with one byte
constexpr size_t MaxSharing = 16;  // how often the font DICTs may use each byte of the program for subroutines

// One font of the set, from the offsets that its Top DICT has given.
class CFontReader {
public:
  CFontReader(const FONT::CFontData& program, CDictionary& font)
      : m_program(program), m_font(font), m_repaired(font.owner->repaired) {}

  bool Read() {
    if (m_font.CharStringsOffset <= 0) return Reject("No charstrings.");
    if (!m_font.CharStrings.Read(m_program, m_font.CharStringsOffset, m_repaired))
      return Reject("Invalid CharStrings Index");
    if (!ReadCharset()) return false;
    if (m_font.IsCIDKeyed()) {
      if (!ReadFontDicts()) return false;
      ReadFontSelector();
      return true;
    }
    ReadEncoding();
    if (!ReadPrivate(m_font)) Reject("Invalid Private DICT");
    if (!ReadSubrs(m_font)) Reject("Invalid Subrs Index");
    return true;
  }

private:
  void UsePredefinedCharset() {
    std::vector<uint16_t>& charset = m_font.charset;
    if (m_font.IsCIDKeyed()) return std::iota(charset.begin(), charset.end(), uint16_t(0));  // those are lists of names
    const auto predefined = GetPredefinedCharset(int(m_font.charsetOffset));
    std::copy_n(predefined.begin(), std::min(charset.size(), predefined.size()), charset.begin());
    m_repaired |= charset.size() > predefined.size();
  }

  // Format 0 lists each glyph; 1 and 2 have ranges with a length of that many bytes.
  bool ReadCharset() {
    const size_t count = m_font.GetGlyphCount();
    m_font.charset.assign(count, 0);
    if (m_font.charsetOffset >= 0 && m_font.charsetOffset < PredefinedCharsetCount) {
      UsePredefinedCharset();
      return true;
    }
    BSE::CByteReader in(m_program.GetBytes(), m_font.charsetOffset);
    const int format = in.Take8();
    if (format > 2 || in.HasOverrun()) {
      BSE::Trace("E", "CFF", "Charset format not supported: %8d", format);
      return false;
    }
    for (size_t glyph = 1; glyph < count;) {
      int sid = in.Take16();
      int left = format == 0 ? 0 : format == 1 ? in.Take8() : in.Take16();
      if (in.HasOverrun()) break;
      for (; left >= 0 && glyph < count; --left) m_font.charset[glyph++] = uint16_t(sid++);
    }
    m_repaired |= in.HasOverrun();
    return true;
  }

  // Format 0 lists the code of each glyph, format 1 has ranges. PDF fonts mostly bring their own encoding, so a
  // damaged one is no reason to give up the glyphs.
  void ReadEncoding() {
    if (m_font.EncodingOffset >= 0 && m_font.EncodingOffset < PredefinedEncodingCount) {
      std::ranges::copy(GetPredefinedEncoding(int(m_font.EncodingOffset)), m_font.encoding);
      return;
    }
    BSE::CByteReader in(m_program.GetBytes(), m_font.EncodingOffset);
    const int flags = in.Take8(), format = flags & ~HasSupplements;
    if (format > 1 || in.HasOverrun()) {
      BSE::Trace("E", "CFF", "Encoding format not supported: %8d", format);
      std::ranges::copy(GetPredefinedEncoding(StandardEncodingID), m_font.encoding);
      m_repaired = true;
      return;
    }
    for (int entries = in.Take8(), glyph = 1; entries && !in.HasOverrun(); --entries) {
      int code = in.Take8();
      for (int left = format ? in.Take8() : 0; left >= 0; --left, ++code, ++glyph)
        if (glyph < m_font.GetGlyphCount() && code < 256) m_font.encoding[code] = m_font.charset[glyph];
    }
    for (int entries = flags & HasSupplements ? in.Take8() : 0; entries && !in.HasOverrun(); --entries) {
      const int code = in.Take8();
      m_font.encoding[code] = uint16_t(in.Take16());
    }
    m_repaired |= in.HasOverrun();
  }

  // Format 0 lists the font DICT of each glyph, format 3 has ranges.
  void ReadFontSelector() {
    const int count = m_font.GetGlyphCount();
    std::vector<uint8_t>& selector = m_font.FDSelect;
    selector.assign(count, 0);
    BSE::CByteReader in(m_program.GetBytes(), m_font.FDSelectOffset);
    auto readFontDict = [&] {
      const int number = in.Take8(), last = int(m_font.FDArray.size()) - 1;
      if (number <= last) return uint8_t(number);
      BSE::Trace("E", "CFF", "Invalid FDSelect entry %d (max %d).", number, last);
      m_repaired = true;
      return uint8_t(0);
    };
    const int format = in.Take8();
    if (format == 0) {
      std::ranges::generate(selector, readFontDict);
    } else if (format == 3) {
      int ranges = in.Take16();
      for (int glyph = in.Take16(); ranges && !in.HasOverrun(); --ranges) {
        const uint8_t fontDict = readFontDict();
        const int next = in.Take16();
        for (const int end = in.HasOverrun() ? count : std::min(next, count); glyph < end; ++glyph)
          selector[glyph] = fontDict;
      }
    } else {
      BSE::Trace("I", "CFF", "Unknown FDSelect format %8d.", format);
      m_repaired = true;
    }
    m_repaired |= in.HasOverrun();
  }

  // Without its Private DICT a font has no hints, and perhaps subroutines that its glyphs will miss.
  bool ReadPrivate(CDictionary& dict) {
    if (!dict.PrivateSize) return true;
    const FONT::CFontData data = m_program.GetPart(size_t(dict.PrivateOffset), size_t(dict.PrivateSize));
    if (data.GetSize() <= CIndex::MaxItemSize) dict.ParseDict(data.GetBytes(), m_repaired);
    const bool isWhole = int64_t(data.GetSize()) == dict.PrivateSize && data.GetSize() <= CIndex::MaxItemSize;
    m_repaired |= !isWhole;
    return isWhole;
  }

  bool ReadSubrs(CDictionary& dict) {
    if (!dict.SubrsOffset) return true;
    bool isRead = dict.Subrs.Read(m_program, size_t(dict.PrivateOffset + dict.SubrsOffset), m_repaired);
    // Font DICTs may share their subroutines, but then not all of them the most there can be.
    m_subrsSize += dict.Subrs.GetSize();
    if (m_subrsSize > MaxSharing * m_program.GetSize() + CIndex::MaxItemSize) {
      dict.Subrs = CIndex();
      isRead = false;
    }
    m_repaired |= !isRead;
    return isRead;
  }

  bool ReadFontDicts() {
    CIndex dicts;
    if (m_font.FDArrayOffset <= 0 || !dicts.Read(m_program, m_font.FDArrayOffset, m_repaired) || !dicts.GetCount() ||
        dicts.GetCount() > MaxFontDicts) {
      BSE::Trace("I", "CFF", "Invalid Font DICT INDEX.");
      return false;
    }
    m_font.FDArray.reserve(dicts.GetCount());
    for (int i = 0; i < dicts.GetCount(); ++i) {
      CDictionary& dict = m_font.FDArray.emplace_back(m_font.owner);
      dict.ParseDict(dicts[i], m_repaired);
      if (!ReadPrivate(dict)) BSE::Trace("I", "CFF", "Invalid Private DICT in Font %d.", i);
      if (!ReadSubrs(dict)) BSE::Trace("E", "CFF", "Invalid Subrs Index in Font %d", i);
    }
    return true;
  }

  const FONT::CFontData& m_program;
  CDictionary& m_font;
  bool& m_repaired;
  size_t m_subrsSize = 0;
};

// References to strings that the program does not have.
void RepairStrings(CCFF& set, CDictionary& font) {
  auto isMissing = [&](uint16_t sid) {
    if (!sid || set.GetString(sid)) return false;
    set.repaired = true;
    return true;
  };
  for (uint16_t* sid : {&font.Copyright, &font.FamilyName, &font.FullName, &font.Notice, &font.version, &font.Weight,
                        &font.PostScript, &font.BaseFontName})
    if (isMissing(*sid)) *sid = 0;
  if (!font.IsCIDKeyed()) return;
  if (isMissing(font.Registry)) font.Registry = set.GetSID("Adobe");
  if (isMissing(font.Ordering)) font.Ordering = set.GetSID("Identity");
  if (isMissing(font.FontName)) font.FontName = 0;
}

// Single damaged glyphs cost only themselves, so one sound glyph will do. A font that has lost parts may be left with
// little more than its blank, and then a substitute shows the text better.
bool HasEnoughSoundGlyphs(const CDictionary& font, bool repaired) {
  CType2Parser parser(&font);
  int sound = 0, damaged = 0;
  for (int glyph = font.GetGlyphCount() - 1; glyph >= 0 && (repaired || !sound); --glyph) {
    if (font.CharStrings[glyph].empty()) continue;
    parser.ParseGlyph(glyph);
    ++(parser.GetError() ? damaged : sound);
  }
  return repaired ? sound > damaged : sound || !damaged;
}

}  // namespace

bool CCFF::HasHeader(FONT::CBytes start) {
  if (start.size() < 4) return false;
  const size_t headerSize = start[2], offsetSize = start[3];
  return headerSize >= 4 && headerSize <= start.size() && offsetSize >= 1 && offsetSize <= 4;
}

bool CCFF::Read(BSE::IStream* stream, bool validate) { return Read(FONT::CFontData::Read(stream), validate); }

bool CCFF::Read(const FONT::CFontData& program, bool validate) {
  Clear();
  if (!HasHeader(program.GetBytes())) return false;
  std::copy_n(program.GetData(), std::size(header), header);

  size_t position = names.Read(program, header[2], repaired, true);
  if (!position) return Reject("Invalid Names Index");
  if (!names.GetCount()) return Reject("Empty Names Index");
  BSE::Trace("I", "CFF", "Reading CFF font \"%s\"...", names.GetText(0));
  if (!(position = topDicts.Read(program, position, repaired))) return Reject("Invalid TopDict Index");
  if (!(position = strings.Read(program, position, repaired, true))) return Reject("Invalid Strings Index");
  if (!globalSubrs.Read(program, position, repaired)) return Reject("Invalid Global Subrs Index");
  if (topDicts.GetCount() < names.GetCount()) return Reject("TopDict Count < NameIndex Count");
  if (names.GetCount() > MaxFonts) return Reject("Too many fonts");

  for (int i = 0; i < names.GetCount(); ++i) {
    if (!*names.GetText(i) && names.GetCount() > 1) {  // a deleted font; an only one has just no name
      Reject("Invalid Name INDEX entry.");
      continue;
    }
    m_fonts[i] = std::make_unique<CDictionary>(this);
    m_fonts[i]->ParseDict(topDicts[i], repaired);
    if (!CFontReader(program, *m_fonts[i]).Read()) return false;
    if (validate) RepairStrings(*this, *m_fonts[i]);
  }
  if (!validate) return true;
  if (!m_fonts[0]) return Reject("Invalid FontSet");
  return HasEnoughSoundGlyphs(*m_fonts[0], repaired);
}

}  // namespace CFF
