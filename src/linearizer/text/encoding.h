// What the codes of a font stand for: glyph names and Unicode values, and the way back.
#pragma once

#include <memory>

#include "linearizer/core/arrays.h"
#include "linearizer/core/string.h"
#include "linearizer/text/glyph_list.h"

class PDEncoding {
public:
  struct Releaser {
    void operator()(const PDEncoding* encoding) const { encoding->Release(); }
  };

  virtual ~PDEncoding() = default;
  virtual void Release() const { delete this; }

  // Appends UTF-16 units, high byte first, and answers their number: 0 when the code has no known character.
  virtual int AppendUnicode(int code, PDString& text) const { return 0; }
  virtual int CodeFromWinAnsi(char c) const { return CodeFromUnicode(static_cast<uint8_t>(c)); }  // the low byte counts
  virtual int CodeFromUnicode(int value) const { return value & 0xFFFF; }                         // -1 for none
  virtual const char* GetGlyphName(int code) const { return PDUnicodeGlyphs().GetGlyphName(code); }
  virtual int GetCode(const char* name) const { return -1; }  // below 1 for none

  // Shared by all threads, made on first use.
  static const PDEncoding& WinAnsi();
  static const PDEncoding& MacRoman();
  static const PDEncoding& Symbol();
  static const PDEncoding& ZapfDingbats();

  static int AppendUnit(int unit, PDString& text);  // its low 16 bits; answers 1
};

using PDEncodingPtr = std::unique_ptr<const PDEncoding, PDEncoding::Releaser>;

// An encoding that is a glyph list. These serve many fonts, so Release leaves them alone.
class PDPredefinedEncoding : public PDEncoding {
public:
  explicit PDPredefinedEncoding(std::unique_ptr<PDGlyphList> glyphs) : m_glyphs(std::move(glyphs)) {}

  void Release() const override {}
  int AppendUnicode(int code, PDString& text) const override;
  const char* GetGlyphName(int code) const override { return m_glyphs->GetGlyphName(code); }
  int GetCode(const char* name) const override { return m_glyphs->GetCode(name); }

protected:
  std::unique_ptr<PDGlyphList> m_glyphs;
};

// A Latin character set other than WinAnsi. It knows no codes by name.
class PDStandardEncoding : public PDPredefinedEncoding {
public:
  using PDPredefinedEncoding::PDPredefinedEncoding;

  int AppendUnicode(int code, PDString& text) const override;
  int CodeFromWinAnsi(char c) const override;
  int CodeFromUnicode(int value) const override;
  int GetCode(const char* name) const override { return 0; }
};

struct PDMacRomanEncoding : PDStandardEncoding {
  PDMacRomanEncoding() : PDStandardEncoding(std::make_unique<PDMacRomanGlyphs>()) {}
};

struct PDPDFEncoding : PDStandardEncoding {
  PDPDFEncoding() : PDStandardEncoding(std::make_unique<PDPDFEncodingGlyphs>()) {}
};

// A code without a name stands for itself; a value without a name has code 0.
struct PDWinAnsiEncoding : PDPredefinedEncoding {
  PDWinAnsiEncoding() : PDPredefinedEncoding(std::make_unique<PDWinAnsiGlyphs>()) {}

  int AppendUnicode(int code, PDString& text) const override;
  int CodeFromWinAnsi(char c) const override { return c; }
  int CodeFromUnicode(int value) const override;
};

struct PDSymbolEncoding : PDPredefinedEncoding {
  PDSymbolEncoding() : PDPredefinedEncoding(std::make_unique<PDSymbolGlyphs>()) {}
};

struct PDZapfEncoding : PDPredefinedEncoding {
  PDZapfEncoding() : PDPredefinedEncoding(std::make_unique<PDZapfGlyphs>()) {}
};

// A font's "Differences", kept as Unicode values.
class PDDifferenceEncoding : public PDEncoding {
public:
  explicit PDDifferenceEncoding(const PDEncoding* base) : m_base(base) {}  // borrowed; may be null

  // The name may also spell a number, such as "/G65"; ignores others.
  void SetDifference(int code, const char* name);

  int AppendUnicode(int code, PDString& text) const override;
  int CodeFromWinAnsi(char c) const override;
  int CodeFromUnicode(int value) const override;
  const char* GetGlyphName(int code) const override;  // null behind the last difference
  int GetCode(const char* name) const override;

private:
  int GetDifference(int code) const { return code >= 0 && code < m_differences.GetCount() ? m_differences[code] : 0; }
  int FindDifference(int value) const;  // the lowest code; -1 for none
  bool StandsForItself(int code) const;

  PDArr<uint16_t> m_differences;  // by code; 0 for none
  const PDEncoding* m_base;
};

inline bool PDIsHexLetter(char c) { return c >= 'A' && c <= 'F'; }
// The digits at the beginning, or behind a "<".
uint32_t PDParseHex(std::string_view text);
// The number of a name such as "a12" or "G65", given without "/"; -1 for other names.
int PDParseNumberedGlyph(const char* name);
