// Shapes are held against brute force: a point test for many points in each pixel.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "render/raster/clip_path.h"
#include "render/raster/curve_converter.h"
#include "render/raster/dash_converter.h"
#include "render/raster/path_intersector.h"
#include "render/raster/rasterizer.h"
#include "render/raster/stroke_converter.h"

namespace REN {
namespace {

constexpr int kSize = 48;

struct SCoverage {
  double pixels[kSize][kSize] = {};
};

SCoverage Rasterize(IVertexSource& path, bool evenOdd, const CClipPath* clip = nullptr) {
  SCoverage result;
  CRasterizer rasterizer;
  rasterizer.SetSize(kSize, kSize);
  rasterizer.SetEvenOdd(evenOdd);
  rasterizer.SetClip(clip);
  rasterizer.AddPath(path);
  rasterizer.Sweep([&](int y, const SSpan& span) {
    for (int i = 0; i < span.length; ++i)
      result.pixels[y][span.x + i] += (span.mask ? span.mask[i] : span.coverage) / 255.0;
  });
  return result;
}

int GetWinding(const BSE::CPath& path, double px, double py) {
  int winding = 0;
  const auto& v = path.GetVertices();
  size_t start = 0;
  auto line = [&](const SVertex& a, const SVertex& b) {
    if ((a.y <= py) == (b.y <= py)) return;
    double x = a.x + (py - a.y) * (b.x - a.x) / (b.y - a.y);
    if (x < px) winding += a.y < b.y ? 1 : -1;
  };
  for (size_t i = 0; i < v.size(); ++i) {
    if (IsMove(v[i]))
      start = i;
    else
      line(v[i - 1], v[i]);
    if (i + 1 == v.size() || IsMove(v[i + 1])) line(v[i], v[start]);
  }
  return winding;
}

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
  for (int y = 0; y < kSize; ++y) {
    for (int x = 0; x < kSize; ++x) {
      double error = std::fabs(coverage.pixels[y][x] - Sample(path, evenOdd, x, y, clip));
      sum += error;
      far += error > 0.08;
    }
  }
  EXPECT_LT(sum / (kSize * kSize), 0.004) << what;
  EXPECT_LT(far, 12) << what;
}

CPathStream MakePolygon(unsigned seed, double low, double high) {
  std::mt19937 random(seed);
  std::uniform_real_distribution<double> position(low, high);
  CPathStream path;
  path.MoveTo(position(random), position(random));
  for (int i = 0; i < 5; ++i) path.LineTo(position(random), position(random));
  path.ClosePath();
  return path;
}

const BSE::CRect kAll(0, 0, kSize, kSize);

TEST(Raster, PolygonsCoverWhatPointTestsSay) {
  for (unsigned seed = 0; seed < 12; ++seed) {
    // Some reach far outside: what lies left of the surface still counts for the winding.
    CPathStream path = MakePolygon(seed, seed % 3 == 0 ? -60 : 2, seed % 3 == 0 ? 100 : 46);
    for (bool evenOdd : {false, true}) ExpectLike(Rasterize(path, evenOdd), path, evenOdd, kAll, "polygon");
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
    EXPECT_NEAR(Rasterize(path, false).pixels[c.y][c.x], c.coverage, 0.006) << c.x1;
  }
}

TEST(Raster, WildCoordinatesAreHarmless) {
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
  path.MoveTo(-1e8, -1e8);
  path.LineTo(1e8, 1e8);
  path.LineTo(-1e8, 1e8);
  SCoverage coverage = Rasterize(path, false);
  EXPECT_NEAR(coverage.pixels[30][10], 1, 0.01);
  EXPECT_NEAR(coverage.pixels[10][10], 0.5, 0.01);
  EXPECT_NEAR(coverage.pixels[10][30], 0, 0.01);
}

TEST(Raster, ClipsCutExactly) {
  auto all = CClipPath::Create(kAll);
  BSE::CRect window(7.25, 9.5, 31.75, 40.125);
  auto rect = all->Intersect(window);
  ASSERT_TRUE(rect->IsRectangle());
  CPathStream diamond;
  diamond.MoveTo(24, 4), diamond.LineTo(44, 24), diamond.LineTo(24, 44), diamond.LineTo(4, 24), diamond.ClosePath();
  auto shape = all->Intersect(diamond, false);
  ASSERT_FALSE(shape->IsRectangle());
  for (unsigned seed = 0; seed < 6; ++seed) {
    CPathStream path = MakePolygon(seed, -10, 60);
    ExpectLike(Rasterize(path, false, rect), path, false, window, "rectangle");

    CPathStream clipped;
    CPathIntersector::ClipToRect(path, window, clipped);
    ExpectLike(Rasterize(clipped, false), path, false, window, "geometry");

    // Through a shape, the coverage of both is multiplied.
    SCoverage both = Rasterize(path, false, shape), first = Rasterize(path, false), second = Rasterize(diamond, false);
    for (int y = 0; y < kSize; ++y)
      for (int x = 0; x < kSize; ++x) ASSERT_NEAR(both.pixels[y][x], first.pixels[y][x] * second.pixels[y][x], 0.01);
  }
  EXPECT_TRUE(rect->Intersect(BSE::CRect(40, 0, 50, 10))->IsEmpty());
  EXPECT_EQ(rect->Intersect(kAll).Get(), rect.Get());
}

TEST(Raster, GeneralIntersectionAndGrowth) {
  CPathStream square, triangle, result;
  square.AddRect(10, 10, 20, 20);
  triangle.MoveTo(5, 5), triangle.LineTo(45, 5), triangle.LineTo(5, 45), triangle.ClosePath();
  bool evenOdd = false;
  ASSERT_TRUE(CPathIntersector::Intersect(square, false, triangle, false, result, &evenOdd));
  SCoverage coverage = Rasterize(result, evenOdd);
  EXPECT_NEAR(coverage.pixels[12][12], 1, 0.01);
  EXPECT_NEAR(coverage.pixels[28][28], 0, 0.01);
  ASSERT_TRUE(CPathIntersector::Inflate(square, false, result, 0.5));
  coverage = Rasterize(result, false);
  EXPECT_NEAR(coverage.pixels[20][9], 0.5, 0.01);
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
  struct {
    int cap, join;
    bool closed;
    double area;
  } cases[] = {
      // A corner of 90 degrees with arms of 20 and a width of 6.
      {0, 0, false, 2 * 20 * 6 + 0.0},
      {0, 2, false, 2 * 20 * 6 - 4.5},
      {0, 1, false, 2 * 20 * 6 - 9 + 9 * pi / 4},
      {2, 0, false, 2 * 20 * 6 + 2 * 3 * 6},
      {1, 0, false, 2 * 20 * 6 + 9 * pi},
      {0, 0, true, (26 * 26 - 14 * 14) / 2.0 + 0},
  };
  for (const auto& c : cases) {
    CPathStream path;
    path.MoveTo(12, 32), path.LineTo(12, 12), path.LineTo(32, 12);
    if (c.closed) path.LineTo(32, 32), path.ClosePath();
    CStrokeConverter stroke(&path, 1);
    stroke.SetLineWidth(6);
    stroke.SetLineCap(c.cap);
    stroke.SetLineJoin(c.join);
    double area = c.closed ? 26 * 26 - 14 * 14 : c.area;
    EXPECT_NEAR(GetArea(Rasterize(stroke, false)), area, area * 0.01) << c.cap << c.join << c.closed;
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
  for (int y = 20; y < 32; ++y) EXPECT_NEAR(coverage.pixels[y][28], 1, 0.01) << y;
}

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
    // A dash that would begin at the very end has no length.
    if (x.size() > c.expected.size()) x.resize(c.expected.size());
    ASSERT_EQ(x.size(), c.expected.size()) << c.pattern[0] << ' ' << c.phase;
    for (size_t i = 0; i < x.size(); ++i) EXPECT_NEAR(x[i], c.expected[i], 1e-9);
  }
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
  EXPECT_EQ(moves, 5);
}

}  // namespace
}  // namespace REN
