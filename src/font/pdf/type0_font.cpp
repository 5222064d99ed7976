/*
 * Lets a composite font answer through its descendant, which supplies the type, widths, vertical
 * metrics and glyph table. GetDescendant finds that font once and keeps the result, which may be
 * null, so each method that forwards has an answer for this case. The encoding is read here, but
 * its ordering may come from the descendant. Changes to the code count and the glyph table go to
 * both fonts to keep them in step.
 */
#include "font/cmap/cmap_encoding.h"
#include "font/pdf/composite_font.h"
#include "pdf/object/string.h"

namespace PDF {

namespace {

// Empty when the bytes are no text in that encoding.
BSE::CWString Decode(std::string_view bytes, const CEncoding& encoding) {
  BSE::CWString text;
  for (size_t i = 0; i < bytes.size();) {
    const unsigned char first = bytes[i++];
    uint32_t cid = encoding.GetCID1(first);
    // Only a byte that is no code by itself is joined with the next: 0x82 and 0xA0 become 0x82A0.
    // The cast keeps the sign of a char out of the upper byte.
    if (cid == NoCode && i < bytes.size()) cid = encoding.GetCID2(first << 8 | uint8_t(bytes[i++]));
    if (cid == NoCode || !HasMeaningfulUnicode(&encoding, cid)) return {};
    const uint32_t character = GetUnicodeCodePoint(encoding, cid);
    // Such a character does not fit into one unit, so the whole text is given up.
    if (character > 0xFFFF) return {};
    text += static_cast<BSE::WChar>(character);
  }
  return text;
}

}  // namespace

CCIDFont* CType0Font::GetDescendant() const {
  if (!m_descendant) {
    const PDF::CObjectPtr fonts = Get("DescendantFonts");
    // A null is stored as well, so a missing or unsuitable descendant is not looked for again.
    m_descendant.emplace(dynamic_cast<CCIDFont*>(Create(m_document, fonts->IsArray() ? fonts[0] : fonts)));
  }
  return *m_descendant;
}

CFont::EType CType0Font::GetFontType() const { return GetDescendant() ? GetDescendant()->GetFontType() : CIDType0; }

const char* CType0Font::GetName() const { return GetDescendant() ? GetDescendant()->GetName() : CFont::GetName(); }

BSE::CWString CType0Font::ReadUnicodeName() const {
  BSE::CWString name = BSE::Utf8ToWide(GetName());
  // Bytes that give no text as UTF-8 may be written in the font's own encoding.
  if (name.IsEmpty()) name = Decode(GetName(), *GetEncoding());
  return name.IsEmpty() ? CFont::ReadUnicodeName() : name;
}

std::unique_ptr<CEncoding> CType0Font::ReadEncoding() const {
  std::unique_ptr<CEncoding> encoding = CEncoding::CreateFromObject(Get("Encoding"), this, true);
  if (!encoding) encoding = std::make_unique<CStandardCMapEncoding>("Identity-H");
  // A CMap that belongs to a collection makes CIDs of that one, whatever the font claims.
  if (!GetDescendant() || encoding->HasUnicode()) return encoding;
  // The descendant's entry goes before the one in this dictionary.
  PDF::CObjectPtr system = GetDescendant()->Get("CIDSystemInfo");
  if (!system) system = Get("CIDSystemInfo");
  if (const PDF::CObjectPtr ordering = system["Ordering"]; ordering->IsString())
    encoding->SetOrdering(CTextString(ordering->GetStringValue()).GetUtf8());
  return encoding;
}

CFontDescriptor* CType0Font::ReadFontDescriptor() const {
  return GetDescendant() ? GetDescendant()->GetFontDescriptor() : nullptr;
}

double CType0Font::GetWidth(uint32_t cid) const { return GetDescendant() ? GetDescendant()->GetWidth(cid) : 0; }

// Tries the width of the space, then the average of the descendant, then a fixed value. A width of
// 0 counts as unknown at each step, and so does code 0 for the space.
double CType0Font::GetAverageWidth() const {
  const uint32_t space = GetToUnicode()->GetCode(' ');
  if (const double width = space != 0 && space != NoCode ? GetWidth(space) : 0) return width;
  if (const double width = GetDescendant() ? GetDescendant()->GetAverageWidth() : 0) return width;
  return GetEncoding()->GetWMode() ? 1000 : GetUsualWidth();
}

const double* CType0Font::GetWidths() const {
  return GetDescendant() ? GetDescendant()->GetWidths(GetCodeCount()) : nullptr;
}

CVerticalMetrics CType0Font::GetVerticalMetrics(uint32_t cid) const {
  return GetDescendant() ? GetDescendant()->GetVerticalMetrics(cid) : CVerticalMetrics{};
}

const uint16_t* CType0Font::GetGlyphIndexTable() const {
  return GetDescendant() ? GetDescendant()->GetGlyphIndexTable() : nullptr;
}

// A count of 0 from the descendant means unknown, and the encoding decides instead.
uint32_t CType0Font::CountCodes() const {
  const uint32_t count = GetDescendant() ? GetDescendant()->GetCodeCount() : 0;
  return count ? count : GetEncoding()->GetCodeCount();
}

void CType0Font::SetCodeCount(uint32_t oldCount, uint32_t newCount) {
  if (GetDescendant()) GetDescendant()->SetCodeCount(oldCount, newCount);
  CFont::SetCodeCount(oldCount, newCount);
}

// GetGlyphIndexTable reads the descendant's table, so clearing this font alone would leave the old
// one in use.
void CType0Font::ForgetGlyphTable() {
  if (GetDescendant()) GetDescendant()->ForgetGlyphTable();
  CFont::ForgetGlyphTable();
}

}  // namespace PDF
