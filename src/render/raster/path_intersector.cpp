/*
 * Intersects two filled paths, or grows one, working on recorded lists of straight vertices.
 * Intersect tries the cheap answers first: nothing if the bounding boxes are apart, and clamping
 * to the border if the second path is an upright rectangle. Whatever remains is scaled to
 * integers, handed to Clipper and scaled back. If Clipper fails, the result is false and the
 * output path keeps what it held.
 */
#include "render/raster/path_intersector.h"

#include <algorithm>
#include <cmath>
#include <polyclipping/clipper.hpp>

namespace REN {
namespace {

// Clipper multiplies in 64 bits as long as coordinates stay below 2^30: for a page that leaves 1/16,384 pixel.
constexpr double kLargest = 1 << 29;

// Clipper throws its own exceptions; whatever it refuses is a failure like any other.
template <class Operation>
bool Try(Operation&& operation) {
  try {
    return operation();
  } catch (const std::exception&) {
    return false;
  }
}

// Curve points are dropped, not flattened, so curves must already arrive as lines. Vertices that
// are not finite are left out because they would spoil the boxes and the scale.
std::vector<SVertex> Record(IVertexSource& source) {
  std::vector<SVertex> vertices;
  source.Rewind();
  SVertex vertex;
  while (source.GetVertex(vertex))
    if (!IsCurvePoint(vertex) && IsFinite(vertex)) vertices.push_back(vertex);
  return vertices;
}

double GetLargest(const std::vector<SVertex>& vertices) {
  double largest = 0;
  for (const SVertex& v : vertices) largest = std::max({largest, std::fabs(v.x), std::fabs(v.y)});
  return largest;
}

ClipperLib::Paths ToPolygons(const std::vector<SVertex>& vertices, double scale) {
  ClipperLib::Paths paths;
  for (const SVertex& v : vertices) {
    // The first vertex opens a polygon even if it is no move, since Record may have dropped the
    // move before it.
    if (paths.empty() || IsMove(v)) paths.emplace_back();
    paths.back().emplace_back(std::llround(v.x * scale), std::llround(v.y * scale));
  }
  return paths;
}

void FromPolygons(const ClipperLib::Paths& paths, double scale, CPathStream& out) {
  out.Clear();
  for (const ClipperLib::Path& path : paths) {
    for (size_t i = 0; i < path.size(); ++i) {
      double x = double(path[i].X) / scale, y = double(path[i].Y) / scale;
      i == 0 ? out.MoveTo(x, y) : out.LineTo(x, y);
    }
    if (!path.empty()) out.ClosePath();
  }
}

BSE::CRect GetBox(const std::vector<SVertex>& vertices) {
  BSE::CRect box;
  for (size_t i = 0; i < vertices.size(); ++i) {
    const SVertex& v = vertices[i];
    if (i == 0) box = BSE::CRect(v.x, v.y, v.x, v.y);
    box = {std::min(box.x1, v.x), std::min(box.y1, v.y), std::max(box.x2, v.x), std::max(box.y2, v.y)};
  }
  return box;
}

}  // namespace

// outEvenOdd tells how to fill the result: by the rule of a as long as its own outline is kept or
// clamped, by even-odd for polygons from Clipper. Only the latter are widened by delta.
bool CPathIntersector::Intersect(IVertexSource& a, bool evenOddA, IVertexSource& b, bool evenOddB, CPathStream& out,
                                 bool* outEvenOdd, double delta) {
  constexpr double close = 1e-6;
  *outEvenOdd = evenOddA;
  std::vector<SVertex> subject = Record(a), clip = Record(b);
  BSE::CRect boxA = GetBox(subject), boxB = GetBox(clip), rect;
  // Boxes that touch, or are less than 1e-6 apart, still go on. An empty intersection counts as
  // success.
  if (subject.empty() || clip.empty() || boxA.x1 - close >= boxB.x2 || boxA.y1 - close >= boxB.y2 ||
      boxB.x1 >= boxA.x2 + close || boxB.y1 >= boxA.y2 + close) {
    out.Clear();
    return true;
  }
  BSE::CPath clipPath;
  clipPath.GetVertices() = clip;
  if (IsUprightRect(clipPath, rect)) {
    // The tolerance lets a path that exceeds the rectangle by mere rounding pass unchanged.
    bool contained = rect.x1 <= boxA.x1 + close && rect.y1 <= boxA.y1 + close && rect.x2 >= boxA.x2 - close &&
                     rect.y2 >= boxA.y2 - close;
    contained ? out.Assign(a) : ClipToRect(a, rect, out);
    return true;
  }

  // Both paths need the same scale to share one grid. If the largest coordinate is 1000, it maps
  // to 2^29 with a scale of about 536,871. The tiny lower bound avoids a division by zero when all
  // coordinates are 0.
  double scale = kLargest / std::max({GetLargest(subject), GetLargest(clip), 1e-200});
  ClipperLib::Paths result;
  bool done = Try([&] {
    ClipperLib::Clipper clipper;
    clipper.AddPaths(ToPolygons(subject, scale), ClipperLib::ptSubject, true);
    clipper.AddPaths(ToPolygons(clip, scale), ClipperLib::ptClip, true);
    if (!clipper.Execute(ClipperLib::ctIntersection, result, evenOddA ? ClipperLib::pftEvenOdd : ClipperLib::pftNonZero,
                         evenOddB ? ClipperLib::pftEvenOdd : ClipperLib::pftNonZero))
      return false;
    // The polygons are still in Clipper's units here, so delta must be scaled like them.
    if (delta > 0) {
      ClipperLib::ClipperOffset offset(2.0, 0.25);
      offset.AddPaths(result, ClipperLib::jtSquare, ClipperLib::etClosedPolygon);
      offset.Execute(result, delta * scale);
    }
    return true;
  });
  if (!done) return false;
  FromPolygons(result, scale, out);
  *outEvenOdd = true;
  return true;
}

bool CPathIntersector::Inflate(IVertexSource& a, bool evenOdd, CPathStream& out, double delta) {
  std::vector<SVertex> vertices = Record(a);
  // Steps of 1/256 are used until a coordinate exceeds 2^29 / 256 = 2,097,152; beyond that the
  // scale shrinks to stay within Clipper's range.
  double scale = std::min(256.0, kLargest / std::max(GetLargest(vertices), 1e-200));
  ClipperLib::Paths result;
  bool done = Try([&] {
    // What overlaps itself would grow inwards too.
    ClipperLib::SimplifyPolygons(ToPolygons(vertices, scale), result,
                                 evenOdd ? ClipperLib::pftEvenOdd : ClipperLib::pftNonZero);
    ClipperLib::ClipperOffset offset(2.0, 0.25);
    offset.AddPaths(result, ClipperLib::jtMiter, ClipperLib::etClosedPolygon);
    offset.Execute(result, delta * scale);
    return true;
  });
  if (done) FromPolygons(result, scale, out);
  return done;
}

// Each point outside moves to the nearest one on the border. That keeps the winding number of every point within: on
// its way to the border a line never passes them.
void CPathIntersector::ClipToRect(IVertexSource& path, const BSE::CRect& rect, CPathStream& out) {
  std::vector<SVertex> vertices = Record(path);
  out.Clear();
  auto add = [&](double x, double y, bool first) {
    // std::clamp needs ordered bounds, so the rectangle must have x1 <= x2 and y1 <= y2.
    x = std::clamp(x, rect.x1, rect.x2);
    y = std::clamp(y, rect.y1, rect.y2);
    if (first) return out.MoveTo(x, y);
    const SVertex& last = out.GetVertices().back();
    // Many outside points end up at the same corner; repeating it would only add lines of no
    // length.
    if (last.x != x || last.y != y) out.LineTo(x, y);
  };
  auto line = [&](const SVertex& from, const SVertex& to) {
    // The border lines cut it into pieces that each move as a whole. The cuts are kept in the order in which they are
    // met.
    double cuts[4];
    int n = 0;
    auto cut = [&](double a, double b, double side) {
      // Both ends on the same side means no cut, and it also rules out a == b, so the division is
      // sound. From -10 to 30 with the side at 0, t is 10 / 40 = 0.25.
      if ((a < side) == (b < side)) return;
      double t = (side - a) / (b - a);
      int at = n++;
      for (; at > 0 && cuts[at - 1] > t; --at) cuts[at] = cuts[at - 1];
      cuts[at] = t;
    };
    cut(from.x, to.x, rect.x1);
    cut(from.x, to.x, rect.x2);
    cut(from.y, to.y, rect.y1);
    cut(from.y, to.y, rect.y2);
    // Clamping the ends alone would cut corners. In a rectangle from 0 to 10, the line from (-5,
    // 5) to (5, 15) has its cuts at t = 0.5, in (0, 10), so it goes round by that corner instead
    // of straight from (0, 5) to (5, 10).
    for (int i = 0; i < n; ++i) add(from.x + cuts[i] * (to.x - from.x), from.y + cuts[i] * (to.y - from.y), false);
    add(to.x, to.y, false);
  };
  for (size_t i = 0, start = 0; i < vertices.size(); ++i) {
    const SVertex& v = vertices[i];
    if (i == 0 || IsMove(v)) {
      start = i;
      add(v.x, v.y, true);
    } else {
      line(vertices[i - 1], v);
    }
    bool ends = i + 1 == vertices.size() || IsMove(vertices[i + 1]);
    if (!ends) continue;
    // The closing side is drawn explicitly because it needs cuts like any other; ClosePath alone
    // would join the clamped ends directly.
    line(v, vertices[start]);
    out.ClosePath();
  }
  // A subpath that never came in leaves a line along the border.
  BSE::CRect box;
  out.GetBoundingBox(box, nullptr);
  if (box.IsEmpty()) out.Clear();
}

}  // namespace REN
