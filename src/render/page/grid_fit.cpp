#include "render/page/grid_fit.h"

#include <algorithm>
#include <cmath>

#include "render/path/path_intersector.h"
#include "render/path/vertex_source.h"

namespace PDF {

namespace {

constexpr int MostPolygonVertices = 19;
constexpr double PolygonGrowth = 0.125;  // pixels

double Round(double value) { return std::floor(value + 0.5); }

// Fits the range from low to high along one axis.
void FitRange(double& low, double& high, EGridFit fit) {
  if (fit == EGridFit::Outward) {
    constexpr double Noise = 1e-6;
    low = std::floor(low + Noise);
    high = std::max(std::ceil(high - Noise), low + 1);
    return;
  }
  const double size = high - low;
  low = fit == EGridFit::EqualSize ? Round(low) : std::floor(low + 0.25);
  high = std::max(fit == EGridFit::EqualSize ? low + Round(size) : std::floor(high + 0.75), low + 1);
}

bool IsSmallPolygon(const BSE::CPath& path) {
  return path.GetVertexCount() <= MostPolygonVertices &&
         std::ranges::all_of(path.GetVertices(),
                             [](const BSE::CVertex& vertex) { return REN::IsMove(vertex) || REN::IsLine(vertex); });
}

}  // namespace

BSE::CRect FitRect(const BSE::CRect& rect, EGridFit fit) {
  BSE::CRect fitted = rect;
  FitRange(fitted.x1, fitted.x2, fit);
  FitRange(fitted.y1, fitted.y2, fit);
  return fitted;
}

void FitPath(REN::CPathStream& path, EGridFit fit, bool polygons, bool evenOdd) {
  if (BSE::CRect rect; REN::IsUprightRect(path, rect)) {
    path.Clear();
    path.AddRect(FitRect(rect, fit));
    return;
  }
  REN::CPathStream grown;
  if (!polygons || !IsSmallPolygon(path) || !REN::CPathIntersector::Inflate(path, evenOdd, grown, PolygonGrowth))
    return;
  for (BSE::CVertex& vertex : grown.GetVertices()) {
    vertex.x = Round(vertex.x);
    vertex.y = Round(vertex.y);
  }
  path.Assign(grown);
}

}  // namespace PDF
