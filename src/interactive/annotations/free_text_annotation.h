// Text that stands on the page itself, in a box with the annotation's colour and a border in the colour of the text. It
// is the rich text if there is any, else the contents in the font of the default appearance.
#pragma once

#include "font/pdf/standard_fonts.h"
#include "interactive/annotations/markup_annotation.h"

namespace PDF {

class CAPGenerator;

class CFreeTextAnnotation final : public CMarkupAnnotation {
public:
  CFreeTextAnnotation() : CMarkupAnnotation(FreeText) {}

  void SetContents(const CTextString& text) override;  // removes the rich text and the appearances
  CTextString GetRichContents() const override;
  void SetRichContents(const CTextString& text) override;  // its plain text becomes the contents
  CTextString GetDefaultStyle() const { return GetEntry("DS")->GetStringValue(); }
  CTextString GetStyledRichContents() const;  // with the default style put into that of its body

  // The default appearance is held either as text or as font, size and colour; asking for those parses the text, and
  // saving builds one again. A new one has Helvetica, 12, black.
  bool ParseDA();
  bool BuildDA();
  const CString& GetDA() const { return m_defaultAppearance; }  // empty while it is parsed
  EStandardFont GetFont();
  void SetFont(EStandardFont font);
  bool SetFontByName(const BSE::WChar* name);  // false for an unknown name, unless no font is set: then Helvetica
  double GetFontSize();
  void SetFontSize(double size);
  const DOC::CColor& GetTextColor();
  void SetTextColor(const DOC::CColor& color);
  CColorSpace* GetTextColorSpace() const { return GetColorSpace(m_textColor); }

  // How far the box lies within the rectangle: left, top, right, bottom.
  std::array<double, 4> GetRD() const;
  void SetRD(const std::array<double, 4>& differences);
  int GetQ() const;  // 0 left, 1 centred, 2 right
  void SetQ(int alignment);
  // Only kept for the caller.
  int GetRotation() const { return m_rotation; }
  void SetRotation(int degrees);

  bool Resize(const BSE::CRect& rect) override;
  // Upright for a reader of the turned page.
  bool GenerateAppearance(EAppearance kind, const char* state, bool skipCreatorFonts) override;

private:
  void LoadEntries() override;
  bool SaveEntries() override;
  void SaveRichContents(const CString& text);
  DOC::CColor GetInkColor() const;
  BSE::CRect DrawBox(CAPGenerator& generator, const BSE::CRect& box) const;
  CObjectPtr DrawPlainForm(const BSE::CRect& box, const BSE::CRect& whole, bool skipCreatorFonts, bool& isSound);
  CObjectPtr DrawRichForm(const BSE::CRect& box, const BSE::CRect& whole, bool skipCreatorFonts, bool& isSound);

  CString m_defaultAppearance;
  std::optional<EStandardFont> m_font = Helvetica;  // none while the text holds
  double m_fontSize = 12;
  DOC::CColor m_textColor{0};
  int m_rotation = 0;
};

}  // namespace PDF
