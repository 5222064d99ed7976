// Squares and circles, and what they have in common with lines and polygons.
#pragma once

#include "interactive/annotations/markup_annotation.h"

namespace PDF {

// Lines in the annotation's colour, black unless the file names one, around an interior that may have a colour too.
class CShapeAnnotation : public CMarkupAnnotation {
public:
  DOC::CColor GetInteriorColor() const;  // no components: not filled
  void SetInteriorColor(const DOC::CColor& color);
  void ClearInteriorColor() { SetInteriorColor({}); }

protected:
  using CMarkupAnnotation::CMarkupAnnotation;

  DOC::CColor GetUsualColor() const override { return {0, 0, 0}; }
  bool SaveEntries() override;

  bool HasOutline() const { return GetColorSpace() && GetBorder()->GetWidth() > 0; }
  bool IsBlank() const { return !HasOutline() && !GetInteriorColor().IsSet(); }
  // The appearance of a closed shape whose path `addPath` adds.
  bool DrawClosedShape(EAppearance kind, const char* state, const FDraw& addPath);
  // For an open line whose endings may be filled. False when it is not stroked.
  bool SetUpOpenLine(CContentGeneratorEx& generator) const;
};

// A shape that fills the rectangle, less the margins that the file may give.
class CInscribedAnnotation : public CShapeAnnotation {
public:
  bool Resize(const BSE::CRect& rect) override;
  bool GenerateAppearance(EAppearance kind, const char* state, bool skipCreatorFonts) override;

protected:
  using CShapeAnnotation::CShapeAnnotation;
  virtual void AddPath(CContentGeneratorEx& generator, const BSE::CRect& box) const = 0;
};

class CSquareAnnotation final : public CInscribedAnnotation {
public:
  CSquareAnnotation() : CInscribedAnnotation(Square) {}

private:
  void AddPath(CContentGeneratorEx& generator, const BSE::CRect& box) const override;
};

class CCircleAnnotation final : public CInscribedAnnotation {
public:
  CCircleAnnotation() : CInscribedAnnotation(Circle) {}

private:
  void AddPath(CContentGeneratorEx& generator, const BSE::CRect& box) const override;
};

}  // namespace PDF
