// What it takes to read, measure and encode the text of a font: its name, encodings, widths and style. Widths are
// thousandths of the font size.
#pragma once

#include <array>

#include "linearizer/text/encoding.h"
#include "linearizer/text/text.h"

class PDFile;
class PDObj;
class PDValue;

// The part of the text state that decides how far a glyph advances.
struct PDTextSpacing {
  double fontSize = 1, charSpacing = 0, wordSpacing = 0;
  double horizontalScaling = 100;  // per cent

  double GetScale() const { return horizontalScaling / 100; }
  double GetWidth(int fontWidth) const { return fontWidth / 1000. * fontSize * GetScale(); }
  double GetSpacing(bool isSpace) const { return (charSpacing + (isSpace ? wordSpacing : 0)) * GetScale(); }
};

class PDFontData {
public:
  explicit PDFontData(PDString name = {}, int64_t number = 0) : m_name(std::move(name)), m_number(number) {}
  virtual ~PDFontData() = default;

  static void Release(const PDFontData* font);  // deletes it, unless it is shared
  static void ReleaseAll(PDArr<PDFontData*>& fonts);

  // Once for each record. False when there is nothing to read; the record can be used all the same.
  virtual bool Load(PDFile* file, const PDObj* font);

  const PDString& GetName() const { return m_name; }
  int64_t GetNumber() const { return m_number; }
  int32_t GetFlags() const { return m_flags; }
  const std::array<float, 6>& GetMatrix() const { return m_matrix; }
  const std::array<int16_t, 4>& GetBox() const { return m_box; }
  bool IsBold() const { return m_isBold; }
  bool IsItalic() const { return m_isItalic; }
  virtual void SetFirstChar(int code) { m_firstChar = static_cast<int16_t>(code); }
  int GetFirstChar() const { return m_firstChar; }

  virtual void SetEncoding(const PDEncoding* encoding) { m_encoding.reset(encoding); }  // the record releases it
  virtual const PDEncoding* GetEncoding() const { return m_encoding ? m_encoding.get() : &PDEncoding::WinAnsi(); }
  virtual const PDEncoding* GetToUnicode() const { return m_toUnicode.get(); }  // may be null

  virtual int GetWidth(int code) const { return 0; }
  // Replaces the run by the two-byte text of the codes. An encoding that is given goes before those of a simple font.
  virtual void Decode(const PDString& codes, PDText& run, const PDTextSpacing* state = nullptr,
                      const PDEncoding* encoding = nullptr) const = 0;
  virtual void EncodeText(PDString& text) const = 0;  // of WinAnsi, or of UTF-16 units for a two-byte font

  virtual bool IsTwoByte() const = 0;
  virtual int64_t CharCount(const PDString& codes) const = 0;
  virtual int CharAt(const PDString& codes, int64_t i) const = 0;

protected:
  const PDEncoding& ChooseEncoding(const PDEncoding* given) const;
  bool EncodeWinAnsi(PDString& text) const;  // false without an encoding

  PDString m_name;
  PDEncodingPtr m_encoding, m_toUnicode;
  bool m_isShared = false;

private:
  void LoadGeometry(PDFile* file, const PDValue& font);
  void LoadEncoding(PDFile* file, const PDValue& encoding);
  void LoadDifferences(const PDValue& differences);
  void LoadToUnicode(PDFile* file, const PDValue& font);

  int64_t m_number;
  int32_t m_flags = 0;
  int16_t m_firstChar = 0;
  std::array<float, 6> m_matrix = {0.001f, 0, 0, 0.001f, 0, 0};
  std::array<int16_t, 4> m_box = {0, -220, 600, 1000};
  bool m_isItalic = false, m_isBold = false;
};
