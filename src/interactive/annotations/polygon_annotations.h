// Polygons and open lines through any number of points. Generating the appearance fits the rectangle to them.
#pragma once

#include "interactive/annotations/shape_annotations.h"
#include "interactive/appearance/line_ending.h"

namespace PDF {

class CPolybaseAnnotation : public CShapeAnnotation {
public:
  std::vector<double> GetVertices() const;  // x and y in turn
  void AddVertex(double x, double y);
  void ClearVertices() { Change("Vertices", nullptr); }

protected:
  using CShapeAnnotation::CShapeAnnotation;
  bool SaveEntries() override;

private:
  BSE::CRect GetMarkedArea() const override;
};

class CPolygonAnnotation final : public CPolybaseAnnotation {
public:
  CPolygonAnnotation() : CPolybaseAnnotation(Polygon) {}

  bool Resize(const BSE::CRect& rect) override;
  bool GenerateAppearance(EAppearance kind, const char* state, bool skipCreatorFonts) override;
};

class CPolyLineAnnotation final : public CPolybaseAnnotation {
public:
  CPolyLineAnnotation() : CPolybaseAnnotation(PolyLine) {}

  SLineEndings GetLineEndings() const { return SLineEndings::Read(GetEntry("LE")); }
  bool GenerateAppearance(EAppearance kind, const char* state, bool skipCreatorFonts) override;

private:
  bool SaveEntries() override;
};

}  // namespace PDF
