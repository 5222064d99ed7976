// Fonts with one-byte codes.
#pragma once

#include <memory>

#include "font/font.h"

namespace PDF {

struct CStandardFont;

class CSimpleFont : public CFont {
public:
  ~CSimpleFont() override;

  const CEncoding* GetEncoding() const override;
  const IToUnicode* GetToUnicode() const override;
  CToUnicode* CreateToUnicode() override;
  // The table has one entry for each one-byte code, so the test keeps a code such as 256 from
  // reading past its end.
  double GetWidth(uint32_t code) const override { return code < 256 ? GetWidths()[code] : 0; }
  double GetSpaceWidth() const override;
  double GetAverageWidth() const override;
  const double* GetWidths() const override;
  CFontDescriptor* GetFontDescriptor() const override;
  // The standard font whose metrics come closest, by name and flags.
  const CStandardFont& GetStandardMetrics() const;

protected:
  using CFont::CFont;

private:
  void ReadWidths() const;
  double GetUsualWidth() const;

  // Mutable, as are the members below, so that const members such as ReadWidths may change them.
  mutable std::unique_ptr<CEncoding> m_Encoding;
  mutable std::unique_ptr<CToUnicode> m_ToUnicode;
  mutable bool m_bToUnicodeRead = false;
  mutable bool m_bWidthsRead = false;
  // All zeros until something is read into it.
  mutable double m_Widths[256] = {};
};

// Keeps the GetFontType it inherits, where the two classes below give their own number.
class CType1Font : public CSimpleFont {
public:
  using CSimpleFont::CSimpleFont;
};

class CType1CFont : public CSimpleFont {
public:
  using CSimpleFont::CSimpleFont;
  int GetFontType() const override { return 3; }
};

class CTrueTypeFont : public CSimpleFont {
public:
  using CSimpleFont::CSimpleFont;
  int GetFontType() const override { return 2; }
};

}  // namespace PDF
