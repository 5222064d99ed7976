/*
 * Replaces a cubic curve by quadratic ones that stay close to it. The curve is first cut where its
 * bend changes sides, or in the middle if it never does, as one quadratic piece can bend to one
 * side only. Each part then goes through a recursion that takes a line, a single control point or
 * two halves, whichever first fits the tolerance. Points are appended in drawing order, and the
 * curve's start is left to the caller, who has it already.
 */
#include "font/export/cubic_to_quadratic.h"

#include <algorithm>
#include <array>
#include <complex>
#include <optional>

#include "bse/system/trace.h"
#include "font/program/font_program.h"

namespace PDF {

namespace {

using CVector = std::complex<double>;

constexpr double CurveTolerance = 1;
// At most 2^6 = 64 pieces come from one part.
constexpr int MaxHalvings = 6;  // the error falls to an eighth with each

double Cross(CVector a, CVector b) { return a.real() * b.imag() - a.imag() * b.real(); }

struct SCubic {
  CVector p0, p1, p2, p3;

  std::pair<SCubic, SCubic> Split(double t) const {
    const auto mix = [t](CVector a, CVector b) { return a + (b - a) * t; };
    const CVector a = mix(p0, p1), b = mix(p1, p2), c = mix(p2, p3), d = mix(a, b), e = mix(b, c), middle = mix(d, e);
    return {{p0, a, d, middle}, {middle, e, c, p3}};
  }

  // Dividing by the chord as a complex number gives, in the real part, how far along it a point
  // lies. The clamp measures control points beyond an end from that end, and a chord of no length
  // measures them from the start.
  bool IsStraight() const {
    const CVector chord = p3 - p0;
    const auto isNearChord = [&](CVector p) {
      const double t = std::norm(chord) ? std::clamp(std::real((p - p0) / chord), 0.0, 1.0) : 0;
      return std::abs(p0 + chord * t - p) < CurveTolerance / 4;
    };
    return isNearChord(p1) && isNearChord(p2);
  }

  // Where the tangents at its ends meet, if that is ahead of the start and before the end.
  std::optional<CVector> IntersectTangents() const {
    // A control point that lies on its end gives no direction, so the other one stands in.
    const CVector out = (p1 != p0 ? p1 : p2) - p0, in = (p2 != p3 ? p2 : p1) - p3;
    const double determinant = Cross(out, in);
    if (determinant == 0) return std::nullopt;
    // Solves p0 + out * t = p3 + in * u. A negative t or u means that the tangents meet behind an
    // end.
    const double t = Cross(p3 - p0, in) / determinant, u = Cross(p3 - p0, out) / determinant;
    return t >= 0 && u >= 0 ? std::optional(p0 + out * t) : std::nullopt;
  }

  // The control point of the quadratic curve that has the same middle.
  CVector GetMiddleControl() const { return (3.0 * (p1 + p2) - p0 - p3) / 4.0; }

  // A bound for its distance from a quadratic curve with the same ends.
  double GetError(CVector control) const {
    // A quadratic curve is also a cubic one, with control points a third of the way from its own
    // control point to the ends. What remains is the difference of the two pairs, weighted as in
    // any cubic and sampled at five places.
    const CVector first = p1 - (p0 + 2.0 * control) / 3.0, second = p2 - (p3 + 2.0 * control) / 3.0;
    double error = 0;
    for (double t : {0.2, 0.35, 0.5, 0.65, 0.8})
      error = std::max(error, std::abs(3 * t * (1 - t) * (first * (1 - t) + second * t)));
    return error;
  }

  // Those that are not too near its ends, in their order.
  std::vector<double> FindInflections() const {
    // The curve is p0 + Ct + Bt² + At³. It has an inflection where the first and second
    // derivatives are parallel, which makes their cross product at² + bt + c zero.
    const CVector A = p3 - p0 + 3.0 * (p1 - p2), B = 3.0 * (p0 + p2) - 6.0 * p1, C = 3.0 * (p1 - p0);
    const double a = 6 * Cross(B, A), b = 6 * Cross(C, A), c = 2 * Cross(C, B);
    std::vector<double> roots;
    if (a == 0 && b != 0) roots = {-c / b};
    // With a = 0 these values are infinite or no numbers, and the test of a keeps them from being
    // used.
    if (const double m = -b / (2 * a), d = m * m - c / a; a != 0 && d >= 0)
      roots = d == 0 ? std::vector{m} : std::vector{m - std::sqrt(d), m + std::sqrt(d)};
    std::erase_if(roots, [](double t) { return !(t > 0.1 && t < 0.9); });
    return roots;
  }
};

// The meeting point of the tangents is tried first, since it keeps the directions at both ends and
// so the joints smooth. The middle control has to fit four times better, or the piece is halved.
// After the last halving it is taken as it is.
void AddPiece(const SCubic& piece, int halvings, std::vector<SQuadraticPoint>& points) {
  const auto add = [&](CVector p, bool isOnCurve) { points.push_back({{p.real(), p.imag()}, isOnCurve}); };
  if (!piece.IsStraight()) {
    std::optional<CVector> control = piece.IntersectTangents();
    if (!control || !(piece.GetError(*control) <= CurveTolerance)) {
      control = piece.GetMiddleControl();
      if (halvings < MaxHalvings && piece.GetError(*control) > CurveTolerance / 4) {
        const auto [first, second] = piece.Split(0.5);
        AddPiece(first, halvings + 1, points);
        return AddPiece(second, halvings + 1, points);
      }
    }
    add(*control, false);
  }
  add(piece.p3, true);
}

}  // namespace

void ConvertCubicToQuadratic(const BSE::CPoint (&curve)[4], std::vector<SQuadraticPoint>& points) {
  const auto get = [&](int i) { return CVector(curve[i].x, curve[i].y); };
  SCubic rest = {get(0), get(1), get(2), get(3)};
  // A curve that was quadratic from the start comes back as a single piece.
  if (rest.IsStraight() || rest.GetError(rest.GetMiddleControl()) < 1e-9) return AddPiece(rest, 0, points);
  std::vector<double> splits = rest.FindInflections();
  if (splits.size() > 1) BSE::Trace("D", FontProgramTrace, "Multiple inflection points.");
  if (splits.empty()) splits = {0.5};
  double done = 0;
  for (double t : splits) {
    // The place is counted on the whole curve but the cut is made in the rest. With inflections at
    // 0.3 and 0.65 the second cut is at (0.65 - 0.3) / (1 - 0.3) = 0.5.
    const auto [piece, behind] = rest.Split((t - done) / (1 - done));
    AddPiece(piece, 0, points);
    rest = behind;
    done = t;
  }
  AddPiece(rest, 0, points);
}

}  // namespace PDF
