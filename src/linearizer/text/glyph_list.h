// Glyph names and their codes in the character sets of PDF, and in Unicode. Lists are small values over constant
// tables; the names live as long as the process.
#pragma once

#include <cstdint>
#include <span>

class PDEncoding;

class PDGlyphList {
public:
  virtual ~PDGlyphList() = default;

  virtual const char* GetGlyphName(int code) const;  // null for none
  virtual int GetCode(const char* name) const;       // with or without "/"; -1 for none, and for null
  int GetCount() const { return static_cast<int>(m_sortedCodes.size()); }

protected:
  PDGlyphList() = default;
  PDGlyphList(int firstCode, const uint16_t* glyphs, std::span<const uint8_t> sortedCodes)
      : m_firstCode(firstCode), m_glyphs(glyphs), m_sortedCodes(sortedCodes) {}

private:
  int m_firstCode = ' ';
  const uint16_t* m_glyphs = nullptr;      // for all 256 codes, the position in the fonts' glyph list
  std::span<const uint8_t> m_sortedCodes;  // by name
};

struct PDStandardGlyphs : PDGlyphList {
  PDStandardGlyphs();
};

struct PDMacRomanGlyphs : PDGlyphList {
  PDMacRomanGlyphs();
};

// WinAnsiEncoding; it also has five ligatures, at the codes 20 to 24, and takes "minus" for the hyphen.
struct PDWinAnsiGlyphs : PDGlyphList {
  PDWinAnsiGlyphs();
  int GetCode(const char* name) const override;
};

struct PDSymbolGlyphs : PDGlyphList {
  PDSymbolGlyphs();
};

struct PDZapfGlyphs : PDGlyphList {
  PDZapfGlyphs();
};

struct PDPDFEncodingGlyphs : PDGlyphList {
  PDPDFEncodingGlyphs();
};

// The codes are Unicode values, except that "minus" gives the hyphen and "emdash" its WinAnsi code.
struct PDUnicodeGlyphs : PDGlyphList {
  const char* GetGlyphName(int value) const override;
  int GetCode(const char* name) const override;

  // The code of any name that the value has; -1 for none.
  static int CodeInGlyphList(int value, const PDGlyphList& list);
  static int CodeInEncoding(int value, const PDEncoding& encoding);
};

// One byte for each of the common names of WinAnsi and Symbol that are longer than a letter. Several may share one.
struct PDGlyphCodes {
  static int GetCode(const char* name);       // without "/"; 0 for none
  static const char* GetGlyphName(int code);  // the first in byte order; null for none
};

inline const char* PDSkipSlash(const char* name) { return name + (*name == '/'); }
