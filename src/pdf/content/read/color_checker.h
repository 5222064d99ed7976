// Answers whether content has colour: a colour that is no grey, a shading, or an image with coloured samples. Setting a
// colour is enough, and hidden layers count too. Stops at the first colour.
#pragma once

#include "pdf/content/read/content_parser.h"

namespace PDF {

class CImage;

class CColorChecker : public CContentParser {
public:
  CColorChecker(CDocument* document, BSE::IStream* content, const BSE::CRect& box, int rotation);

  bool HasColor() const { return m_hasColor; }
  // The verdict on an image is kept for the document.
  void CheckImage(CImage& image);

  int ReadOperands() override { return m_hasColor ? int(TokEnd) : CContentParser::ReadOperands(); }

protected:
  std::unique_ptr<CContentParser> CreateParser(CDocument* document, BSE::IStream* content, const BSE::CRect& box,
                                               int rotation) override;
  void OnSetExtGState(const char*) override {}
  void OnSetStrokeColor(const DOC::CColor& color, const char* pattern) override;
  void OnSetFillColor(const DOC::CColor& color, const char* pattern) override;
  void OnShading(const char*) override { m_hasColor = true; }
  void OnInlineImage(const CObjectPtr& image) override;
  void OnXObject(const char* name) override;
  void OnForm(const char* name) override;
  void OnSetFont(const char*, double) override {}

private:
  void CheckColor(CColorSpace* space, const DOC::CColor& color, const CObjectPtr& pattern);
  void CheckForm(const CObjectPtr& form);

  bool m_hasColor = false;
};

}  // namespace PDF
