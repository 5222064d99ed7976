#include "render/path/path_intersector.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <new>

#include "bse/memory.h"
#include "render/path/clipper_library.h"

namespace REN {
namespace {

// Clipper multiplies in 64 bits as long as coordinates stay below 2^30: for a page that leaves 1/16,384 pixel.
constexpr double Largest = 1 << 29;

// Clipper throws its own exceptions; whatever it refuses is a failure like any other.
template <class Operation>
bool Try(Operation&& operation) {
  try {
    return operation();
  } catch (const std::bad_alloc&) {
    BSE::ThrowOutOfMemory();
  } catch (const std::exception&) {
    return false;
  }
}

// The moves and lines that are numbers.
BSE::CPath Record(IVertexSource& source) {
  CPathStream path(source);
  std::erase_if(path.GetVertices(), [](const SVertex& v) { return IsCurvePoint(v) || !IsFinite(v); });
  return path;
}

BSE::CRect GetBox(const BSE::CPath& path) {
  BSE::CRect box;
  path.GetBoundingBox(box, nullptr);
  return box;
}

// The largest scale at which Clipper can take what lies in the box, and `margin` around it.
double GetScale(const BSE::CRect& box, double margin) {
  return Largest / (std::max({-box.x1, -box.y1, box.x2, box.y2, 1e-200}) + std::fabs(margin));
}

ClipperLib::PolyFillType ToFillType(bool evenOdd) { return evenOdd ? ClipperLib::pftEvenOdd : ClipperLib::pftNonZero; }

CPolygons ToPolygons(const BSE::CPath& path, double scale) {
  CPolygons paths;
  for (const SVertex& v : path.GetVertices()) {
    if (paths.empty() || IsMove(v)) paths.emplace_back();
    paths.back().emplace_back(std::llround(v.x * scale), std::llround(v.y * scale));
  }
  return paths;
}

void FromPolygons(const CPolygons& paths, double scale, CPathStream& out) {
  out.Clear();
  for (const CPolygon& path : paths) {
    for (size_t i = 0; i < path.size(); ++i) {
      double x = double(path[i].X) / scale, y = double(path[i].Y) / scale;
      if (i == 0)
        out.MoveTo(x, y);
      else
        out.LineTo(x, y);
    }
    if (!path.empty()) out.ClosePath();
  }
}

BSE::CPoint MoveInto(const BSE::CRect& rect, double x, double y) {
  return {std::clamp(x, rect.x1, rect.x2), std::clamp(y, rect.y1, rect.y2)};
}

// The rectangle's sides cut a line into pieces, each of which moves into it as a whole.
void AddLineWithin(const BSE::CRect& rect, const SVertex& from, const SVertex& to, CPathStream& out) {
  auto cut = [](double a, double b, double side) { return (a < side) == (b < side) ? 1 : (side - a) / (b - a); };
  std::array cuts{cut(from.x, to.x, rect.x1), cut(from.x, to.x, rect.x2), cut(from.y, to.y, rect.y1),
                  cut(from.y, to.y, rect.y2), 1.0};
  std::ranges::sort(cuts);
  for (double t : cuts) {
    const BSE::CPoint point = MoveInto(rect, std::lerp(from.x, to.x, t), std::lerp(from.y, to.y, t));
    const SVertex& last = out.GetVertices().back();
    if (last.x != point.x || last.y != point.y) out.LineTo(point.x, point.y);
  }
}

}  // namespace

bool CPathIntersector::Intersect(IVertexSource& a, bool evenOddA, IVertexSource& b, bool evenOddB, CPathStream& out,
                                 bool* outEvenOdd, double delta) {
  constexpr double Nearness = 1e-6;
  *outEvenOdd = evenOddA;
  const BSE::CPath subject = Record(a), clip = Record(b);
  const BSE::CRect boxA = GetBox(subject), boxB = GetBox(clip);
  if (BSE::CRect rect; IsUprightRect(clip, rect)) {
    const BSE::CRect loose(rect.x1 - Nearness, rect.y1 - Nearness, rect.x2 + Nearness, rect.y2 + Nearness);
    const bool holdsAll = loose.Contains({boxA.x1, boxA.y1}) && loose.Contains({boxA.x2, boxA.y2});
    if (holdsAll)
      out.Assign(a);
    else
      ClipToRect(a, rect, out);
    return true;
  }
  if (boxA.Intersect(boxB).IsEmpty()) {
    out.Clear();
    return true;
  }
  return Try([&] {
    const double scale = GetScale(boxA.Union(boxB), delta);
    CPolygons result;
    if (!Clipper().Intersect(ToPolygons(subject, scale), ToFillType(evenOddA), ToPolygons(clip, scale),
                             ToFillType(evenOddB), result))
      return false;
    if (delta > 0) Clipper().Grow(result, ClipperLib::jtSquare, delta * scale);
    FromPolygons(result, scale, out);
    *outEvenOdd = true;
    return true;
  });
}

bool CPathIntersector::Inflate(IVertexSource& a, bool evenOdd, CPathStream& out, double delta) {
  constexpr double UsualScale = 256;
  const BSE::CPath path = Record(a);
  const double scale = std::min(UsualScale, GetScale(GetBox(path), delta));
  return Try([&] {
    // What overlaps itself would grow inwards too.
    CPolygons result;
    Clipper().Simplify(ToPolygons(path, scale), result, ToFillType(evenOdd));
    Clipper().Grow(result, ClipperLib::jtMiter, delta * scale);
    FromPolygons(result, scale, out);
    return true;
  });
}

// Each point outside moves to the nearest one on the border. That keeps the winding number of every point within: on
// its way to the border a line never passes them.
void CPathIntersector::ClipToRect(IVertexSource& path, const BSE::CRect& rect, CPathStream& out) {
  CPathStream recording(Record(path));
  CSubPaths subpaths(recording);
  out.Clear();
  for (int i = 0; i < subpaths.GetCount(); ++i) {
    const std::vector<SVertex>& v = subpaths[i].GetVertices();
    const BSE::CPoint start = MoveInto(rect, v[0].x, v[0].y);
    out.MoveTo(start.x, start.y);
    for (size_t k = 0; k < v.size(); ++k) AddLineWithin(rect, v[k], v[(k + 1) % v.size()], out);
    out.ClosePath();
  }
  // A subpath that never came in leaves a line along the border.
  if (GetBox(out).IsEmpty()) out.Clear();
}

}  // namespace REN
