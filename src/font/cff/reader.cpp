// Reading of CFF font programs.
#include <algorithm>
#include <numeric>

#include "bse/trace.h"
#include "font/cff/cff.h"
#include "font/cff/standard_strings.h"
#include "font/cff/type2_parser.h"

namespace CFF {

namespace {

constexpr size_t MaxPrivateSize = 65536;
constexpr int MaxFontDicts = 256;  // a glyph selects its font DICT with one byte

// Big-endian numbers from an offset on; bytes past the end have all bits set.
class CBytesReader {
public:
  CBytesReader(FONT::CBytes bytes, int64_t offset) : m_end(bytes.data() + bytes.size()) {
    m_next = offset >= 0 && uint64_t(offset) <= bytes.size() ? bytes.data() + offset : m_end;
  }
  int GetByte() { return m_next != m_end ? *m_next++ : 0xFF; }
  int GetUInt16() {
    const int high = GetByte();
    return high << 8 | GetByte();
  }
  bool IsAtEnd() const { return m_next == m_end; }

private:
  const unsigned char* m_next;
  const unsigned char* m_end;
};

bool Fail(const char* message) {
  BSE::Trace("E", "CFF", "%s", message);
  return false;
}

bool ReadCharset(FONT::CBytes program, CDictionary& font) {
  const size_t count = font.GetGlyphCount();
  font.charset.assign(count, 0);
  if (font.charsetOffset >= 0 && font.charsetOffset <= 2) {
    if (font.IsCIDKeyed()) {  // the predefined ones are lists of names
      std::iota(font.charset.begin(), font.charset.end(), uint16_t(0));
      return true;
    }
    const auto predefined = GetPredefinedCharset(int(font.charsetOffset));
    std::copy_n(predefined.begin(), std::min(count, predefined.size()), font.charset.begin());
    return true;
  }
  CBytesReader in(program, font.charsetOffset);
  const int format = in.GetByte();
  switch (format) {
    case 0:
      for (size_t glyph = 1; glyph < count && !in.IsAtEnd(); ++glyph) font.charset[glyph] = uint16_t(in.GetUInt16());
      return true;
    case 1:
    case 2:
      for (size_t glyph = 1; glyph < count && !in.IsAtEnd();) {
        int sid = in.GetUInt16();
        int left = format == 1 ? in.GetByte() : in.GetUInt16();
        for (; left >= 0 && glyph < count; --left) font.charset[glyph++] = uint16_t(sid++);
      }
      return true;
    default:
      BSE::Trace("E", "CFF", "Charset format not supported: %8d", format);
      return false;
  }
}

bool ReadEncoding(FONT::CBytes program, CDictionary& font) {
  if (font.EncodingOffset == 0 || font.EncodingOffset == 1) {
    std::ranges::copy(GetPredefinedEncoding(int(font.EncodingOffset)), font.encoding);
    return true;
  }
  CBytesReader in(program, font.EncodingOffset);
  const int format = in.GetByte();
  const int count = format & 0x7F ? 0 : in.GetByte();
  int glyph = 1;
  auto encode = [&](int code) {
    if (glyph < font.GetGlyphCount() && code < 256) font.encoding[code] = font.charset[glyph];
    ++glyph;
  };
  switch (format & 0x7F) {
    case 0:
      for (int i = 0; i < count && !in.IsAtEnd(); ++i) encode(in.GetByte());
      break;
    case 1:
      for (int ranges = in.GetByte(); ranges && !in.IsAtEnd(); --ranges) {
        int code = in.GetByte();
        for (int left = in.GetByte(); left >= 0; --left) encode(code++);
      }
      break;
    default:
      BSE::Trace("E", "CFF", "Encoding format not supported: %8d", format & 0x7F);
      return false;
  }
  if (format & 0x80)
    for (int supplements = in.GetByte(); supplements && !in.IsAtEnd(); --supplements) {
      const int code = in.GetByte();
      font.encoding[code] = uint16_t(in.GetUInt16());
    }
  return true;
}

void ReadFontSelector(FONT::CBytes program, CDictionary& font) {
  const int count = font.GetGlyphCount();
  font.FDSelect.assign(count, 0);
  CBytesReader in(program, font.FDSelectOffset);
  const int format = in.GetByte();
  if (format == 0) {
    for (int glyph = 0; glyph < count && !in.IsAtEnd(); ++glyph) font.FDSelect[glyph] = uint8_t(in.GetByte());
  } else if (format == 3) {
    int ranges = in.GetUInt16();
    for (int first = in.GetUInt16(); ranges && !in.IsAtEnd(); --ranges) {
      const int fontDict = in.GetByte(), next = in.GetUInt16();
      for (int glyph = first; glyph < std::min(next, count); ++glyph) font.FDSelect[glyph] = uint8_t(fontDict);
      first = next;
    }
  } else {
    BSE::Trace("I", "CFF", "Unknown FDSelect format %8d.", format);
  }
}

enum class EPrivate { Read, NoDict, NoSubrs };

// The Private DICT and the local subroutines behind it.
EPrivate ReadPrivate(const FONT::CFontData& program, CDictionary& font, bool& repaired) {
  if (!font.PrivateSize) return EPrivate::Read;
  const size_t size = program.GetSize();
  if (font.PrivateOffset < 0 || font.PrivateSize < 0 || size_t(font.PrivateSize) > MaxPrivateSize ||
      size_t(font.PrivateOffset) > size || size_t(font.PrivateSize) > size - font.PrivateOffset)
    return EPrivate::NoDict;
  if (!font.ParseDict(program.GetBytes().subspan(font.PrivateOffset, font.PrivateSize), repaired))
    return EPrivate::NoDict;
  if (!font.SubrsOffset) return EPrivate::Read;
  const int64_t offset = font.PrivateOffset + font.SubrsOffset;
  return offset >= 0 && font.Subrs.Read(program, offset) ? EPrivate::Read : EPrivate::NoSubrs;
}

bool ReadFontDicts(const FONT::CFontData& program, CDictionary& font, bool& repaired) {
  CIndex dicts;
  if (font.FDArrayOffset <= 0 || !dicts.Read(program, font.FDArrayOffset) || !dicts.GetCount() ||
      dicts.GetCount() > MaxFontDicts) {
    BSE::Trace("I", "CFF", "Invalid Font DICT INDEX.");
    return false;
  }
  font.FDArray.reserve(dicts.GetCount());
  for (int i = 0; i < dicts.GetCount(); ++i) {
    CDictionary& dict = font.FDArray.emplace_back(font.owner);
    if (!dict.ParseDict(dicts[i], repaired)) return false;
    switch (ReadPrivate(program, dict, repaired)) {
      case EPrivate::Read:
        break;
      case EPrivate::NoDict:
        BSE::Trace("I", "CFF", "Invalid Private DICT in Font %d.", i);
        return false;
      case EPrivate::NoSubrs:
        BSE::Trace("E", "CFF", "Invalid Subrs Index in Font %d", i);
        return false;
    }
  }
  for (uint8_t& selected : font.FDSelect)
    if (selected >= font.FDArray.size()) {
      BSE::Trace("E", "CFF", "Invalid FDSelect entry %d (max %d).", selected, int(font.FDArray.size()) - 1);
      selected = 0;
    }
  return true;
}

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

// Single damaged glyphs cost only themselves. A font without any sound one is of no use.
bool HasSoundGlyph(const CDictionary& font) {
  CType2Parser parser(&font);
  int error = CType2Parser::None;
  for (int glyph = font.GetGlyphCount() - 1; glyph >= 0; --glyph) {
    parser.ParseGlyph(glyph);
    error = parser.GetError();
    if (!error) return true;
  }
  return !error;
}

}  // namespace

bool CCFF::HasHeader(FONT::CBytes start) {
  if (start.size() < 4) return false;
  const int headerSize = start[2], offsetSize = start[3];
  return headerSize >= 4 && headerSize <= 8 && offsetSize >= 1 && offsetSize <= 4;
}

bool CCFF::Read(BSE::IStream* pStream, bool validate) { return Read(FONT::CFontData::Read(pStream), validate); }

bool CCFF::Read(const FONT::CFontData& program, bool validate) {
  Clear();
  if (!HasHeader(program.GetBytes())) return false;
  std::copy_n(program.GetData(), std::size(header), header);

  size_t position = names.Read(program, header[2], true);
  if (!position) return Fail("Invalid Names Index");
  if (!names.GetCount()) return Fail("Empty Names Index");
  BSE::Trace("I", "CFF", "Reading CFF font \"%s\"...", names.GetText(0));
  if (!(position = topDicts.Read(program, position))) return Fail("Invalid TopDict Index");
  if (!(position = strings.Read(program, position, true))) return Fail("Invalid Strings Index");
  if (!globalSubrs.Read(program, position)) return Fail("Invalid Global Subrs Index");
  if (topDicts.GetCount() < names.GetCount()) return Fail("TopDict Count < NameIndex Count");
  if (names.GetCount() > MaxFonts) return Fail("Too many fonts");

  for (int i = 0; i < names.GetCount(); ++i) {
    if (!*names.GetText(i)) {
      Fail("Invalid Name INDEX entry.");
      continue;
    }
    m_fonts[i] = std::make_unique<CDictionary>(this);
    if (!ReadFont(program, *m_fonts[i], topDicts[i], validate)) return false;
  }
  if (!validate) return true;
  if (!m_fonts[0]) return Fail("Invalid FontSet");
  return HasSoundGlyph(*m_fonts[0]);
}

bool CCFF::ReadFont(const FONT::CFontData& program, CDictionary& font, FONT::CBytes topDict, bool validate) {
  const FONT::CBytes bytes = program.GetBytes();
  if (!font.ParseDict(topDict, repaired)) return false;
  if (font.CharStringsOffset <= 0) return Fail("No charstrings.");
  if (!font.CharStrings.Read(program, font.CharStringsOffset)) return Fail("Invalid CharStrings Index");
  if (!ReadCharset(bytes, font)) return false;
  if (font.IsCIDKeyed()) {
    ReadFontSelector(bytes, font);
    if (!ReadFontDicts(program, font, repaired)) return false;
  } else {
    if (!ReadEncoding(bytes, font)) return false;
    switch (ReadPrivate(program, font, repaired)) {
      case EPrivate::Read:
        break;
      case EPrivate::NoDict:
        return Fail("Invalid Private DICT");
      case EPrivate::NoSubrs:
        return Fail("Invalid Subrs Index");
    }
  }
  if (validate) RepairStrings(*this, font);
  return true;
}

}  // namespace CFF
