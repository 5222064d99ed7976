/*
 * Loads the widths of a composite font and converts between its two-byte codes and UTF-16 text.
 * Load picks the encoding and fills the width ranges, on which the other methods rely. Decode
 * turns codes into text with advances, and EncodeText turns text into codes in place.
 */
#include "linearizer/text/unicode_font.h"

#include "bse/big_endian.h"
#include "linearizer/annotations/text_strings.h"
#include "linearizer/pages/obj_ref.h"

bool PDUnicodeFont::Load(PDFile* file, const PDObj* font) {
  if (!PDFontData::Load(file, font)) return false;
  // The map moves over if there is no other encoding, so EncodeUnit has to look at both members.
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
  // An entry is either a first code with a list or two codes with one width: "10 [500 600]" covers
  // 10 and 11, "20 30 700" covers 20 to 30. The room is checked before each entry, so the last
  // list may exceed it.
  for (const PDValue* first = widths.FirstElement(); first && first->Next() && room > 0;) {
    const PDObjRef second(file, *first->Next());
    const PDValue* third = first->Next()->Next();
    WidthRange range = {static_cast<int>(first->GetInteger()), second->GetInteger(), {}};
    if (second->IsArray()) {
      // An empty list makes last smaller than first. Such a range matches no code, and GetWidth
      // never indexes its empty widths.
      range.last = range.first + second->GetCount() - 1;
      for (const PDValue& width : *second) range.widths.Append(static_cast<int>(width.GetInteger()));
      first = third;
    } else if (second->IsInteger() && third) {
      range.widths.Append(static_cast<int>(third->GetInteger()));
      first = third->Next();
    } else {
      // A malformed entry ends the reading, since the start of the next one is unknown. Earlier
      // ranges stay.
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
  return BSE::GetUInt16(reinterpret_cast<const unsigned char*>(&codes[2 * i]));
}

void PDUnicodeFont::Decode(const PDString& codes, PDText& run, const PDTextSpacing* state, const PDEncoding*) const {
  run.Reset(true);
  for (int64_t i = 0; i < CharCount(codes); ++i) {
    const int code = CharAt(codes, i);
    // A code may append several units, as for a ligature, but gets one advance.
    if (!m_encoding || !m_encoding->AppendUnicode(code, run)) PDEncoding::AppendUnit(code, run);
    if (state) run.AppendAdvance(state->GetWidth(GetWidth(code)), state->GetSpacing(code == ' '));
  }
}

int PDUnicodeFont::EncodeUnit(int unit) const {
  if (!m_toUnicode && !m_encoding) return unit;
  const PDEncoding& encoding = ChooseEncoding(nullptr);
  if (const int code = encoding.CodeFromUnicode(unit); code != -1) return code;
  // Byte 0x80 widened to a unit is not found as such, so it is tried again as the euro sign,
  // 0x20AC. If that fails too, the character's value serves as the code.
  const int value = WinAnsiToUnicode(static_cast<uint16_t>(unit));  // some callers widen WinAnsi text byte by byte
  const int code = encoding.CodeFromUnicode(value);
  return code != -1 ? code : value;
}

void PDUnicodeFont::EncodeText(PDString& text) const {
  PDString codes;
  for (int64_t i = 0; i < CharCount(text); ++i) {
    // Negative codes carry the SingleByte flag, and the cast keeps their low byte. EncodeUnit does
    // not pass on the -1 of a failed lookup.
    if (const int code = EncodeUnit(CharAt(text, i)); code < 0)
      codes += static_cast<char>(code);
    else
      PDEncoding::AppendUnit(code, codes);
  }
  text = std::move(codes);
}
