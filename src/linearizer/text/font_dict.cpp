/*
 * Makes the font records of a document on request and finds them again by object number or name.
 * GetFont looks among the known records first; otherwise MakeFont picks the class from the base
 * font and encoding, and Load reads the remaining entries. GetGlyphCode works apart from the
 * records.
 */
#include "linearizer/text/font_dict.h"

#include <algorithm>
#include <cstdlib>

#include "linearizer/pages/pdf_input.h"
#include "linearizer/text/ascii_font.h"
#include "linearizer/text/standard_font.h"
#include "linearizer/text/unicode_font.h"

namespace {

// A Type 3 font gives its widths in units of its own.
double GetWidthScale(PDFile* file, const PDValue& font) {
  const PDObjRef matrix(file, font["/FontMatrix"]);
  // The result turns widths into thousandths: a matrix that begins with .5 gives 500, and a width
  // of 12.5 becomes 6250.
  return font["/Subtype"].Is("/Type3") && matrix->FirstElement() ? matrix->FirstElement()->GetReal() * 1000 : 1;
}

PDAsciiFont::Widths ReadSimpleWidths(PDFile* file, const PDValue& font, const PDString& name) {
  constexpr int Unlisted = 250, FixedPitch = 600, Average = 450;
  constexpr double Widest = 500'000;
  const PDObjRef listed(file, font["/Widths"]), lastChar(file, font["/LastChar"]);
  PDAsciiFont::Widths widths;
  widths.fill(!listed->IsNone() ? Unlisted : name.starts_with("Courier") ? FixedPitch : Average);
  // The limit of 255 also keeps the index below within the table when LastChar is larger.
  const int64_t last = std::min<int64_t>(lastChar->IsNone() ? UINT8_MAX : lastChar->GetInteger(), UINT8_MAX);
  const double scale = GetWidthScale(file, font);
  int64_t code = PDObjRef(file, font["/FirstChar"])->GetInteger();
  for (const PDValue* element = listed->FirstElement(); element && code <= last; element = element->Next(), ++code) {
    const double width = PDObjRef(file, *element)->GetReal() * scale;
    // Codes below 0 use up their elements without storing them. Zero and negative widths keep the
    // fallback: with FirstChar 65, [600 0 -5 700000] gives 600, 250, 250 and 500000. The limit
    // comes before the cast to int, which could otherwise overflow.
    if (code >= 0 && width > 0) widths[code] = static_cast<int>(std::min(width, Widest));
  }
  return widths;
}

}  // namespace

PDFontData* PDFontDict::GetFont(PDFInput* input, int64_t number) {
  if (PDFontData* known = FindFont(number)) return known;
  const PDPage* object = input ? input->GetObj(number) : nullptr;
  if (!object) return nullptr;
  std::unique_ptr<PDFontData> font = MakeFont(input, *object);
  font->Load(input, object);
  // The smart pointer lets go only after the dictionary has the record, so a failed Append does
  // not leak it.
  m_fonts.Append(font.get());
  return font.release();
}

std::unique_ptr<PDFontData> PDFontDict::MakeFont(PDFile* file, const PDObj& font) const {
  const PDValue& entries = font.Value();
  const PDObjRef baseFont(file, entries["/BaseFont"]), encoding(file, entries["/Encoding"]);
  // The name goes before the encoding: Helvetica with Identity-H still becomes a standard font.
  if (const PDFontData* standard = GetStandardFont(baseFont->GetText().c_str()))
    return std::make_unique<PDStandardFont>(*standard);
  if (encoding->Is("/Identity-H") || (encoding->Is("/90ms-RKSJ-H") && entries.Lookup("/ToUnicode")))
    return std::make_unique<PDUnicodeFont>();
  auto simple = std::make_unique<PDAsciiFont>(PDValue::DecodeName(baseFont->GetText()), font.GetNumber());
  // The decoded name is needed by now, since it decides the fallback width when no widths are
  // listed.
  simple->SetWidths(ReadSimpleWidths(file, entries, simple->GetName()));
  return simple;
}

PDFontData* PDFontDict::FindFont(int64_t number) const {
  const auto found = std::ranges::find(m_fonts, number, &PDFontData::GetNumber);
  return found != m_fonts.end() ? *found : nullptr;
}

PDFontData* PDFontDict::FindFont(const char* name) const {
  const auto found = std::ranges::find(m_fonts, PDString(PDSkipSlash(name)), &PDFontData::GetName);
  return found != m_fonts.end() ? *found : nullptr;
}

const PDFontData* PDFontDict::GetStandardFont(const char* name) const { return PDStandardFont::Find(name); }

int PDFontDict::GetGlyphCode(const char* name) const {
  if (*name++ != '/' || !name[0]) return 0;
  if (!name[1]) return static_cast<uint8_t>(name[0]);
  if (const int number = PDParseNumberedGlyph(name); number >= 0) return number;
  // Two hexadecimal digits behind the first character, so gAB is 171. Capitals are required, which
  // leaves Aacute to the table. Decimal names such as G65 have been answered above.
  if (PDIsHexLetter(name[1]) && (PDIsHexLetter(name[2]) || name[2] == '0'))
    return static_cast<int>(PDParseHex(name + 1));
  const int code = PDGlyphCodes::GetCode(name);
  // The environment is read once, when a name first gets this far.
  static const bool tracesUnknown = getenv("PD_DEBUG") != nullptr;
  if (!code && tracesUnknown) PDTrace::Printf("Encoding for \"%s\" unknown\n", name);
  return code;
}
