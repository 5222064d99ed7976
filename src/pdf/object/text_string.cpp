/*
 * Reads and writes text strings, whose first bytes decide how the rest is encoded. Text is stored
 * with one byte a character if it can be, and as big-endian UTF-16 when a character has no code or
 * the bytes would look like a mark; appending keeps to the encoding of a mark that is already
 * there. Reading decodes into cached copies, which are checked against the current bytes before
 * use. The two narrow conversions at the end stand apart from the class.
 */
#include <cstring>
#include <vector>

#include "bse/text/convert.h"
#include "font/encoding/simple_encoding.h"
#include "font/encoding/unicode.h"
#include "pdf/object/string.h"

namespace PDF {

namespace {

enum EMark { NoMark, BigEndian, LittleEndian, Utf8 };
constexpr std::string_view Utf8Mark = "\xEF\xBB\xBF";

EMark GetMark(const CString& text) {
  std::string_view bytes = text.GetView();
  if (bytes.starts_with("\xFE\xFF")) return BigEndian;
  if (bytes.starts_with("\xFF\xFE")) return LittleEndian;
  if (bytes.starts_with(Utf8Mark)) return Utf8;
  return NoMark;
}

// Control characters stand for themselves.
BSE::WChar FromPdfDocEncoding(unsigned char code) { return code < ' ' ? code : GetPDFDocEncoding().GetUnicode(code); }

// Units behind the mark.
int GetUnitCount(const CString& text) { return text.GetLength() / 2 - 1; }
// Skips the two bytes of the mark: in FE FF 00 41, unit 0 is at bytes 2 and 3 and reads 0x0041.
// The index must be below GetUnitCount, which leaves out an odd last byte: 7 bytes give 7 / 2 - 1
// = 2 units.
BSE::WChar GetUnit(const CString& text, int index, EMark mark) {
  const unsigned char* unit = text.GetData() + 2 * index + 2;
  return mark == BigEndian ? unit[0] << 8 | unit[1] : unit[1] << 8 | unit[0];
}

void AppendUnit(CString& text, BSE::WChar unit, EMark mark) {
  unsigned char bytes[2] = {static_cast<unsigned char>(unit >> 8), static_cast<unsigned char>(unit)};
  if (mark == LittleEndian) std::swap(bytes[0], bytes[1]);
  text.Append(bytes, 2);
}

// The buffer is resized before `units` is read, so they must not lie in `text` itself. Two units
// take 6 bytes with the mark.
void SetUtf16(CString& text, const BSE::WChar* units, size_t count) {
  text.SetLength(static_cast<unsigned>(2 * count + 2));
  text[0] = 0xFE;
  text[1] = 0xFF;
  unsigned char* data = text.GetData();
  for (size_t i = 0; i < count; ++i) {
    data[2 * i + 2] = static_cast<unsigned char>(units[i] >> 8);
    data[2 * i + 3] = static_cast<unsigned char>(units[i]);
  }
}

}  // namespace

CTextString::CTextString(const char* utf8) {
  if (!utf8) return;
  if (!std::string_view(utf8).starts_with(Utf8Mark)) {
    Set(BSE::ToWide(utf8));
    return;
  }
  // Text that comes with a mark is stored as UTF-16 even where PDFDocEncoding would do.
  const BSE::CWString text = BSE::Utf8ToWide(utf8 + Utf8Mark.size());
  SetUtf16(*this, text, text.GetLength());
}

void CTextString::DropStaleCaches() const {
  // Methods of the base class change the bytes without notice, so the whole content is compared.
  if (m_cachedBytes.GetView() == GetView()) return;
  m_cachedBytes = *this;
  m_unicode.Empty();
  m_utf8.Empty();
}

bool CTextString::HasByteOrderMark() const { return GetMark(*this) != NoMark; }

void CTextString::Set(const BSE::WChar* text) {
  size_t count = BSE::StrLen(text);
  bool encodes = true;
  SetLength(static_cast<unsigned>(count));
  for (size_t i = 0; encodes && i < count; ++i) {
    uint32_t code = GetPDFDocEncoding().GetCode(text[i]);
    // The loop stops at the first character without a code; the bytes stored so far are then
    // overwritten as UTF-16.
    encodes = code != NoCode;
    GetData()[i] = static_cast<unsigned char>(code);
  }
  // Characters that would be taken for a mark must not be stored as bytes.
  if (!encodes || HasByteOrderMark()) SetUtf16(*this, text, count);
}

void CTextString::Append(const BSE::WChar* text) {
  size_t count = BSE::StrLen(text);
  EMark mark = GetMark(*this);
  if (mark == BigEndian || mark == LittleEndian) {
    for (size_t i = 0; i < count; ++i) AppendUnit(*this, text[i], mark);
  } else if (mark == Utf8) {
    CString::Append(BSE::WideToUtf8({text, count}).GetData());
  } else if (count > 0) {
    // Works on a copy, so the string is still whole for GetUnicode when a character turns out to
    // have no code.
    CString encoded(*this);
    bool encodes = true;
    for (size_t i = 0; encodes && i < count; ++i) {
      uint32_t code = CEncoding::FindCode(GetPDFDocEncoding(), text[i]);
      encodes = code != NoCode;
      encoded.Append(static_cast<unsigned char>(code));
    }
    // Two parts can make a mark together: FE with FF appended would read as the start of UTF-16.
    if (encodes && GetMark(encoded) == NoMark) {
      *this = encoded;
    } else {
      BSE::CWString all(GetUnicode());
      all.Append(text, count);
      SetUtf16(*this, all, all.GetLength());
    }
  }
}

void CTextString::Append(const char* utf8) {
  if (utf8) Append(BSE::ToWide(utf8).GetData());
}

const BSE::WChar* CTextString::GetUnicode() const {
  if (IsEmpty()) return nullptr;
  DropStaleCaches();
  if (!m_unicode.IsEmpty()) return m_unicode;
  EMark mark = GetMark(*this);
  if (mark == Utf8) return m_unicode = BSE::Utf8ToWide(GetView().substr(Utf8Mark.size()));
  const int count = mark == NoMark ? GetLength() : GetUnitCount(*this);
  m_unicode.Reserve(count);
  BSE::WChar* units = m_unicode.GetData();
  for (int i = 0; i < count; ++i) units[i] = mark == NoMark ? FromPdfDocEncoding((*this)[i]) : GetUnit(*this, i, mark);
  units[count] = 0;
  m_unicode.SetLength(count);
  return m_unicode;
}

const char* CTextString::GetUtf8() const {
  const BSE::WChar* text = GetUnicode();
  if (!text) return nullptr;
  // GetUnicode has already dropped stale caches, so a filled m_utf8 belongs to the current bytes.
  if (m_utf8.IsEmpty()) m_utf8 = BSE::ToNarrow(text);
  return m_utf8.IsEmpty() && *text ? nullptr : m_utf8.GetData();
}

CString CTextString::ToPdfDocEncoding() const {
  EMark mark = GetMark(*this);
  if (mark == NoMark) return *this;
  CString result;
  auto append = [&](BSE::WChar unit) {
    uint32_t code = unit < ' ' ? unit : CEncoding::FindCode(GetPDFDocEncoding(), unit);
    result.Append(static_cast<unsigned char>(code == NoCode ? '?' : code));
  };
  if (mark != Utf8) {
    for (int i = 0, count = GetUnitCount(*this); i < count; ++i) append(GetUnit(*this, i, mark));
    return result;
  }
  std::string_view text = GetView().substr(Utf8Mark.size());
  for (const char *p = text.data(), *end = p + text.size(); p < end;) {
    uint32_t codePoint;
    p = BSE::DecodeUtf8Char(codePoint, p, end);
    // Cutting to 16 bits would turn U+10041 into "A", so what lies above FFFE is looked up as
    // FFFF.
    append(codePoint > 0xFFFE ? 0xFFFF : static_cast<BSE::WChar>(codePoint));
  }
  return result;
}

bool CTextString::operator==(const CTextString& other) const {
  if (IsEmpty() || other.IsEmpty()) return IsEmpty() == other.IsEmpty();
  // With the same mark the bytes decide. Otherwise both are decoded: FE FF 00 41 and FF FE 41 00
  // are equal, both being "A".
  if (GetMark(*this) == GetMark(other)) return GetView() == other.GetView();
  return BSE::StrCmp(GetUnicode(), other.GetUnicode()) == 0;
}

bool CTextString::operator==(const CString& other) const { return *this == CTextString(other); }

bool CTextString::operator==(const BSE::WChar* text) const {
  if (IsEmpty() || !text) return IsEmpty() && !text;
  return BSE::StrCmp(GetUnicode(), text) == 0;
}

bool CTextString::operator==(const char* utf8) const {
  if (IsEmpty() || !utf8) return IsEmpty() && !utf8;
  if (!HasByteOrderMark()) return GetUtf8() && strcmp(GetUtf8(), utf8) == 0;
  return *this == CTextString(utf8);
}

int NarrowToUtf16(BSE::WChar* output, size_t capacity, const char* text) {
  if (!output || capacity == 0) return 0;
  *output = 0;
  if (!text) return 0;
  // Without a buffer the call just tests whether the text is valid UTF-8.
  if (BSE::Utf8ToUtf32(text, -1, nullptr, 0)) {
    if (!BSE::Utf8ToUtf16(text, -1, output, capacity)) *output = 0;
    return 0;
  }
  size_t count = 0;
  for (; text[count] && count + 1 < capacity; ++count) {
    BSE::WChar unit = GetWinAnsiEncoding().GetUnicode(static_cast<unsigned char>(text[count]));
    if (unit == 0 || Unicode::IsSurrogate(unit)) break;
    output[count] = unit;
  }
  output[count] = 0;
  // Characters left over mean that the loop met a code without a usable character or ran out of
  // room. The locale's conversion then starts again from the beginning, and if it fails too, the
  // output is empty.
  if (text[count] && !BSE::MultiByteToUtf16(output, capacity, text)) *output = 0;
  return 1;
}

int NarrowToUtf8(char* output, size_t size, const char* text) {
  if (!output || size == 0) return 0;
  if (!text) {
    *output = 0;
    return 0;
  }
  size_t length = strlen(text);
  if (BSE::Utf8ToUtf32(text, -1, nullptr, 0)) {
    if (output != text) {
      length = std::min(length, size - 1);
      memmove(output, text, length);
      output[length] = 0;
    }
    return 0;
  }
  // `output` may be the text itself, so the text is read into separate memory before anything is
  // written.
  std::vector<BSE::WChar> units(length + 1);
  int converted = NarrowToUtf16(units.data(), units.size(), text);
  return BSE::Utf16ToUtf8(units.data(), -1, output, size) ? converted : 0;
}

}  // namespace PDF
