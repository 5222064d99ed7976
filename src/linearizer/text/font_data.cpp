/*
 * Fills a font record from a font's dictionary and chooses the encoding for its text. Load reads
 * the name, geometry and flags, then the encoding, then the ToUnicode map, and derives the style
 * from name and flags at the end. Absent matrix and box elements leave the defaults in place.
 */
#include "linearizer/text/font_data.h"

#include <algorithm>
#include <ranges>

#include "font/base/font_flags.h"
#include "linearizer/core/stream.h"
#include "linearizer/pages/obj_ref.h"
#include "linearizer/text/unicode_encoding.h"

void PDFontData::Release(const PDFontData* font) {
  if (font && !font->m_isShared) delete font;
}

void PDFontData::ReleaseAll(PDArr<PDFontData*>& fonts) {
  for (const PDFontData* font : std::views::reverse(fonts)) Release(font);
  fonts.clear();
}

bool PDFontData::Load(PDFile* file, const PDObj* font) {
  if (!file || !font) return false;
  const PDValue& entries = font->Value();
  // Release passes over a shared record, so one still marked as shared would never be deleted.
  m_isShared = false;
  m_number = font->GetNumber();
  if (m_name.empty()) m_name = PDValue::DecodeName(PDObjRef(file, entries["/BaseFont"])->GetText());
  LoadGeometry(file, entries);
  const PDObjRef descriptor(file, entries["/FontDescriptor"]);
  m_flags = static_cast<int32_t>(PDObjRef(file, (*descriptor)["/Flags"])->GetInteger());
  LoadEncoding(file, *PDObjRef(file, entries["/Encoding"]));
  LoadToUnicode(file, entries);
  m_isBold = m_name.Find("Bold") >= 0;
  m_isItalic = m_flags & PDF::FontFlag::Italic || m_name.Find("Italic") >= 0 || m_name.Find("Oblique") >= 0;
  return true;
}

void PDFontData::LoadGeometry(PDFile* file, const PDValue& font) {
  const PDObjRef matrix(file, font["/FontMatrix"]), box(file, font["/FontBBox"]);
  for (size_t i = 0; i < m_matrix.size(); ++i)
    if (const PDValue* number = matrix->GetElement(i)) m_matrix[i] = number->GetReal();
  // A short array replaces just the beginning of the default box. Clamping comes before the cast,
  // which is undefined for numbers out of range: 40000 becomes 32767.
  for (size_t i = 0; i < m_box.size(); ++i)
    if (const PDValue* number = box->GetElement(i))
      m_box[i] = static_cast<int16_t>(std::clamp<float>(number->GetReal(), INT16_MIN, INT16_MAX));
}

void PDFontData::LoadEncoding(PDFile* file, const PDValue& encoding) {
  const PDValue& base = encoding.IsDictionary() ? encoding["/BaseEncoding"] : encoding;
  const PDObjRef differences(file, encoding["/Differences"]);
  // This has to come before the differences, which take the encoding in force as their base.
  if (base.Is("/MacRomanEncoding")) SetEncoding(&PDEncoding::MacRoman());
  if (!differences->IsNone())
    LoadDifferences(*differences);
  else if (base.Is("/WinAnsiEncoding"))
    SetEncoding(&PDEncoding::WinAnsi());
}

void PDFontData::LoadDifferences(const PDValue& differences) {
  // The base is only borrowed, and SetEncoding releases it below. It must therefore be one whose
  // Release does nothing, such as a predefined encoding.
  auto encoding = std::make_unique<PDDifferenceEncoding>(GetEncoding());
  int64_t code = 0;
  for (const PDValue& element : differences) {
    if (element.IsInteger()) {
      // A number restarts the count and names take consecutive codes: [1/A/B 65/C] sets 1, 2 and
      // 65.
      code = element.GetInteger();
    } else if (code > UINT8_MAX) {
      PDTrace::Printf("Font Encoding retrieval error\n");
      break;
    } else {
      encoding->SetDifference(static_cast<int>(code++), element.GetText().c_str());
    }
  }
  SetEncoding(encoding.release());
}

void PDFontData::LoadToUnicode(PDFile* file, const PDValue& font) {
  const PDObjRef object(file, font["/ToUnicode"]);
  if (!object.GetObject()) return;
  auto map = std::make_unique<PDUnicodeEncoding>();
  // When the stream cannot be decoded, the map is kept without entries but still gets the
  // encoding's name.
  if (PDStream program; program.Decode(*object.GetObject())) map->ReadCMap(program.GetText());
  map->SetEncodingName(PDObjRef(file, font["/Encoding"])->GetText());
  m_toUnicode.reset(map.release());
}

const PDEncoding& PDFontData::ChooseEncoding(const PDEncoding* given) const {
  return given ? *given : m_toUnicode ? *m_toUnicode : *GetEncoding();
}

bool PDFontData::EncodeWinAnsi(PDString& text) const {
  // This asks m_encoding and not GetEncoding, so that without one the text stays WinAnsi and the
  // caller learns of it.
  if (!m_encoding) return false;
  for (char& c : text) c = static_cast<char>(m_encoding->CodeFromWinAnsi(c));
  return true;
}
