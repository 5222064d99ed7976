// The font records of one document, each made when it is first asked for. They live as long as the dictionary.
#pragma once

#include "linearizer/text/font_data.h"

class PDFInput;

class PDFontDict {
public:
  PDFontDict() = default;
  PDFontDict(const PDFontDict&) = delete;
  PDFontDict& operator=(const PDFontDict&) = delete;
  virtual ~PDFontDict() { PDFontData::ReleaseAll(m_fonts); }

  virtual PDFontData* GetFont(PDFInput* input, int64_t number);  // null when the object cannot be read
  // Among those that have been made; null for none.
  PDFontData* FindFont(int64_t number) const;
  PDFontData* FindFont(const char* name) const;

  virtual const PDFontData* GetStandardFont(const char* name) const;  // a shared record, or null
  virtual int GetGlyphCode(const char* name) const;                   // with its "/"; 0 for none

private:
  std::unique_ptr<PDFontData> MakeFont(PDFile* file, const PDObj& font) const;

  PDArr<PDFontData*> m_fonts;
};
