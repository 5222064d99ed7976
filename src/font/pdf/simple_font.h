// Fonts with one-byte codes.
#pragma once

#include <array>

#include "font/pdf/font.h"

namespace PDF {

struct SStandardFont;

class CSimpleFont : public CFont {
public:
  static constexpr uint32_t CodeCount = 256;

  CSimpleFont(CDocument* document, const PDF::CObjectPtr& dictionary) : CFont(document, dictionary) {}

  double GetWidth(uint32_t code) const override { return code < CodeCount ? GetWidths()[code] : 0; }
  double GetSpaceWidth() const override;
  double GetAverageWidth() const override;
  // The widths from /Widths, else from the embedded program or the metrics of a standard font.
  const double* GetWidths() const override;
  // The standard font whose metrics come closest, by name and flags.
  const SStandardFont& GetStandardMetrics() const;
  // For a font that new text is set in: codes have only the glyphs that every reader finds. To be called at once.
  void ForbidGuessing() { m_guessesGlyphs = false; }

protected:
  std::unique_ptr<CEncoding> ReadEncoding() const override;
  std::vector<uint16_t> ReadGlyphTable() const override;
  uint32_t CountCodes() const override { return CodeCount; }

private:
  using CWidths = std::array<double, CodeCount>;

  CWidths ReadWidths(const PDF::CObject& array) const;
  CWidths GetImpliedWidths() const;
  CWidths GetStandardWidths() const;
  double GetMissingWidth() const;
  double GetSpaceGlyphWidth() const;
  double GetLastResortWidth() const;

  mutable std::optional<CWidths> m_widths;
  bool m_guessesGlyphs = true;
};

class CType1Font : public CSimpleFont {
public:
  using CSimpleFont::CSimpleFont;
};

class CType1CFont : public CSimpleFont {
public:
  using CSimpleFont::CSimpleFont;
  EType GetFontType() const override { return CFF; }
};

class CTrueTypeFont : public CSimpleFont {
public:
  using CSimpleFont::CSimpleFont;
  EType GetFontType() const override { return TrueType; }
};

}  // namespace PDF
