// Fonts whose texts are decoded into CIDs: the Type 0 font with the encoding, and its descendant with glyphs and
// widths.
#pragma once

#include <memory>
#include <vector>

#include "font/font.h"

namespace PDF {

// The descendant font, which holds metrics by CID. The getters are const, so what is read on their
// behalf lives in mutable members. The three classes below add nothing but their type number.
class CCIDFont : public CFont {
public:
  bool IsComposite() const override { return true; }
  bool IsCIDFont() const override { return true; }

  double GetWidth(uint32_t cid) const override;
  double GetSpaceWidth() const override;
  double GetAverageWidth() const override;
  const double* GetWidths() const override;
  // Taken from the full vertical metrics, so both questions get the same advance.
  double GetVerticalAdvance(uint32_t cid) const override { return GetVerticalMetrics(cid).w1y; }
  CVerticalMetrics GetVerticalMetrics(uint32_t cid) const override;
  CFontDescriptor* GetFontDescriptor() const override;
  const uint16_t* GetGlyphIndexTable() const override;
  uint32_t GetCodeCount() const override;
  void SetCodeCount(uint32_t oldCount, uint32_t newCount) override;

protected:
  using CFont::CFont;

private:
  // A value for a range of CIDs. Ranges never overlap; they are sorted once all are read.
  template <class T>
  struct CRange {
    uint32_t first, last;
    T value;
  };
  template <class T>
  using CRanges = std::vector<CRange<T>>;
  // The bounds are signed and 64 bits wide while the fields have 32, so a negative or too large
  // number can still be told from a valid CID here.
  template <class T>
  static void AddRange(CRanges<T>& ranges, int64_t first, int64_t last, const T& value);
  template <class T>
  static const T* Find(const CRanges<T>& ranges, uint32_t cid);
  void ReadWidths() const;
  void ReadVerticalMetrics() const;
  void ReadGlyphTable() const;
  bool ReadCIDToGIDMap(const PDF::CObjectPtr& stream) const;

  mutable CRanges<double> m_WidthRanges;
  mutable CRanges<CVerticalMetrics> m_VerticalRanges;
  // The width PDF prescribes for CIDs without one of their own when the font has no /DW.
  mutable double m_DefaultWidth = 1000;
  // The same for /DW2: the vertical origin lies 880 above the baseline, and the advance is
  // negative because writing goes down.
  mutable double m_DefaultVy = 880, m_DefaultW1y = -1000;
  // Flags of their own, because empty ranges can also mean that the font was read and lists no
  // metrics.
  mutable bool m_bWidthsRead = false, m_bVerticalRead = false;
  mutable std::vector<double> m_Widths;
};

class CCIDType0Font : public CCIDFont {
public:
  using CCIDFont::CCIDFont;
  int GetFontType() const override { return 0; }
};

class CCIDType0CFont : public CCIDFont {
public:
  using CCIDFont::CCIDFont;
  int GetFontType() const override { return 3; }
};

class CCIDType2Font : public CCIDFont {
public:
  using CCIDFont::CCIDFont;
  int GetFontType() const override { return 2; }
};

// The font that texts refer to. It has its own encoding and Unicode map, and a descendant for the
// glyphs. IsCIDFont is not overridden, so that question gets the answer of CFont.
class CType0Font : public CFont {
public:
  using CFont::CFont;
  // Must be defined where CEncoding and CToUnicode are complete types, as the unique_ptr members
  // delete them.
  ~CType0Font() override;

  // Null when the font has none; most questions then have neutral answers.
  CCIDFont* GetDescendant() const;

  bool IsComposite() const override { return true; }
  int GetFontType() const override;
  const char* GetName() const override;
  const CEncoding* GetEncoding() const override;
  const IToUnicode* GetToUnicode() const override;
  CToUnicode* CreateToUnicode() override;
  double GetWidth(uint32_t cid) const override;
  // No code is looked up for the space, so its width is the average whatever the encoding holds.
  double GetSpaceWidth() const override { return GetAverageWidth(); }
  double GetAverageWidth() const override;
  const double* GetWidths() const override;
  double GetVerticalAdvance(uint32_t cid) const override;
  CVerticalMetrics GetVerticalMetrics(uint32_t cid) const override;
  CFontDescriptor* GetFontDescriptor() const override;
  const uint16_t* GetGlyphIndexTable() const override;
  uint32_t GetCodeCount() const override;
  void SetCodeCount(uint32_t oldCount, uint32_t newCount) override;

protected:
  BSE::CWString ReadUnicodeName() const override;

private:
  mutable BSE::CObjectPtr<CCIDFont> m_Descendant;
  // Null is a valid result for a font without a descendant, so the pointer alone could not tell
  // whether it has been looked for. The flag for the Unicode map serves the same end.
  mutable bool m_bDescendantRead = false;
  // Owned by this font alone, as is the Unicode map; pointers to either end with the font.
  mutable std::unique_ptr<CEncoding> m_Encoding;
  mutable std::unique_ptr<CToUnicode> m_ToUnicode;
  mutable bool m_bToUnicodeRead = false;
};

}  // namespace PDF
