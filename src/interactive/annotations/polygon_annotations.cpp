/*
 * Draws polygons and open lines from a flat list of coordinates. The "Vertices" entry is the only
 * store of the points, so every operation reads it afresh. Generating an appearance first fits the
 * rectangle to the points and then places them within it; resizing goes the other way, mapping the
 * points to the new rectangle before it redraws.
 */
#include "interactive/annotations/polygon_annotations.h"

#include "interactive/annotations/entries.h"
#include "interactive/appearance/form_geometry.h"
#include "interactive/appearance/polygon.h"

namespace PDF {

namespace {

// Two points, the least that make a line. With fewer, an appearance is removed rather than drawn.
constexpr size_t FewestCoordinates = 4;

// The angle in radians, from (0, 0) to (0, 5) about 1.57. Points that nearly coincide give 0
// instead of an angle made of rounding noise.
double GetDirection(const BSE::CPoint& from, const BSE::CPoint& to) {
  return IsNegligible(to.x - from.x) && IsNegligible(to.y - from.y) ? 0 : std::atan2(to.y - from.y, to.x - from.x);
}

}  // namespace

std::vector<double> CPolybaseAnnotation::GetVertices() const {
  std::vector<double> values = Entry::ReadNumbers(GetEntry("Vertices"));
  // Drops an odd last number: 7 values become 6.
  values.resize(values.size() / 2 * 2);
  return values;
}

void CPolybaseAnnotation::AddVertex(double x, double y) {
  const CObjectPtr values = GetArrayToChange("Vertices");
  // A leftover number would shift the new pair: 1 2 3 followed by 8 9 would read as (1, 2) and (3,
  // 8).
  values->SetSize(values->GetSize() / 2 * 2);
  values->Add(MakeReal(x));
  values->Add(MakeReal(y));
  MarkModified();
}

BSE::CRect CPolybaseAnnotation::GetMarkedArea() const {
  const std::vector<double> vertices = GetVertices();
  return vertices.size() < FewestCoordinates ? BSE::CRect() : GetBoxAround(vertices, 1);
}

bool CPolybaseAnnotation::SaveEntries() {
  Write("Vertices", MakeRealArray(GetVertices()));
  return CShapeAnnotation::SaveEntries();
}

bool CPolygonAnnotation::Resize(const BSE::CRect& rect) {
  if (rect == m_rect) return true;
  std::vector<double> vertices = GetVertices();
  if (!MapToRect(vertices, rect)) return false;
  SetEntry("Vertices", MakeRealArray(vertices));
  SetRect(rect);
  return Redraw();
}

bool CPolygonAnnotation::GenerateAppearance(EAppearance kind, const char* state, bool) {
  if (!GetDocument()) return false;
  const std::vector<double> vertices = GetVertices();
  if (vertices.size() < FewestCoordinates || IsBlank()) return RemoveAppearance(kind, state);
  // Changes m_rect, so it has to precede GetPointsWithin, which takes the new rectangle.
  FitRect(vertices, std::max(GetBorder()->GetWidth(), 1.0));
  return DrawClosedShape(kind, state, [&](CContentGeneratorEx& generator) {
    AddLines(generator, GetPointsWithin(m_rect, vertices));
    generator.ClosePath();
  });
}

bool CPolyLineAnnotation::SaveEntries() {
  Write("LE", GetLineEndings().Write());
  return CPolybaseAnnotation::SaveEntries();
}

bool CPolyLineAnnotation::GenerateAppearance(EAppearance kind, const char* state, bool) {
  const std::vector<double> vertices = GetVertices();
  if (vertices.size() < FewestCoordinates) return RemoveAppearance(kind, state);
  const double width = GetBorder()->GetWidth();
  const SLineEndings endings = GetLineEndings();
  // The margin leaves room for the endings, which grow with the line: at width 2 it is 2 plus
  // twice LineEndingSize.
  FitRect(vertices, std::max(width, 1.0) + (endings.IsSet() ? LineEndingSize * width : 0));
  const std::vector<BSE::CPoint> points = GetPointsWithin(m_rect, vertices);
  return DrawAppearance(kind, state, [&](CContentGeneratorEx& generator) {
    const bool isStroked = SetUpOpenLine(generator);
    if (isStroked) {
      AddLines(generator, points);
      generator.Stroke();
    }
    const auto drawEnding = [&](ELineEnding style, const BSE::CPoint& end, const BSE::CPoint& next) {
      DrawLineEnding(generator, style, GetInteriorColor(), !isStroked, end, width, GetDirection(end, next));
    };
    // Each direction runs from the end into the line. The check for four coordinates guarantees
    // the second point that both calls use.
    drawEnding(endings.start, points[0], points[1]);
    drawEnding(endings.end, points.back(), points[points.size() - 2]);
  });
}

}  // namespace PDF
