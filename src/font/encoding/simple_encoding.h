// Encodings of one-byte codes, and the seven that PDF files know by name.
#pragma once

#include <bitset>

#include "font/encoding/encoding.h"

namespace PDF {

class CSimpleEncoding : public CEncoding {
public:
  static constexpr int CodeCount = 256;

  // One of the seven encodings by its name; StandardEncoding for any other name and for null.
  static std::unique_ptr<CSimpleEncoding> Create(const char* name);

  bool HasUnicode() const override { return true; }
  int GetUnicode(uint32_t code, BSE::WChar* units, int capacity) const override;
  bool GetUnicodeTable(uint32_t* values, int count) const override;
  void GetUnicodeRanges(CUnicodeRangeBits& bits) const override;
  uint32_t GetCode(BSE::WChar unicode) const override;

  bool IsIdentity() const override { return true; }
  uint32_t GetCID1(uint32_t code) const override { return code & 0xFF; }
  uint32_t GetCID2(uint32_t code) const override { return code & 0xFF; }
  int GetCodeBytes(uint32_t cid, unsigned char (&bytes)[2]) const override;
  int GetCodeLength() const override { return 1; }
  uint32_t GetCodeByGlyphName(const char* name) const override;
  const char* GetGlyphName(uint32_t code) const override { return m_names[code & 0xFF]; }
  const char* const* GetGlyphNames() const override { return m_names; }
  int GetCodeCount() const override { return CodeCount; }

  // The value of a byte, 0 for none.
  BSE::WChar GetUnicode(unsigned char code) const { return m_unicodes[code]; }

protected:
  CSimpleEncoding();  // without any glyph
  // Names and values from 256 positions in the glyph list.
  explicit CSimpleEncoding(const uint16_t* glyphs);

  // Lets a code show a character that another code stands for in the first place.
  void SetAlternative(unsigned char code, const char* name, BSE::WChar unicode);

  const char* m_names[CodeCount];  // never null
  BSE::WChar m_unicodes[CodeCount] = {};
  // Where several codes share a name or a value, these are taken only when there is no other; then the lowest is.
  std::bitset<CodeCount> m_secondChoice;

private:
  template <class Matches>
  uint32_t FindPreferredCode(Matches matches) const;
};

class CStandardEncoding : public CSimpleEncoding {
public:
  CStandardEncoding();
  const char* GetName() const override { return "StandardEncoding"; }
};

// MacRomanEncoding, with the no-break space as 0xCA.
class CMacRomanEncoding : public CSimpleEncoding {
public:
  CMacRomanEncoding();
  const char* GetName() const override { return "MacRomanEncoding"; }
};

// Every code without a character of its own from 0x20 up shows a bullet.
class CWinAnsiEncoding : public CSimpleEncoding {
public:
  CWinAnsiEncoding();
  const char* GetName() const override { return "WinAnsiEncoding"; }
};

class CMacExpertEncoding : public CSimpleEncoding {
public:
  CMacExpertEncoding();
  const char* GetName() const override { return "MacExpertEncoding"; }
};

class CPDFDocEncoding : public CSimpleEncoding {
public:
  CPDFDocEncoding();
  const char* GetName() const override { return "PDFDocEncoding"; }
};

class CSymbolEncoding : public CSimpleEncoding {
public:
  CSymbolEncoding();
  const char* GetName() const override { return "SymbolEncoding"; }
};

class CZapfDingbatsEncoding : public CSimpleEncoding {
public:
  CZapfDingbatsEncoding();
  const char* GetName() const override { return "ZapfDingbatsEncoding"; }
};

// Shared by all threads, made on first use.
const CWinAnsiEncoding& GetWinAnsiEncoding();
const CMacRomanEncoding& GetMacRomanEncoding();
const CPDFDocEncoding& GetPDFDocEncoding();

// The encodings' tables as published, before the classes mend them: 256 positions in the glyph list.
enum class EEncodingTable { Standard, MacRoman, WinAnsi, MacExpert, PDFDoc, Symbol, ZapfDingbats };
const uint16_t* GetEncodingTable(EEncodingTable table);

}  // namespace PDF
