// Fonts whose texts are decoded into CIDs: the Type 0 font with the encoding, and its descendant with glyphs and
// widths.
#pragma once

#include <optional>
#include <vector>

#include "font/pdf/font.h"

namespace PDF {

class CCIDFont : public CFont {
public:
  CCIDFont(CDocument* document, const PDF::CObjectPtr& dictionary);

  bool IsComposite() const override { return true; }
  bool IsCIDFont() const override { return true; }

  double GetWidth(uint32_t cid) const override;
  double GetSpaceWidth() const override { return m_defaultWidth; }
  double GetAverageWidth() const override;
  const double* GetWidths() const override { return GetWidths(GetCodeCount()); }
  // The widths of the CIDs below `count`; they live until a call with a higher count.
  const double* GetWidths(uint32_t count) const;
  double GetVerticalAdvance(uint32_t cid) const override { return GetVerticalMetrics(cid).w1y; }
  CVerticalMetrics GetVerticalMetrics(uint32_t cid) const override;

  // Added ranges replace what the dictionary says of the CIDs, which stays as it is. Widths handed out before are gone.
  void AddWidthRange(uint16_t first, uint16_t last, double width);
  void AddVerticalRange(uint16_t first, uint16_t last, const CVerticalMetrics& metrics);

  // A value for a range of CIDs.
  template <class T>
  struct SRange {
    uint16_t first, last;
    T value;

    SRange From(uint16_t cid) const { return {cid, last, value}; }
  };

protected:
  std::vector<uint16_t> ReadGlyphTable() const override;
  uint32_t CountCodes() const override;

private:
  std::vector<SRange<double>>& GetWidthRanges() const;
  std::vector<SRange<CVerticalMetrics>>& GetVerticalRanges() const;

  double m_defaultWidth, m_defaultVy, m_defaultW1y;
  mutable std::optional<std::vector<SRange<double>>> m_widthRanges;  // both sorted and without overlaps
  mutable std::optional<std::vector<SRange<CVerticalMetrics>>> m_verticalRanges;
  mutable std::vector<double> m_widths;
};

class CCIDType0Font : public CCIDFont {
public:
  using CCIDFont::CCIDFont;
  EType GetFontType() const override { return CIDType0; }
};

class CCIDType0CFont : public CCIDFont {
public:
  using CCIDFont::CCIDFont;
  EType GetFontType() const override { return CFF; }
};

class CCIDType2Font : public CCIDFont {
public:
  using CCIDFont::CCIDFont;
  EType GetFontType() const override { return TrueType; }
};

class CType0Font : public CFont {
public:
  CType0Font(CDocument* document, const PDF::CObjectPtr& dictionary) : CFont(document, dictionary) {}

  // Null when the font has none; most questions then have neutral answers.
  CCIDFont* GetDescendant() const;

  bool IsComposite() const override { return true; }
  EType GetFontType() const override;
  const char* GetName() const override;
  double GetWidth(uint32_t cid) const override;
  double GetSpaceWidth() const override { return GetAverageWidth(); }
  double GetAverageWidth() const override;
  const double* GetWidths() const override;
  double GetVerticalAdvance(uint32_t cid) const override { return GetVerticalMetrics(cid).w1y; }
  CVerticalMetrics GetVerticalMetrics(uint32_t cid) const override;
  const uint16_t* GetGlyphIndexTable() const override;
  void SetCodeCount(uint32_t oldCount, uint32_t newCount) override;
  void ForgetGlyphTable() override;

protected:
  BSE::CWString ReadUnicodeName() const override;
  std::unique_ptr<CEncoding> ReadEncoding() const override;
  CFontDescriptor* ReadFontDescriptor() const override;
  uint32_t CountCodes() const override;

private:
  mutable std::optional<BSE::CObjectPtr<CCIDFont>> m_descendant;
};

}  // namespace PDF
