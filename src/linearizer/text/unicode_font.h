// A composite font whose codes have two bytes and are its CIDs.
#pragma once

#include "linearizer/text/font_data.h"

class PDUnicodeFont : public PDFontData {
public:
  bool Load(PDFile* file, const PDObj* font) override;  // false without a descendant font

  int GetWidth(int code) const override;
  // A code without a known character stands for itself. There is one width for each code, and none without a state.
  void Decode(const PDString& codes, PDText& run, const PDTextSpacing* state = nullptr,
              const PDEncoding* encoding = nullptr) const override;
  void EncodeText(PDString& text) const override;

  bool IsTwoByte() const override { return true; }
  int64_t CharCount(const PDString& codes) const override { return codes.GetLength() / 2; }
  int CharAt(const PDString& codes, int64_t i) const override;

private:
  struct WidthRange {
    int64_t first, last;
    PDArr<int> widths;  // one for each code, or one for all
  };

  void LoadWidths(PDFile* file, const PDValue& widths);
  int EncodeUnit(int unit) const;

  PDArr<WidthRange> m_widths;
  int m_defaultWidth = 1000;
};
