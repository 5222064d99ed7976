// Shapes are held against brute force: a point test for many points in each pixel.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "render/path/curve_converter.h"
#include "render/path/dash_converter.h"
#include "render/path/path_intersector.h"
#include "render/path/stroke_converter.h"
#include "render/raster/clip_path.h"
#include "render/raster/rasterizer.h"
#include "render/raster/test_canvas.h"

namespace REN {
namespace {

// Draws small shapes into a grid of 48 by 48 coverages and holds them against point samples, areas
// known from geometry or single pixels. Rasterize fills the grid; ExpectLike compares it with
// Sample, which counts windings with code of its own and shares nothing with the rasterizer's
// sums. Tests of dashes and curves look at the vertices of the converters instead, and those of
// large surfaces or of the threshold drive a CRasterizer themselves.
constexpr int Size = 48;

// Indexed by row first, with 1 for a full pixel. It starts at 0 because the rasterizer emits no
// spans for what is not covered.
struct SCoverage {
  double pixels[Size][Size] = {};
};

SCoverage Rasterize(IVertexSource& path, bool evenOdd, const CClipPath* clip = nullptr) {
  SCoverage result;
  CRasterizer rasterizer;
  rasterizer.SetSize(Size, Size);
  rasterizer.SetEvenOdd(evenOdd);
  rasterizer.SetClip(clip);
  // Size and clip must be set by now, since AddPath cuts the edges to them. When nothing is left
  // it returns false and the sweep emits nothing.
  rasterizer.AddPath(path);
  rasterizer.Sweep([&](int y, const SSpan& span) {
    // A span has either a mask with a byte for each pixel or one coverage for all of them. Adding
    // instead of assigning makes a pixel that is emitted twice stand out.
    for (int i = 0; i < span.length; ++i)
      result.pixels[y][span.x + i] += (span.mask ? span.mask[i] : span.coverage) / 255.0;
  });
  return result;
}

// Counts the edges that cross the height of the point to its left, +1 for rising y and -1 for
// falling. Each vertex is taken as a corner, so the path may hold no curves, and it must begin
// with a move.
int GetWinding(const BSE::CPath& path, double px, double py) {
  int winding = 0;
  const auto& v = path.GetVertices();
  size_t start = 0;
  auto line = [&](const SVertex& a, const SVertex& b) {
    // One end belongs to the edge and the other does not, so a corner shared by two edges is not
    // counted twice. Level edges drop out here, before the division by their height.
    if ((a.y <= py) == (b.y <= py)) return;
    double x = a.x + (py - a.y) * (b.x - a.x) / (b.y - a.y);
    if (x < px) winding += a.y < b.y ? 1 : -1;
  };
  for (size_t i = 0; i < v.size(); ++i) {
    if (IsMove(v[i]))
      start = i;
    else
      line(v[i - 1], v[i]);
    // Fills close open subpaths, hence the line back to the start. Where the path is there
    // already, the line has no height and counts nothing.
    if (i + 1 == v.size() || IsMove(v[i + 1])) line(v[i], v[start]);
  }
  return winding;
}

// The share of 256 points, at the centers of a 16 by 16 grid in the pixel, that lie in both path
// and clip. For even-odd, winding & 1 also works for negative windings: -1 & 1 is 1.
double Sample(const BSE::CPath& path, bool evenOdd, int x, int y, const BSE::CRect& clip) {
  constexpr int n = 16;
  int hits = 0;
  for (int i = 0; i < n * n; ++i) {
    BSE::CPoint p{x + (i % n + 0.5) / n, y + (i / n + 0.5) / n};
    int winding = GetWinding(path, p.x, p.y);
    hits += clip.Contains(p) && (evenOdd ? winding & 1 : winding != 0);
  }
  return double(hits) / (n * n);
}

// Where edges of both directions cross within a pixel, the area under a nonzero rule is not what is accumulated: only
// the mean and the pixels that no two edges share are exact.
void ExpectLike(const SCoverage& coverage, const BSE::CPath& path, bool evenOdd, const BSE::CRect& clip,
                const char* what) {
  double sum = 0;
  int far = 0;
  for (int y = 0; y < Size; ++y) {
    for (int x = 0; x < Size; ++x) {
      double error = std::fabs(coverage.pixels[y][x] - Sample(path, evenOdd, x, y, clip));
      sum += error;
      far += error > 0.08;
    }
  }
  // The mean catches small errors all over, as 0.004 allows a sum of about 9 for the 2304 pixels.
  // The count below catches a few pixels that are badly wrong.
  EXPECT_LT(sum / (Size * Size), 0.004) << what;
  EXPECT_LT(far, 12) << what;
}

// Six random corners, so the sides may cross. A seed gives the same polygon again within a build,
// which lets a failure be repeated.
CPathStream MakePolygon(unsigned seed, double low, double high) {
  std::mt19937 random(seed);
  std::uniform_real_distribution<double> position(low, high);
  CPathStream path;
  path.MoveTo(position(random), position(random));
  for (int i = 0; i < 5; ++i) path.LineTo(position(random), position(random));
  path.ClosePath();
  return path;
}

const BSE::CRect All(0, 0, Size, Size);

TEST(Raster, PolygonsCoverWhatPointTestsSay) {
  // Seeds 0, 3, 6 and 9 range from -60 to 100, the others stay within the surface.
  for (unsigned seed = 0; seed < 12; ++seed) {
    // Some reach far outside: what lies left of the surface still counts for the winding.
    CPathStream path = MakePolygon(seed, seed % 3 == 0 ? -60 : 2, seed % 3 == 0 ? 100 : 46);
    for (bool evenOdd : {false, true}) ExpectLike(Rasterize(path, evenOdd), path, evenOdd, All, "polygon");
  }
}

TEST(Raster, RectanglesAreExact) {
  struct {
    double x1, y1, x2, y2;
    int x, y;
    double coverage;
  } cases[] = {
      {10, 10, 11, 11, 10, 10, 1},
      {10.5, 10, 11.5, 11, 10, 10, 0.5},
      {10.5, 10, 11.5, 11, 11, 10, 0.5},
      {10.25, 10.5, 10.5, 30, 10, 10, 0.125},
      {-1e300, -1e300, 1e300, 1e300, 47, 47, 1},
      {47.5, 0, 90, 90, 47, 20, 0.5},
  };
  for (const auto& c : cases) {
    CPathStream path;
    path.AddRect(c.x1, c.y1, c.x2 - c.x1, c.y2 - c.y1);
    // The tolerance leaves room for steps of 1/255: half a pixel is stored as 128, which reads
    // back as 0.502.
    EXPECT_NEAR(Rasterize(path, false).pixels[c.y][c.x], c.coverage, 0.006) << c.x1;
  }
}

TEST(Raster, WildCoordinatesAreHarmless) {
  // Nothing is expected of the result here, just that the calls return. The rasterizer skips
  // vertices that are not finite and brings the others to within 1e12.
  for (double wild : {1e300, -1e300, 1e12, std::nan(""), double(INFINITY)}) {
    CPathStream path;
    path.MoveTo(5, 5);
    path.LineTo(wild, 20);
    path.Bezier3To(3, wild, wild, -wild, 20, 40);
    path.LineTo(30, 3);
    path.ClosePath();
    Rasterize(path, false);
    Rasterize(path, true);
  }
  // A huge triangle still covers exactly its half.
  CPathStream path;
  // In 1/256 pixel, 1e8 does not fit into 32 bits, so this holds only if lines are cut to the
  // surface before they are converted. The area is where y > x: row 30, column 10 is inside and
  // row 10, column 10 is halved by the diagonal.
  path.MoveTo(-1e8, -1e8);
  path.LineTo(1e8, 1e8);
  path.LineTo(-1e8, 1e8);
  SCoverage coverage = Rasterize(path, false);
  EXPECT_NEAR(coverage.pixels[30][10], 1, 0.01);
  EXPECT_NEAR(coverage.pixels[10][10], 0.5, 0.01);
  EXPECT_NEAR(coverage.pixels[10][30], 0, 0.01);
}

TEST(Raster, ClipsCutExactly) {
  auto all = CClipPath::Create(All);
  BSE::CRect window(7.25, 9.5, 31.75, 40.125);
  auto rect = all->Intersect(window);
  // A rectangle just narrows the limits of the rasterizer, while the diamond below makes it
  // multiply spans with those of the clip. Both ways need a test.
  ASSERT_TRUE(rect->IsRectangle());
  CPathStream diamond;
  diamond.MoveTo(24, 4), diamond.LineTo(44, 24), diamond.LineTo(24, 44), diamond.LineTo(4, 24), diamond.ClosePath();
  auto shape = all->Intersect(diamond, false);
  ASSERT_FALSE(shape->IsRectangle());
  for (unsigned seed = 0; seed < 6; ++seed) {
    CPathStream path = MakePolygon(seed, -10, 60);
    ExpectLike(Rasterize(path, false, rect), path, false, window, "rectangle");

    CPathStream clipped;
    // Cutting the geometry first has to give the same picture as clipping while rasterizing.
    CPathIntersector::ClipToRect(path, window, clipped);
    ExpectLike(Rasterize(clipped, false), path, false, window, "geometry");

    // Through a shape, the coverage of both is multiplied.
    SCoverage both = Rasterize(path, false, shape), first = Rasterize(path, false), second = Rasterize(diamond, false);
    for (int y = 0; y < Size; ++y)
      for (int x = 0; x < Size; ++x) ASSERT_NEAR(both.pixels[y][x], first.pixels[y][x] * second.pixels[y][x], 0.01);
  }
  EXPECT_TRUE(rect->Intersect(BSE::CRect(40, 0, 50, 10))->IsEmpty());
  // Compares pointers: a clip that lies within the new rectangle is returned itself, not as a
  // copy.
  EXPECT_EQ(rect->Intersect(All).Get(), rect.Get());
}

TEST(Raster, GeneralIntersectionAndGrowth) {
  CPathStream square, triangle, result;
  square.AddRect(10, 10, 20, 20);
  triangle.MoveTo(5, 5), triangle.LineTo(45, 5), triangle.LineTo(5, 45), triangle.ClosePath();
  // Intersect also says by which rule its result is to be filled, so the flag has to go on to
  // Rasterize.
  bool evenOdd = false;
  ASSERT_TRUE(CPathIntersector::Intersect(square, false, triangle, false, result, &evenOdd));
  SCoverage coverage = Rasterize(result, evenOdd);
  // The triangle is where x + y < 50. Pixel 12, 12 lies in both shapes, pixel 28, 28 just in the
  // square.
  EXPECT_NEAR(coverage.pixels[12][12], 1, 0.01);
  EXPECT_NEAR(coverage.pixels[28][28], 0, 0.01);
  ASSERT_TRUE(CPathIntersector::Inflate(square, false, result, 0.5));
  coverage = Rasterize(result, false);
  EXPECT_NEAR(coverage.pixels[20][9], 0.5, 0.01);
  // The corner grows by 0.5 both ways and stays square, 0.5 * 0.5. A round one would give about
  // 0.2.
  EXPECT_NEAR(coverage.pixels[9][9], 0.25, 0.01);
}

double GetArea(const SCoverage& coverage) {
  double sum = 0;
  for (const auto& row : coverage.pixels)
    for (double pixel : row) sum += pixel;
  return sum;
}

TEST(Raster, StrokesHaveTheirArea) {
  constexpr double pi = 3.14159265;
  // Caps are 0 butt, 1 round, 2 square; joins 0 miter, 1 round, 2 bevel. The arms overlap in a
  // square of 3 by 3 inside the corner, and a miter adds as much outside, so the area stays 240. A
  // bevel adds half of that, a round join a quarter of a circle of radius 3.
  struct {
    int cap, join;
    bool closed;
    double area;
  } cases[] = {
      // A corner of 90 degrees with arms of 20 and a width of 6.
      {0, 0, false, 2 * 20 * 6},
      {0, 2, false, 2 * 20 * 6 - 4.5},
      {0, 1, false, 2 * 20 * 6 - 9 + 9 * pi / 4},
      {2, 0, false, 2 * 20 * 6 + 2 * 3 * 6},
      {1, 0, false, 2 * 20 * 6 + 9 * pi},
      {0, 0, true, 26 * 26 - 14 * 14},
  };
  for (const auto& c : cases) {
    CPathStream path;
    path.MoveTo(12, 32), path.LineTo(12, 12), path.LineTo(32, 12);
    if (c.closed) path.LineTo(32, 32), path.ClosePath();
    CStrokeConverter stroke(&path, 1);
    stroke.SetLineWidth(6);
    stroke.SetLineCap(c.cap);
    stroke.SetLineJoin(c.join);
    EXPECT_NEAR(GetArea(Rasterize(stroke, false)), c.area, c.area * 0.005) << c.cap << c.join << c.closed;
  }
}

// Small circles with a thick pen: every segment is shorter than the pen is wide, and still nothing may cancel.
TEST(Raster, TightCurvesStayFilled) {
  CPathStream path;
  path.MoveTo(24, 24);
  path.Bezier3To(34, 24, 34, 27, 24, 27);
  CCurveConverter curve(&path, 0.02);
  CStrokeConverter stroke(&curve, 1);
  stroke.SetLineWidth(16);
  stroke.SetLineJoin(1);
  SCoverage coverage = Rasterize(stroke, false);
  // Column 28 lies well within 8 of the curve in these rows. Parts of the outline with opposite
  // windings would leave holes here.
  for (int y = 20; y < 32; ++y) EXPECT_NEAR(coverage.pixels[y][28], 1, 0.01) << y;
}

// The line is level and starts at 0, so the x of the vertices are the distances at which dashes
// start and end, in turns.
std::vector<double> GetDashes(const std::vector<double>& pattern, double phase, double length) {
  CPathStream path;
  path.MoveTo(0, 0), path.LineTo(length, 0);
  CDashConverter dash(&path, 1);
  dash.SetDash(pattern.data(), static_cast<unsigned>(pattern.size()), phase);
  dash.Rewind();
  std::vector<double> x;
  SVertex vertex;
  while (dash.GetVertex(vertex)) x.push_back(vertex.x);
  return x;
}

TEST(Raster, DashesFollowThePattern) {
  using V = std::vector<double>;
  // A single number serves as dash and gap. Phases 4 and -1 are the same for a period of 5: 1 of
  // the gap is left, so the first dash starts at 1. Dashes of 0.2 merge into one line, and those
  // of 0 become 1 long without a change of the period. 1e18 is a multiple of 5 and acts like 0.
  struct {
    V pattern;
    double phase;
    V expected;
  } cases[] = {
      {{3, 2}, 0, {0, 3, 5, 8}},    {{3}, 0, {0, 3, 6, 9}},   {{3, 2}, 4, {1, 4, 6, 9}},
      {{3, 2}, -1, {1, 4, 6, 9}},   {{0.2, 0.2}, 0, {0, 10}}, {{0, 3}, 0, {0, 1, 3, 4, 6, 7, 9, 10}},
      {{3, 2}, 1e18, {0, 3, 5, 8}},
  };
  for (const auto& c : cases) {
    V x = GetDashes(c.pattern, c.phase, 10);
    ASSERT_EQ(x.size(), c.expected.size()) << c.pattern[0] << ' ' << c.phase;
    for (size_t i = 0; i < x.size(); ++i) EXPECT_NEAR(x[i], c.expected[i], 1e-9);
  }
  // Taken literally, this would be 5e14 dashes, so their number has to be bounded.
  EXPECT_LT(GetDashes({1, 1}, 1e300, 1e15).size(), 500'000u);
}

TEST(Raster, DashRunsThroughTheStartOfAClosedPath) {
  CPathStream path;
  path.AddRect(10, 10, 10, 10);
  CDashConverter dash(&path, 1);
  const double pattern[] = {6, 2};
  dash.SetDash(pattern, 2, 3);  // dashes of 3, then 6 ..., the last one ends at the start
  CPathStream result(dash);
  // Neither a subpath begins at the corner nor does one end there.
  int moves = 0;
  for (const SVertex& v : result.GetVertices()) {
    if (v.command != SVertex::Move) continue;
    ++moves;
    EXPECT_FALSE(v.x == 10 && v.y == 10);
  }
  // Along the outline of 40, dashes start at 5, 13, 21, 29 and 37. The last has 3 left at the
  // corner and goes on into the first 3 of the outline, so they are one subpath.
  EXPECT_EQ(moves, 5);
}

TEST(Raster, OnlyVisibleDashesOfALongLineAreMade) {
  CPathStream path;
  path.MoveTo(-1e9, 5), path.LineTo(1e15, 5);
  CDashConverter dash(&path, 1);
  const double pattern[] = {6, 4};
  dash.SetDash(pattern, 2, 0);
  // The line has room for some 1e14 dashes. Its start is a multiple of the period of 10, so dashes
  // begin at 0, 10 and 20, and the area cuts the first to 2 and the last to 24.
  dash.SetVisibleArea(BSE::CRect(2, 0, 24, 10));
  std::vector<double> x;
  CPathStream dashes(dash);
  // Near 1e15 a double has steps of 0.125, so the ends are compared as whole numbers.
  for (const SVertex& vertex : dashes.GetVertices()) x.push_back(std::round(vertex.x));
  EXPECT_EQ(x, (std::vector<double>{2, 6, 10, 16, 20, 24}));
}

// With round joins and caps a stroke is everything within half its width of the line.
TEST(Raster, RoundStrokesCoverWhatLiesNearTheLine) {
  // The nearest point of the segment, with t held to 0 to 1 so that beyond an end the end itself
  // counts. The points must differ, as the squared length is the divisor.
  auto distance = [](const SVertex& a, const SVertex& b, double x, double y) {
    const double dx = b.x - a.x, dy = b.y - a.y;
    const double t = std::clamp(((x - a.x) * dx + (y - a.y) * dy) / (dx * dx + dy * dy), 0.0, 1.0);
    return std::hypot(a.x + t * dx - x, a.y + t * dy - y);
  };
  for (unsigned seed = 0; seed < 40; ++seed) {
    const double spread = seed % 2 ? 3 : 16, half = 1 + seed % 7;  // segments shorter and longer than the pen is wide
    CPathStream path = MakePolygon(seed, 24 - spread, 24 + spread);
    CStrokeConverter stroke(&path, 1);
    stroke.SetLineWidth(2 * half);
    stroke.SetLineJoin(CStrokeConverter::RoundJoin);
    const SCoverage coverage = Rasterize(stroke, false);
    const auto& v = path.GetVertices();
    for (int i = 0; i < Size * Size; ++i) {
      const int x = i % Size, y = i / Size;
      double nearest = Size;
      for (size_t k = 0; k < v.size(); ++k)
        nearest = std::min(nearest, distance(v[k], v[(k + 1) % v.size()], x + 0.5, y + 0.5));
      // The center of a pixel is at most 0.71 from its corners, so beyond 0.8 from the border a
      // pixel is fully in or out, and 0 or 1 can be expected.
      if (std::fabs(nearest - half) < 0.8) continue;
      ASSERT_NEAR(coverage.pixels[y][x], nearest < half, 0.01) << "seed " << seed << " at " << x << ", " << y;
    }
  }
}

TEST(Raster, MiterLimitDecidesBetweenPointAndBevel) {
  for (double limit : {1.4, 1.42}) {
    CPathStream path;
    path.MoveTo(12, 32), path.LineTo(12, 12), path.LineTo(32, 12);
    CStrokeConverter stroke(&path, 1);
    stroke.SetLineWidth(8);
    stroke.SetMiterLimit(limit);
    // At 90 degrees a miter is sqrt(2) = 1.414 times as long as the line is wide, between the two
    // limits. Its point is at (8, 8), so that pixel is full with the miter; a bevel from (8, 12)
    // to (12, 8) leaves it empty.
    EXPECT_EQ(Rasterize(stroke, false).pixels[8][8], limit > std::sqrt(2.0)) << limit;
  }
}

TEST(Raster, SubpathsWithoutLengthShowOnlyRoundCaps) {
  for (unsigned cap : {0, 1, 2}) {
    CPathStream path;
    path.MoveTo(10, 10), path.LineTo(10, 10);
    path.MoveTo(30, 10), path.ClosePath();
    path.MoveTo(30, 30);  // no subpath at all
    CStrokeConverter stroke(&path, 1);
    stroke.SetLineWidth(10);
    stroke.SetLineCap(cap);
    // Two dots of radius 5 for the first two subpaths. Square caps show nothing, as there is no
    // direction to turn them to.
    EXPECT_NEAR(GetArea(Rasterize(stroke, false)), cap == 1 ? 2 * 25 * 3.1416 : 0, 2) << cap;
  }
}

TEST(Raster, CurvesKeepTheirToleranceAtAnyScale) {
  for (double radius : {0.4, 400.0}) {
    CPathStream circle = MakeCircle(0, 0, radius);
    // The tolerance grows with the radius, so both circles need about 50 chords, and the limit of
    // 80 holds for either.
    CCurveConverter curve(&circle, radius / 500);
    const std::vector<SVertex> v = CPathStream(curve).GetVertices();
    EXPECT_LT(v.size(), 80u);
    EXPECT_TRUE(ClosesSubpath(v.back()));
    // The middle of a chord is where it is farthest from the circle. The center is the origin, so
    // its distance from there can be compared with the radius.
    for (size_t i = 1; i < v.size(); ++i)
      EXPECT_NEAR(std::hypot(v[i].x + v[i - 1].x, v[i].y + v[i - 1].y) / 2, radius, radius / 500);
  }
}

// Wide enough for several bands and words of groups, which the small cases above never reach.
TEST(Raster, LargeShapesHaveTheirArea) {
  CRasterizer rasterizer;
  rasterizer.SetSize(5000, 4000);
  CPathStream ring = MakeCircle(2500.3, 2000.7, 1900), hole = MakeCircle(2600, 2000, 1000);
  // The hole lies wholly within the ring, so even-odd takes it out whichever way it runs. Rows of
  // some 3,800 cells give bands of 4 rows, about 950 of them, and 8 words of groups for each row.
  ring.Append(hole);
  rasterizer.SetEvenOdd(true);
  ASSERT_TRUE(rasterizer.AddPath(ring));
  double area = 0;
  rasterizer.Sweep([&](int, const SSpan& span) {
    for (int i = 0; i < span.length; ++i) area += (span.mask ? span.mask[i] : span.coverage) / 255.0;
  });
  EXPECT_NEAR(area / (1900 * 1900 - 1000 * 1000), 3.1416, 0.001);
}

TEST(Raster, WithoutAntiAliasingTheThresholdDecides) {
  CRasterizer rasterizer;
  rasterizer.SetSize(200, 1);
  rasterizer.SetAntiAliasing(false);
  // A pixel counts from about a quarter of coverage: 0.24 is dropped and 0.26 is filled. The
  // widths lie on both sides of NarrowRect, so spans with and without a mask are tested.
  for (double right : {20.24, 20.26, 150.24, 150.26}) {
    int pixels = 0;
    rasterizer.AddRect(BSE::CRect(10, 0, right, 1));
    rasterizer.Sweep([&](int, const SSpan& span) {
      for (int i = 0; i < span.length; ++i) pixels += span.mask ? span.mask[i] : span.coverage;
    });
    EXPECT_EQ(pixels, 255 * int(right - 10 + 0.75)) << right;
  }
}

TEST(Raster, FillsWithoutAreaAreWidened) {
  CPathStream line, flatRect, rect;
  line.MoveTo(10, 10), line.LineTo(30, 10);
  flatRect.AddRect(10, 10, 20, 0);
  rect.AddRect(10, 10, 20, 2);
  // The line of 20 becomes 0.5 wide, the flat rectangle 0.25, and the one that has an area keeps
  // its 20 * 2.
  for (auto [path, area] : {std::pair(&line, 10), std::pair(&flatRect, 5), std::pair(&rect, 40)}) {
    CInflatePath widened(*path, 0.25, false);
    EXPECT_NEAR(GetArea(Rasterize(widened, false)), area, 0.1);
  }
}

TEST(Raster, FillPathsAreClosedAndCanBeTakenApart) {
  BSE::CPath path;
  for (double x : {0, 10}) path.MoveTo(x, 0), path.LineTo(x + 5, 0), path.LineTo(x, 5);
  path.MoveTo(30, 30);
  CFillPath closed(path);
  CSubPaths parts(closed);
  // The lone move at the end has nothing to fill and must not count as a third part.
  ASSERT_EQ(parts.GetCount(), 2);
  for (int i : {0, 1}) EXPECT_TRUE(ClosesSubpath(parts[i].GetVertices().back()));
}

}  // namespace
}  // namespace REN
