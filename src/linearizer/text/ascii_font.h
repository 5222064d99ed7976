// A font with codes of one byte and widths of its own.
#pragma once

#include "linearizer/text/font_data.h"

class PDAsciiFont : public PDFontData {
public:
  using Widths = std::array<int, 256>;
  using PDFontData::PDFontData;

  bool Load(PDFile* file, const PDObj* font) override;  // all but the widths; always true
  void SetWidths(const Widths& widths) { m_widths = widths; }
  // Makes the record a shared one, with the encoding that goes with the name. A "^" before the name is left out.
  void SetStandardMetrics(std::string_view name, const Widths& widths);
  // The character that each code shows, for a font without an encoding.
  void SetCodeMap(int firstChar, const PDString& map);

  int GetWidth(int code) const override { return code >= 0 && code <= UINT8_MAX ? m_widths[code] : 0; }
  // A code without a known character is left out. The last of several units has the code's width; size 0 counts as 1.
  void Decode(const PDString& codes, PDText& run, const PDTextSpacing* state = nullptr,
              const PDEncoding* encoding = nullptr) const override;
  void EncodeText(PDString& text) const override;

  bool IsTwoByte() const override { return false; }
  int64_t CharCount(const PDString& codes) const override { return codes.GetLength(); }
  int CharAt(const PDString& codes, int64_t i) const override { return static_cast<uint8_t>(codes[i]); }

private:
  int AppendCharacter(int code, const PDEncoding& encoding, PDString& text) const;
  int GetOwnCode(int code, const PDEncoding& encoding) const;

  Widths m_widths = {};
  PDString m_codeMap;
};
