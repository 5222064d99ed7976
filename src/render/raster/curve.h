// Points on Bézier curves, in even steps that keep the lines between them within a tolerance.
#pragma once

#include <algorithm>
#include <cmath>

namespace REN {

// How many lines are needed for a curve of this degree (2 or 3): the distance between a curve and n chords is at most
// degree (degree - 1) / (8 n²) times the largest second difference of its control points.
inline int CountCurveSteps(const double* x, const double* y, int degree, double tolerance) {
  constexpr int most = 1000;
  double bend = 0;
  for (int i = 0; i + 2 <= degree; ++i) {
    double dx = x[i] - 2 * x[i + 1] + x[i + 2], dy = y[i] - 2 * y[i + 1] + y[i + 2];
    bend = std::max(bend, dx * dx + dy * dy);
  }
  double steps = std::sqrt(std::sqrt(bend) * (degree * (degree - 1) / 8.0) / tolerance);
  return steps < most ? static_cast<int>(steps) + 1 : most;  // also for what is not a number
}

// Calls point(x, y) for the end of each line; the last one is the curve's end exactly.
template <class Point>
inline void FlattenCurve(const double* x, const double* y, int degree, double tolerance, Point&& point) {
  int steps = CountCurveSteps(x, y, degree, tolerance);
  if (steps > 1) {
    // Powers of t; a quadratic has no cubic part.
    double ax, ay, bx, by, cx, cy;
    if (degree == 3) {
      cx = 3 * (x[1] - x[0]), cy = 3 * (y[1] - y[0]);
      bx = 3 * (x[2] - x[1]) - cx, by = 3 * (y[2] - y[1]) - cy;
      ax = x[3] - x[0] - cx - bx, ay = y[3] - y[0] - cy - by;
    } else {
      cx = 2 * (x[1] - x[0]), cy = 2 * (y[1] - y[0]);
      bx = x[2] - x[0] - cx, by = y[2] - y[0] - cy;
      ax = ay = 0;
    }
    double step = 1.0 / steps;
    for (int i = 1; i < steps; ++i) {
      double t = i * step;
      point(((ax * t + bx) * t + cx) * t + x[0], ((ay * t + by) * t + cy) * t + y[0]);
    }
  }
  point(x[degree], y[degree]);
}

}  // namespace REN
