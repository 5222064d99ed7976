#include "linearizer/text/unicode_font.h"

#include "font/encoding/simple_encoding.h"
#include "linearizer/pages/obj_ref.h"

// For callers who widen WinAnsi text byte by byte. The ellipsis and the circumflex stay as they are.
static int GetValueOfWinAnsiUnit(int unit) {
  constexpr int Ellipsis = 133, Circumflex = 136, PeriodCentered = 183, BulletOperator = 0x2219;
  if (unit == PeriodCentered) return BulletOperator;
  const bool isMoved = unit >= 128 && unit < 160 && unit != Ellipsis && unit != Circumflex;
  return isMoved && PDWinAnsiGlyphs().GetGlyphName(unit) ? PDF::GetWinAnsiEncoding().GetUnicode(unit) : unit;
}

bool PDUnicodeFont::Load(PDFile* file, const PDObj* font) {
  if (!PDFontData::Load(file, font)) return false;
  if (!m_encoding) m_encoding = std::move(m_toUnicode);
  const PDObjRef descendants(file, font->Value()["/DescendantFonts"]);
  const PDObjRef descendant(file, PDValue::OrNone(descendants->FirstElement()));
  if (const PDObjRef width(file, (*descendant)["/DW"]); !width->IsNone())
    m_defaultWidth = static_cast<int>(width->GetInteger());
  LoadWidths(file, *PDObjRef(file, (*descendant)["/W"]));
  return descendant->IsDictionary();
}

void PDUnicodeFont::LoadWidths(PDFile* file, const PDValue& widths) {
  constexpr int64_t CodeCount = 0x10000;
  int64_t room = 16 * CodeCount;  // one list can be referred to again and again
  for (const PDValue* first = widths.FirstElement(); first && first->Next() && room > 0;) {
    const PDObjRef second(file, *first->Next());
    const PDValue* third = first->Next()->Next();
    WidthRange range = {static_cast<int>(first->GetInteger()), second->GetInteger(), {}};
    if (second->IsArray()) {
      range.last = range.first + second->GetCount() - 1;
      for (const PDValue& width : *second) range.widths.Append(static_cast<int>(width.GetInteger()));
      first = third;
    } else if (second->IsInteger() && third) {
      range.widths.Append(static_cast<int>(third->GetInteger()));
      first = third->Next();
    } else {
      break;
    }
    room -= range.widths.GetCount();
    m_widths.Append(std::move(range));
  }
}

int PDUnicodeFont::GetWidth(int code) const {
  for (const auto& [first, last, widths] : m_widths)
    if (code >= first && code <= last) return widths[widths.size() == 1 ? 0 : code - first];
  return m_defaultWidth;
}

int PDUnicodeFont::CharAt(const PDString& codes, int64_t i) const {
  return static_cast<uint8_t>(codes[2 * i]) << 8 | static_cast<uint8_t>(codes[2 * i + 1]);
}

void PDUnicodeFont::Decode(const PDString& codes, PDText& run, const PDTextSpacing* state, const PDEncoding*) const {
  run.Reset(true);
  for (int64_t i = 0; i < CharCount(codes); ++i) {
    const int code = CharAt(codes, i);
    if (!m_encoding || !m_encoding->AppendUnicode(code, run)) PDEncoding::AppendUnit(code, run);
    if (state) run.AppendAdvance(state->GetWidth(GetWidth(code)), state->GetSpacing(code == ' '));
  }
}

int PDUnicodeFont::EncodeUnit(int unit) const {
  if (!m_toUnicode && !m_encoding) return unit;
  const PDEncoding& encoding = ChooseEncoding(nullptr);
  if (const int code = encoding.CodeFromUnicode(unit); code != -1) return code;
  const int value = GetValueOfWinAnsiUnit(unit), code = encoding.CodeFromUnicode(value);
  return code != -1 ? code : value;
}

void PDUnicodeFont::EncodeText(PDString& text) const {
  PDString codes;
  for (int64_t i = 0; i < CharCount(text); ++i) {
    if (const int code = EncodeUnit(CharAt(text, i)); code < 0)
      codes += static_cast<char>(code);
    else
      PDEncoding::AppendUnit(code, codes);
  }
  text = std::move(codes);
}
