// Marks on the text of a page: highlights, and lines under or through it as a reader of the turned page sees it. They
// are yellow unless the file names a colour.
#pragma once

#include "interactive/annotations/markup_annotation.h"

namespace PDF {

struct SQuad;

class CTextMarkupAnnotation : public CMarkupAnnotation {
public:
  bool Resize(const BSE::CRect& rect) override;
  bool GenerateAppearance(EAppearance kind, const char* state, bool skipCreatorFonts) override;

protected:
  using CMarkupAnnotation::CMarkupAnnotation;

private:
  DOC::CColor GetUsualColor() const override { return {1, 1, 0}; }
  BSE::CRect GetMarkedArea() const override;
  bool SaveEntries() override;
  bool RecolorAppearance(const CObjectPtr& form, const DOC::CColor& from, const DOC::CColor& to) override;
  void DrawHighlight(CContentGeneratorEx& generator, std::span<const SQuad> quads) const;
  void DrawLine(CContentGeneratorEx& generator, const SQuad& quad) const;
  bool DrawSquiggle(CContentGeneratorEx& generator, const SQuad& quad) const;
};

class CHighlightAnnotation final : public CTextMarkupAnnotation {
public:
  CHighlightAnnotation() : CTextMarkupAnnotation(Highlight) {}
};

class CUnderlineAnnotation final : public CTextMarkupAnnotation {
public:
  CUnderlineAnnotation() : CTextMarkupAnnotation(Underline) {}
};

class CSquigglyAnnotation final : public CTextMarkupAnnotation {
public:
  CSquigglyAnnotation() : CTextMarkupAnnotation(Squiggly) {}
};

class CStrikeOutAnnotation final : public CTextMarkupAnnotation {
public:
  CStrikeOutAnnotation() : CTextMarkupAnnotation(StrikeOut) {}
};

}  // namespace PDF
