// The little geometry that appearances are made with.
#pragma once

#include <algorithm>
#include <array>
#include <span>

#include "bse/geometry.h"

namespace PDF {

inline bool IsNegligible(double value) { return std::fabs(value) <= 1e-6; }
inline double GetDistance(const BSE::CPoint& a, const BSE::CPoint& b) { return std::hypot(b.x - a.x, b.y - a.y); }
// The point at a distance in a direction (radians).
inline BSE::CPoint Step(const BSE::CPoint& from, double distance, double angle) {
  return {from.x + distance * std::cos(angle), from.y + distance * std::sin(angle)};
}

// Smaller on each side. The sides cross when it is too small for that.
inline BSE::CRect Inset(BSE::CRect rect, double x, double y) {
  rect.x1 += x, rect.x2 -= x, rect.y1 += y, rect.y2 -= y;
  return rect;
}

// By the distances from the left, top, right and bottom edges.
inline BSE::CRect Inset(BSE::CRect rect, const std::array<double, 4>& distances) {
  rect.x1 += distances[0], rect.y2 -= distances[1], rect.x2 -= distances[2], rect.y1 += distances[3];
  return rect;
}

// With the same centre.
inline BSE::CRect WithSize(const BSE::CRect& rect, double width, double height) {
  const double x = (rect.x1 + rect.x2) / 2, y = (rect.y1 + rect.y2) / 2;
  return {x - width / 2, y - height / 2, x + width / 2, y + height / 2};
}

// Turns a box with its corner at 0 0 counter-clockwise, so that a corner lies there again. The identity for anything
// but 90, 180 and 270.
inline BSE::CMatrix TurnLeft(int degrees, double width, double height) {
  if (degrees == 90) return {0, 1, -1, 0, height, 0};
  if (degrees == 180) return {-1, 0, 0, -1, width, height};
  if (degrees == 270) return {0, -1, 1, 0, 0, width};
  return {};
}

// The box around x, y pairs; all 0 for none. A last x without a partner has y 0.
inline BSE::CRect GetPointsBoundingBox(std::span<const double> coordinates) {
  BSE::CRect box;
  for (size_t i = 0; i < coordinates.size(); i += 2) {
    const double x = coordinates[i], y = i + 1 < coordinates.size() ? coordinates[i + 1] : 0;
    box = i == 0 ? BSE::CRect(x, y, x, y)
                 : BSE::CRect(std::min(box.x1, x), std::min(box.y1, y), std::max(box.x2, x), std::max(box.y2, y));
  }
  return box;
}

inline BSE::CRect GetBoxAround(std::span<const double> coordinates, double margin) {
  return Inset(GetPointsBoundingBox(coordinates), -margin, -margin);
}

}  // namespace PDF
