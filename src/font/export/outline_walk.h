// The outline of a glyph as closed contours of lines and cubic curves.
#pragma once

#include <utility>

#include "font/program/outline.h"

namespace PDF {

// The pen has MoveTo(point), LineTo(point), CurveTo(first, second, end) and ClosePath().
template <class Pen>
void DrawPath(const CFontProgram::CPath& path, const BSE::CMatrix& matrix, Pen& pen) {
  using CPath = CFontProgram::CPath;
  const auto& points = path.points;
  const auto get = [&](size_t i) { return matrix.Transform(points[i].x, points[i].y); };
  bool isOpen = false;
  for (size_t i = 0; i < points.size(); ++i) {
    const int kind = points[i].kind & ~CPath::Close;
    if (kind == CPath::Move) {
      if (std::exchange(isOpen, false)) pen.ClosePath();
      continue;
    }
    // A contour without a move begins where the last one ended.
    if (!std::exchange(isOpen, true)) pen.MoveTo(i ? get(i - 1) : matrix.Transform(0, 0));
    if (kind == CPath::Cubic && i + 2 < points.size()) {
      pen.CurveTo(get(i), get(i + 1), get(i + 2));
      i += 2;
    } else {
      pen.LineTo(get(i));
    }
    if (points[i].kind & CPath::Close && std::exchange(isOpen, false)) pen.ClosePath();
  }
  if (isOpen) pen.ClosePath();
}

}  // namespace PDF
