// Points on Bézier curves, in even steps that keep the lines between them within a tolerance.
#pragma once

#include <algorithm>
#include <cmath>

#include "bse/geometry.h"

namespace REN {

// Lines keep this close to curves, in device pixels.
constexpr double Flatness = 0.1;

class CFlatCurve {
public:
  CFlatCurve() = default;

  // `points` holds the start and then two more (a quadratic curve) or three (a cubic one).
  CFlatCurve(const BSE::CPoint* points, int degree, double tolerance)
      : m_x(points, &BSE::CPoint::x, degree), m_y(points, &BSE::CPoint::y, degree), m_end(points[degree]) {
    // The distance between a curve and n chords is at most an eighth of its largest second derivative over n².
    auto square = [](double x, double y) { return x * x + y * y; };
    const double bend = 2 * std::sqrt(std::max(square(m_x.b, m_y.b), square(m_x.b + 3 * m_x.a, m_y.b + 3 * m_y.a)));
    const double steps = std::sqrt(bend / (8 * tolerance));
    m_steps = steps < MostSteps ? static_cast<int>(steps) + 1 : MostSteps;  // also for what is not a number
    m_step = 1.0 / m_steps;
  }

  int GetStepCount() const { return m_steps; }

  // The end of line 1 to GetStepCount(); the last one is the curve's end exactly.
  BSE::CPoint GetPoint(int step) const {
    return step == m_steps ? m_end : BSE::CPoint{m_x.At(step * m_step), m_y.At(step * m_step)};
  }

private:
  static constexpr int MostSteps = 1000;

  // a t³ + b t² + c t + d.
  struct SPolynomial {
    SPolynomial() = default;
    SPolynomial(const BSE::CPoint* p, double BSE::CPoint::*v, int degree)
        : c(degree * (p[1].*v - p[0].*v)), d(p[0].*v) {
      b = degree == 3 ? 3 * (p[2].*v - p[1].*v) - c : p[2].*v - d - c;
      a = degree == 3 ? p[3].*v - d - c - b : 0;
    }
    double At(double t) const { return ((a * t + b) * t + c) * t + d; }

    double a = 0, b = 0, c = 0, d = 0;
  };

  SPolynomial m_x, m_y;
  BSE::CPoint m_end;
  int m_steps = 0;
  double m_step = 0;
};

}  // namespace REN
