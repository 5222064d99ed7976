#include "render/paint/mesh_canvas.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>
#include <vector>

#include "bse/filters/invert_filter.h"
#include "bse/work_limit.h"

namespace PDF {
namespace {

using REN::Byte;
using CValues = CMeshCanvas::CValues;
using SCorner = CMeshCanvas::SCorner;

// What the alpha of a pixel says while the mesh is drawn: it is touched by a thin part that runs level or upright, or
// belongs to such a part; 255 where the centre lies in the mesh.
enum EThinPart : Byte { Level = 1, Upright = 2, Settled = 3 };

constexpr int TriangleWork = 40, RowWork = 30, PixelWork = 2;

constexpr double CellSize = 6;  // pixels along a patch that two triangles stand for
constexpr int MostCells = 127;  // along each side

CValues Between(const CValues& from, const CValues& to, double t) {
  CValues values;
  for (size_t i = 0; i < values.size(); ++i) values[i] = from[i] + static_cast<float>(t) * (to[i] - from[i]);
  return values;
}

// Where the height y, which lies between those of the corners, crosses their side.
SCorner Cross(const SCorner& low, const SCorner& high, double y) {
  const double t = (y - low.point.y) / (high.point.y - low.point.y);
  return {{low.point.x + t * (high.point.x - low.point.x), y}, Between(low.values, high.values, t)};
}

// The first pixel whose centre is not before the coordinate, within 0 to size.
int FirstPixelFrom(double coordinate, int size) {
  return size - static_cast<int>(size + 0.5 - std::clamp<double>(coordinate, 0, size));
}

// The point of a cubic curve whose control points lie `stride` apart.
BSE::CPoint GetCurvePoint(const BSE::CPoint* points, int stride, double t) {
  const double s = 1 - t, weights[4] = {s * s * s, 3 * t * s * s, 3 * t * t * s, t * t * t};
  BSE::CPoint sum;
  for (int i = 0; i < 4; ++i) {
    sum.x += weights[i] * points[i * stride].x;
    sum.y += weights[i] * points[i * stride].y;
  }
  return sum;
}

// Cells for the longest of a patch's four curves in one direction. A patch without bends would do with fewer, but its
// colours are not linear either.
int CountCells(const BSE::CPoint* points, int along, int across) {
  double longest = 0;
  for (int curve = 0; curve < 4; ++curve, points += across) {
    double length = 0;
    for (int i = 0; i < 3; ++i) {
      const BSE::CPoint &from = points[i * along], &to = points[(i + 1) * along];
      length += std::max(std::fabs(to.x - from.x), std::fabs(to.y - from.y));
    }
    longest = std::max(longest, length);
  }
  return static_cast<int>(std::clamp(longest / CellSize, 1.0, MostCells - 1.0)) + 1;
}

}  // namespace

CMeshCanvas::CMeshCanvas(REN::CTransparentSurface& bitmap, const SColorTable* table)
    : m_bitmap(bitmap), m_table(table) {}

// Whether the box around the points meets the raster. Points too far out to compute with count as unseen.
bool CMeshCanvas::CanSee(const BSE::CPoint* points, int count) const {
  constexpr double Far = 1e15;
  BSE::CPoint low = points[0], high = points[0];
  for (int i = 0; i < count; ++i) {
    if (!(std::fabs(points[i].x) < Far && std::fabs(points[i].y) < Far)) return false;
    low = {std::min(low.x, points[i].x), std::min(low.y, points[i].y)};
    high = {std::max(high.x, points[i].x), std::max(high.y, points[i].y)};
  }
  return high.x > 0 && high.y > 0 && low.x < m_bitmap.GetWidth() && low.y < m_bitmap.GetHeight();
}

// Paints the pixels whose centre lies within. Each side is computed from its lower end whatever triangle it belongs to,
// so neighbours leave neither gaps nor overlaps.
void CMeshCanvas::DrawTriangle(const SCorner& a, const SCorner& b, const SCorner& c) {
  const BSE::CPoint points[] = {a.point, b.point, c.point};
  if (!BSE::CWorkLimit::Spend(TriangleWork) || !CanSee(points, 3)) return;
  MarkThinTriangle(a, b, c);
  const SCorner *low = &a, *middle = &b, *high = &c;
  if (middle->point.y < low->point.y) std::swap(low, middle);
  if (high->point.y < middle->point.y) std::swap(middle, high);
  if (middle->point.y < low->point.y) std::swap(low, middle);

  const int height = m_bitmap.GetHeight();
  const int bend = FirstPixelFrom(middle->point.y, height), last = FirstPixelFrom(high->point.y, height);
  for (int y = FirstPixelFrom(low->point.y, height); y < last; ++y) {
    const SCorner one = Cross(*low, *high, y + 0.5);
    const SCorner other = y < bend ? Cross(*low, *middle, y + 0.5) : Cross(*middle, *high, y + 0.5);
    const bool isLeft = one.point.x < other.point.x;
    DrawRow(y, isLeft ? one : other, isLeft ? other : one);
  }
}

void CMeshCanvas::DrawRow(int y, const SCorner& left, const SCorner& right) {
  const int first = FirstPixelFrom(left.point.x, m_bitmap.GetWidth());
  const int count = FirstPixelFrom(right.point.x, m_bitmap.GetWidth()) - first;
  BSE::CWorkLimit::Spend(RowWork + count * PixelWork);
  if (count <= 0) return;
  const double width = right.point.x - left.point.x;
  const CValues start = Between(left.values, right.values, std::clamp((first + 0.5 - left.point.x) / width, 0.0, 1.0));
  CValues step{};
  for (size_t c = 0; count > 1 && c < step.size(); ++c) step[c] = (right.values[c] - left.values[c]) / float(width);
  auto getValue = [&](int x, int c) {
    return static_cast<Byte>(static_cast<int>(start[c] + float(x) * step[c] + 0.5f));
  };

  memset(m_bitmap.GetPaintableAlpha(y) + first, 255, count);
  REN::WithComponents(m_bitmap.GetComponentCount(), [&, table = m_table](auto n) {
    Byte* pixel = m_bitmap.GetPaintableRow(y) + first * n;
    for (int x = 0; x < count; ++x, pixel += n) {
      if (table)
        memcpy(pixel, table->pixels[getValue(x, 0)], n);
      else
        for (int c = 0; c < n; ++c) pixel[c] = getValue(x, c);
    }
  });
}

void CMeshCanvas::SetPixel(Byte* pixel, const CValues& values) const {
  const int n = m_bitmap.GetComponentCount();
  if (m_table)
    memcpy(pixel, m_table->pixels[static_cast<int>(values[0] + 0.5f)], n);
  else
    for (int c = 0; c < n; ++c) pixel[c] = static_cast<Byte>(values[c] + 0.5f);
}

// Along a triangle that is nowhere as thick as a pixel, marks the pixels it touches where it passes between the
// centres.
void CMeshCanvas::MarkThinTriangle(const SCorner& a, const SCorner& b, const SCorner& c) {
  const auto [left, right] = std::minmax({a.point.x, b.point.x, c.point.x});
  const auto [bottom, top] = std::minmax({a.point.y, b.point.y, c.point.y});
  const double twiceArea =
      std::fabs((b.point.x - a.point.x) * (c.point.y - a.point.y) - (c.point.x - a.point.x) * (b.point.y - a.point.y));
  if (!(twiceArea < std::max(right - left, top - bottom))) return;

  // A level one is followed by columns, as if it were upright.
  const bool isLevel = right - left > top - bottom;
  const auto turn = [=](SCorner corner) {
    if (isLevel) std::swap(corner.point.x, corner.point.y);
    return corner;
  };
  SCorner corners[] = {turn(a), turn(b), turn(c)};
  std::ranges::sort(corners, {}, [](const SCorner& corner) { return corner.point.y; });
  const auto& [low, middle, high] = corners;
  const int width = m_bitmap.GetWidth(), height = m_bitmap.GetHeight();
  const int length = isLevel ? width : height, thickness = isLevel ? height : width;
  const int last = FirstPixelFrom(high.point.y, length);
  for (int step = FirstPixelFrom(low.point.y, length); step < last && BSE::CWorkLimit::Spend(RowWork); ++step) {
    const double place = step + 0.5;
    const SCorner one = Cross(low, high, place);
    const SCorner other = place < middle.point.y ? Cross(low, middle, place) : Cross(middle, high, place);
    if (FirstPixelFrom(one.point.x, thickness) != FirstPixelFrom(other.point.x, thickness)) continue;
    const double touched = std::floor((one.point.x + other.point.x) / 2);
    if (!(touched >= 0 && touched < thickness)) continue;
    const int x = isLevel ? step : static_cast<int>(touched), y = isLevel ? static_cast<int>(touched) : step;
    Byte& alpha = m_bitmap.GetPaintableAlpha(y)[x];
    if (alpha) continue;
    alpha = isLevel ? Level : Upright;
    SetPixel(m_bitmap.GetPaintableRow(y) + x * m_bitmap.GetComponentCount(), Between(one.values, other.values, 0.5));
    m_hasThinParts = true;
  }
}

// A marked pixel counts only where the mesh has none beside it: at the border of a fine mesh it would be one too many.
void CMeshCanvas::SettleThinParts() {
  if (!std::exchange(m_hasThinParts, false)) return;
  const int width = m_bitmap.GetWidth(), height = m_bitmap.GetHeight();
  const auto isTaken = [&](int x, int y) {
    return x >= 0 && y >= 0 && x < width && y < height && m_bitmap.GetAlphaRow(y)[x] >= Settled;
  };
  const auto forEachMark = [&](auto&& settle) {
    for (int y = 0; y < height; ++y) {
      if (m_bitmap.IsBlankRow(y)) continue;
      Byte* alpha = m_bitmap.GetPaintableAlpha(y);
      for (int x = 0; x < width; ++x)
        if (alpha[x] > 0 && alpha[x] < 255) alpha[x] = settle(x, y, alpha[x]);
    }
  };
  forEachMark([&](int x, int y, Byte mark) -> Byte {
    const bool hasNeighbour =
        mark == Level ? isTaken(x, y - 1) || isTaken(x, y + 1) : isTaken(x - 1, y) || isTaken(x + 1, y);
    return hasNeighbour ? 0 : Settled;
  });
  forEachMark([](int, int, Byte) -> Byte { return 255; });
}

// Where a patch folds over, what is drawn later lies on top.
void CMeshCanvas::DrawPatch(const SPatch& patch) {
  const BSE::CPoint* points = patch.points.data();
  if (!CanSee(points, 16)) return;
  const int columns = CountCells(points, 1, 4), rows = CountCells(points, 4, 1);
  std::vector<SCorner> previous(columns + 1), current(columns + 1);
  for (int row = 0; row <= rows; ++row) {
    const double u = double(row) / rows;
    BSE::CPoint curve[4];
    for (int i = 0; i < 4; ++i) curve[i] = GetCurvePoint(points + i, 4, u);
    const CValues from = Between(patch.values[0], patch.values[3], u);
    const CValues to = Between(patch.values[1], patch.values[2], u);
    for (int i = 0; i <= columns; ++i) {
      const double v = double(i) / columns;
      current[i] = {GetCurvePoint(curve, 1, v), Between(from, to, v)};
    }
    if (row > 0) DrawStrip(previous, current);
    std::swap(previous, current);
  }
}

void CMeshCanvas::DrawStrip(const std::vector<SCorner>& one, const std::vector<SCorner>& other) {
  for (size_t i = 0; i + 1 < one.size(); ++i) {
    DrawTriangle(one[i], one[i + 1], other[i]);
    DrawTriangle(one[i + 1], other[i], other[i + 1]);
  }
}

void CMeshCanvas::CloseCracks() {
  const int width = m_bitmap.GetWidth(), height = m_bitmap.GetHeight(), n = m_bitmap.GetComponentCount();
  for (int y = 1; y + 1 < height; ++y) {
    const Byte *below = m_bitmap.GetAlphaRow(y - 1), *above = m_bitmap.GetAlphaRow(y + 1);
    if (m_bitmap.IsBlankRow(y)) continue;
    Byte *colors = m_bitmap.GetPaintableRow(y), *alpha = m_bitmap.GetPaintableAlpha(y);
    int first = 0, last = width;
    REN::SkipEmptyBlocks(alpha, first, last);
    for (int x = first + 1; x + 1 < last; ++x) {
      if (alpha[x]) continue;
      const bool isUpright = alpha[x - 1] && alpha[x + 1];
      if (!isUpright && !(below[x] && above[x])) continue;
      memcpy(colors + x * n, isUpright ? colors + (x - 1) * n : m_bitmap.GetRow(y - 1) + x * n, n);
      alpha[x] = 255;
    }
  }
}

void CMeshCanvas::DrawBackground(const REN::SSolidBlock& color) {
  const int width = m_bitmap.GetWidth();
  for (int y = 0; y < m_bitmap.GetHeight(); ++y) {
    Byte* alpha = m_bitmap.GetPaintableAlpha(y);
    BSE::InvertBytes(alpha, alpha, width);
    REN::MixRow(m_bitmap.GetPaintableRow(y), color.bytes, true, alpha, width, m_bitmap.GetComponentCount());
    memset(alpha, 255, width);
  }
}

}  // namespace PDF
