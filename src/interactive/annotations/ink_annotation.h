// Strokes drawn by hand. They are shown as smooth curves through their points.
#pragma once

#include "interactive/annotations/markup_annotation.h"

namespace PDF {

class CInkAnnotation final : public CMarkupAnnotation {
public:
  CInkAnnotation() : CMarkupAnnotation(Ink) {}

  // For each stroke x and y in turn.
  std::vector<std::vector<double>> GetInkList() const;
  void AddInkPath(std::span<const double> coordinates);
  void FitRectToInk() { m_rect = GetInkBox(); }  // counts as no change

  bool Resize(const BSE::CRect& rect) override;
  bool GenerateAppearance(EAppearance kind, const char* state, bool skipCreatorFonts) override;

private:
  void MakeRoomFor(std::span<const BSE::CPoint> points);
  BSE::CRect GetInkBox() const;
  BSE::CRect GetMarkedArea() const override;
  DOC::CColor GetUsualColor() const override { return {0, 0, 0}; }
};

}  // namespace PDF
