/*
 * Builds encodings from 256 positions in the glyph list, which the constructor turns into names
 * and values, so that a lookup by code only indexes an array. MacRomanEncoding and WinAnsiEncoding
 * then change single codes and mark them as second choices. Lookups by name or character scan the
 * codes and heed those marks.
 */
#include "font/encoding/simple_encoding.h"

#include <algorithm>
#include <string_view>

#include "font/encoding/glyph_list.h"
#include "font/encoding/unicode.h"

namespace PDF {

namespace {

#include "font/encoding/encodings_table.inc"

}  // namespace

const uint16_t* GetEncodingTable(EEncodingTable table) {
  switch (table) {
    case EEncodingTable::Standard:
      return StandardCodes;
    case EEncodingTable::MacRoman:
      return MacRomanCodes;
    case EEncodingTable::WinAnsi:
      return WinAnsiCodes;
    case EEncodingTable::MacExpert:
      return MacExpertCodes;
    case EEncodingTable::PDFDoc:
      return PDFDocCodes;
    case EEncodingTable::Symbol:
      return SymbolCodes;
    case EEncodingTable::ZapfDingbats:
      return ZapfDingbatsCodes;
  }
  return StandardCodes;
}

std::unique_ptr<CSimpleEncoding> CSimpleEncoding::Create(const char* name) {
  const std::string_view text = name ? name : "";
  if (text == "WinAnsiEncoding") return std::make_unique<CWinAnsiEncoding>();
  if (text == "MacRomanEncoding") return std::make_unique<CMacRomanEncoding>();
  if (text == "MacExpertEncoding") return std::make_unique<CMacExpertEncoding>();
  if (text == "SymbolEncoding") return std::make_unique<CSymbolEncoding>();
  if (text == "ZapfDingbatsEncoding") return std::make_unique<CZapfDingbatsEncoding>();
  if (text == "PDFDocEncoding") return std::make_unique<CPDFDocEncoding>();
  return std::make_unique<CStandardEncoding>();
}

// The values start as zeros by their initialiser; the names don't, and strcmp on them needs valid
// pointers.
CSimpleEncoding::CSimpleEncoding() { std::ranges::fill(m_names, ""); }

CSimpleEncoding::CSimpleEncoding(const uint16_t* glyphs) {
  for (int code = 0; code < CodeCount; ++code) {
    m_names[code] = GetGlyphListName(glyphs[code]);
    m_unicodes[code] = GetGlyphListUnicode(glyphs[code]);
  }
}

// Keeps the pointer, not a copy, so the name must outlive the encoding; the constructors here pass
// literals.
void CSimpleEncoding::SetAlternative(unsigned char code, const char* name, BSE::WChar unicode) {
  m_names[code] = name;
  m_unicodes[code] = unicode;
  m_secondChoice[code] = true;
}

int CSimpleEncoding::GetUnicode(uint32_t code, BSE::WChar* units, int capacity) const {
  const BSE::WChar unicode = m_unicodes[code & 0xFF];
  if (unicode && capacity > 0) *units = unicode;
  return unicode ? 1 : 0;
}

bool CSimpleEncoding::GetUnicodeTable(uint32_t* values, int count) const {
  // A negative count stands for all 256 codes.
  std::copy_n(m_unicodes, count < 0 ? CodeCount : std::min(count, CodeCount), values);
  return true;
}

void CSimpleEncoding::GetUnicodeRanges(CUnicodeRangeBits& bits) const {
  // The helper only adds bits, so old ones must go first.
  std::ranges::fill(bits, 0);
  for (BSE::WChar unicode : m_unicodes) SetUnicodeRangeBits(unicode, unicode, bits);
}

// Showing text never goes this way, so no encoding pays for an index that only the writing of text would use.
template <class Matches>
uint32_t CSimpleEncoding::FindPreferredCode(Matches matches) const {
  uint32_t second = NoCode;
  for (uint32_t code = 0; code < CodeCount; ++code) {
    if (!matches(code)) continue;
    if (!m_secondChoice[code]) return code;
    // NoCode is the largest value, so the first match replaces it and later, higher ones don't. In
    // WinAnsiEncoding the bullet at 0x81 is passed over this way until 0x95, a first choice, ends
    // the search.
    second = std::min(second, code);
  }
  return second;
}

uint32_t CSimpleEncoding::GetCode(BSE::WChar unicode) const {
  return FindPreferredCode([&](uint32_t code) { return m_unicodes[code] == unicode; });
}

uint32_t CSimpleEncoding::GetCodeByGlyphName(const char* name) const {
  if (!name) return 0;
  // Codes without a glyph have the empty name, and the search would find one of them.
  if (!*name) return NoCode;
  const uint32_t found = FindPreferredCode([&](uint32_t code) { return strcmp(m_names[code], name) == 0; });
  // Whatever code has this name, the answer is 0.
  return found != NoCode && strcmp(name, ".notdef") == 0 ? 0 : found;
}

int CSimpleEncoding::GetCodeBytes(uint32_t cid, unsigned char (&bytes)[2]) const {
  bytes[0] = static_cast<unsigned char>(cid);
  return 1;
}

CStandardEncoding::CStandardEncoding() : CSimpleEncoding(StandardCodes) {}
CMacExpertEncoding::CMacExpertEncoding() : CSimpleEncoding(MacExpertCodes) {}
CPDFDocEncoding::CPDFDocEncoding() : CSimpleEncoding(PDFDocCodes) {}
CSymbolEncoding::CSymbolEncoding() : CSimpleEncoding(SymbolCodes) {}
CZapfDingbatsEncoding::CZapfDingbatsEncoding() : CSimpleEncoding(ZapfDingbatsCodes) {}

CMacRomanEncoding::CMacRomanEncoding() : CSimpleEncoding(MacRomanCodes) {
  // Searching for "space" still gives 0x20, while the no-break space, which has no other code,
  // gives 0xCA.
  SetAlternative(0xCA, "space", Unicode::NoBreakSpace);
}

CWinAnsiEncoding::CWinAnsiEncoding() : CSimpleEncoding(WinAnsiCodes) {
  constexpr int BulletCode = 0x95;
  for (int code = ' '; code < CodeCount; ++code) {
    // 0x95 stays the one first choice for the bullet, also against codes to which the table itself
    // gives one. Codes below 0x20 are left as the table has them.
    if (code != BulletCode && (m_unicodes[code] == Unicode::Bullet || m_unicodes[code] == 0))
      SetAlternative(code, "bullet", Unicode::Bullet);
  }
  SetAlternative(0xA0, "space", Unicode::NoBreakSpace);
  SetAlternative(0xAD, "hyphen", Unicode::SoftHyphen);
}

const CWinAnsiEncoding& GetWinAnsiEncoding() {
  // The language lets one thread initialise the static while others wait; being const, it needs no
  // lock afterwards.
  static const CWinAnsiEncoding encoding;
  return encoding;
}

const CMacRomanEncoding& GetMacRomanEncoding() {
  static const CMacRomanEncoding encoding;
  return encoding;
}

const CPDFDocEncoding& GetPDFDocEncoding() {
  static const CPDFDocEncoding encoding;
  return encoding;
}

}  // namespace PDF
