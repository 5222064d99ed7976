// A straight line with endings. For dimensions it is drawn beside its two points, at the end of leader lines. Its
// rectangle follows from all that; a caption is kept but not drawn.
#pragma once

#include "interactive/annotations/shape_annotations.h"
#include "interactive/appearance/line_ending.h"

namespace PDF {

class CLineAnnotation final : public CShapeAnnotation {
public:
  CLineAnnotation() : CShapeAnnotation(Line) {}

  BSE::CPoint GetStartPoint() const;
  BSE::CPoint GetEndPoint() const;
  void SetLine(double x1, double y1, double x2, double y2);
  SLineEndings GetLineEndings() const { return SLineEndings::Read(GetEntry("LE")); }
  // How far to the left of its points the line is drawn; 0 for no leader lines.
  void SetLeaderLineLength(double length) { SetLeaderValue("LL", length); }
  void SetLeaderLineExtension(double length) { SetLeaderValue("LLE", length); }  // beyond the line
  void SetLeaderLineOffset(double length) { SetLeaderValue("LLO", length); }     // from the points
  // Computes the rectangle anew, which counts as no change.
  bool UpdateGeometry();

  bool Resize(const BSE::CRect& rect) override;  // it can only be moved
  bool GenerateAppearance(EAppearance kind, const char* state, bool skipCreatorFonts) override;

private:
  struct SGeometry;

  void LoadEntries() override;
  bool SaveEntries() override;
  void SetLeaderValue(const char* key, double value);
  SGeometry GetGeometry() const;
};

}  // namespace PDF
