// Straight lines through points, as a part of a generator's path.
#pragma once

#include <initializer_list>
#include <span>
#include <vector>

#include "pdf/content/write/content_generator_ex.h"

namespace PDF {

// X, y pairs as seen from the lower left corner of a rectangle; a last x without a partner is left out.
inline std::vector<BSE::CPoint> GetPointsWithin(const BSE::CRect& rect, std::span<const double> coordinates) {
  std::vector<BSE::CPoint> points(coordinates.size() / 2);
  for (size_t i = 0; i < points.size(); ++i)
    points[i] = {coordinates[2 * i] - rect.x1, coordinates[2 * i + 1] - rect.y1};
  return points;
}

inline void AddLines(CContentGeneratorEx& generator, std::span<const BSE::CPoint> points) {
  for (size_t i = 0; i < points.size(); ++i)
    i == 0 ? generator.MoveTo(points[i].x, points[i].y) : generator.LineTo(points[i].x, points[i].y);
}

inline void AddLines(CContentGeneratorEx& generator, std::initializer_list<BSE::CPoint> points) {
  AddLines(generator, std::span(points));
}

inline void AddPolygon(CContentGeneratorEx& generator, std::initializer_list<BSE::CPoint> points) {
  AddLines(generator, points);
  generator.ClosePath();
}

inline void StrokeLine(CContentGeneratorEx& generator, const BSE::CPoint& from, const BSE::CPoint& to) {
  AddLines(generator, {from, to});
  generator.Stroke();
}

inline void AddRectangle(CContentGeneratorEx& generator, const BSE::CRect& rect) {
  generator.Rectangle(rect.x1, rect.y1, rect.GetWidth(), rect.GetHeight());
}

inline void ClipToRectangle(CContentGeneratorEx& generator, const BSE::CRect& rect) {
  AddRectangle(generator, rect);
  generator.Clip();
  generator.EndPath();
}

}  // namespace PDF
