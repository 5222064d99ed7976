// Answers whether content has colour: a colour that is no grey, a shading, or an image with coloured samples. Setting a
// colour is enough, and hidden layers count too. The glyphs of Type 3 fonts count where they are shown. Stops at the
// first colour.
#pragma once

#include <bitset>
#include <map>
#include <memory>

#include "pdf/content/read/content_parser.h"

namespace PDF {

class CImage;

class CColorChecker : public CContentParser {
public:
  CColorChecker(CDocument* document, BSE::IStream* content, const BSE::CRect& box, int rotation);

  // Reads the content, with what names stand for in it. Images of other than 8 bits count as coloured in the content of
  // a page, and are judged by their colour space elsewhere.
  bool FindsColor(const CResources& resources, bool isPageContent);
  bool HasColor() const { return m_hasColor; }
  // The verdict on an image is kept for the document.
  void CheckImage(CImage& image);

  int ReadOperands() override { return m_hasColor || m_isShape ? int(TokInvalid) : CContentParser::ReadOperands(); }

protected:
  void OnSetExtGState(const char* name) override;
  void OnSetStrokeColor(const DOC::CColor& color, const char* pattern) override;
  void OnSetFillColor(const DOC::CColor& color, const char* pattern) override;
  void OnShading(const char*) override { m_hasColor = true; }
  void OnInlineImage(const CObjectPtr& image) override;
  void OnXObject(const char* name) override;
  void OnForm(const char* name) override;
  void OnSetFont(const char* name, double size) override;
  void OnShowString(const COperand& string) override;
  void OnTextAdjustment(double) override {}
  void OnSetCacheDevice(double, double, double, double, double, double) override { m_isShape = true; }

private:
  using CCheckedGlyphs = std::map<const CFont*, std::bitset<256>>;

  void SetFont(CFont* font, double size);
  void CheckColor(CColorSpace* space, const DOC::CColor& color, const CObjectPtr& pattern);
  void CheckForm(const CObjectPtr& form);
  void CheckContent(BSE::IStream* content, const CResources& resources, bool isPageContent);

  bool m_isPageContent = true;
  bool m_hasColor = false;
  bool m_isShape = false;  // a glyph that takes the colour of the text
  std::shared_ptr<CCheckedGlyphs> m_glyphs = std::make_shared<CCheckedGlyphs>();  // also of the content around this
};

}  // namespace PDF
