/*
 * Paints a mesh of coloured triangles or curved patches into a transparent bitmap that covers the
 * visible part of its area, and wraps that bitmap as a span generator. Corners are read from the
 * stream, moved into bitmap pixels and joined to triangles, which DrawTriangle cuts into rows for
 * DrawRow; patches are first divided into a grid of such triangles. If the shading has a function,
 * its input is interpolated and looked up in a table, otherwise the colour components themselves
 * are. Alpha records which pixels the mesh has reached, and both the closing of cracks and the
 * final filling with the background depend on it.
 */
#include "render/raster/mesh_shading.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "doc/color_space.h"
#include "render/raster/color_transform.h"
#include "render/raster/image_span_generator.h"
#include "render/raster/shading_generators.h"
#include "render/raster/shading_stream.h"
#include "render/raster/transparent_surface.h"

namespace PDF {
namespace {

using Byte = unsigned char;

// A corner in pixels of the raster, with up to four values to interpolate.
struct SCorner {
  double x = 0, y = 0;
  float values[4] = {};
};

// Serves one mesh: the stream is read forward only and the budget is not renewed, so one of the
// three public Draw methods is called once. The bitmap and the stream are only referred to and
// must outlive the painter.
class CMeshPainter {
public:
  CMeshPainter(REN::CTransparentSurface& bitmap, const BSE::CIntRect& box, const BSE::CTransformMatrix& toDevice,
               DOC::IColorSpace* colorSpace, EREI::CShadingStream& stream)
      : m_bitmap(bitmap),
        m_toBitmap(toDevice),
        m_stream(stream),
        m_transform(bitmap.GetColorTransformCache()->GetTransform(colorSpace, bitmap.GetColorSpace())),
        m_components(bitmap.GetComponentCount()),
        m_budget(int64_t(200) * bitmap.GetWidth() * bitmap.GetHeight() + 10'000'000) {
    // The bitmap begins at the corner of the box, not of the target: with box.x1 = 100, device x
    // 130 becomes 30.
    m_toBitmap.Append({1, 0, 0, 1, -double(box.x1), -double(box.y1)});
    if (!stream.HasFunction()) return;
    stream.GetFunctionRange(m_low, m_high);
    // Entry 0 belongs to m_low and entry 255 to m_high. ReadColor scales the function's input to
    // this index, so the two must use the same range.
    for (int i = 0; i < 256; ++i) {
      DOC::CColor color;
      stream.Evaluate(m_low + i * (m_high - m_low) / 255, color);
      m_transform->ConvertColor(color, m_table.pixels[i]);
    }
  }

  void DrawTriangles();
  void DrawLattice(int verticesPerRow);
  void DrawPatches(bool tensor);

private:
  // Colours follow the corners round the border, as the points are read. That lets the next patch
  // take over a side and its two colours by index alone.
  struct SPatch {
    BSE::CPoint points[16];  // [4 * a + b]: a along the second side, b along the first
    SCorner colors[4];       // of points 0, 3, 15 and 12; only the values count
  };

  bool ReadPoint(BSE::CPoint& point) {
    double x, y;
    if (!m_stream.ReadPoint(x, y)) return false;
    point = m_toBitmap.Transform(x, y);
    return true;
  }
  bool ReadColor(SCorner& corner);
  bool ReadVertex(SCorner& corner) {
    BSE::CPoint point;
    if (!ReadPoint(point) || !ReadColor(corner)) return false;
    corner.x = point.x;
    corner.y = point.y;
    return true;
  }

  void DrawTriangle(const SCorner& a, const SCorner& b, const SCorner& c);
  void DrawRow(int y, double x1, const float* from, double x2, const float* to);
  void DrawPatch(const SPatch& patch);
  void CloseCracks();

  REN::CTransparentSurface& m_bitmap;
  BSE::CTransformMatrix m_toBitmap;
  EREI::CShadingStream& m_stream;
  REN::CColorTransform* m_transform;
  int m_components;
  int64_t m_budget;  // pixels that may still be painted: a small file must not keep us busy for hours
  double m_low = 0, m_high = 1;
  SColorTable m_table;  // colours for the function's inputs
};

// With a function, values[0] becomes a position in the table: for a range of 2 to 4, an input of 3
// gives 127.5. Inputs outside the range are not limited here but in DrawRow. Without a function
// the colour is converted at the corner, so interpolation happens in the bitmap's colour space.
bool CMeshPainter::ReadColor(SCorner& corner) {
  DOC::CColor color;
  if (!m_stream.ReadColor(color)) return false;
  if (m_stream.HasFunction()) {
    corner.values[0] = m_high != m_low ? static_cast<float>((color[0] - m_low) / (m_high - m_low) * 255) : 0;
    return true;
  }
  Byte pixel[32];
  m_transform->ConvertColor(color, pixel);
  for (int i = 0; i < m_components; ++i) corner.values[i] = pixel[i];
  return true;
}

// Pixels whose centre lies within. Each side is computed from its lower end whatever triangle it belongs to, so
// neighbours leave neither gaps nor overlaps.
void CMeshPainter::DrawTriangle(const SCorner& a, const SCorner& b, const SCorner& c) {
  const SCorner* corners[3] = {&a, &b, &c};
  // Equal heights are ordered by x, so that two triangles sharing a side pass its ends to cross in
  // the same order and get identical results.
  std::sort(corners, corners + 3,
            [](const SCorner* p, const SCorner* q) { return p->y != q->y ? p->y < q->y : p->x < q->x; });
  const auto& [low, middle, high] = corners;
  double height = m_bitmap.GetHeight(), width = m_bitmap.GetWidth();
  if (!(high->y > 0 && low->y < height) || m_budget <= 0) return;  // also for what is not a number
  if (std::max({a.x, b.x, c.x}) <= 0 || std::min({a.x, b.x, c.x}) >= width) return;

  // A row counts if its centre lies from low->y up to, but not including, high->y. From 2.3 to 5.5
  // that is ceil(1.8) = 2 to ceil(5.0) = 5, so rows 2, 3 and 4; row 5 falls to the neighbour
  // below. Limiting to the bitmap first also keeps the cast to int in range.
  int first = static_cast<int>(std::ceil(std::max(low->y, 0.0) - 0.5)),
      last = static_cast<int>(std::ceil(std::min(high->y, height) - 0.5));
  auto cross = [&](const SCorner& from, const SCorner& to, double y, double& x, float* values) {
    double t = to.y > from.y ? std::clamp((y - from.y) / (to.y - from.y), 0.0, 1.0) : 0;
    x = from.x + t * (to.x - from.x);
    for (int i = 0; i < 4; ++i) values[i] = from.values[i] + static_cast<float>(t) * (to.values[i] - from.values[i]);
  };
  for (int row = first; row < last; ++row) {
    double y = row + 0.5, x1, x2;
    float from[4], to[4];
    // The side from low to high spans all the rows, while the other border changes sides at the
    // middle corner.
    cross(*low, *high, y, x1, from);
    if (y < middle->y)
      cross(*low, *middle, y, x2, to);
    else
      cross(*middle, *high, y, x2, to);
    // Which border is on the left depends on the triangle, and the values must change places along
    // with the x. DrawRow expects x1 <= x2.
    x1 < x2 ? DrawRow(row, x1, from, x2, to) : DrawRow(row, x2, to, x1, from);
  }
}

void CMeshPainter::DrawRow(int y, double x1, const float* from, double x2, const float* to) {
  // The rule for rows, applied to columns: x from 3.2 to 6.5 paints 3, 4 and 5, and a neighbour
  // that starts at 6.5 goes on with 6. An empty range returns before the division by x2 - x1.
  int first = static_cast<int>(std::ceil(std::clamp(x1, 0.0, double(m_bitmap.GetWidth())) - 0.5));
  int last = static_cast<int>(std::ceil(std::clamp(x2, 0.0, double(m_bitmap.GetWidth())) - 0.5));
  if (first >= last) return;
  // Only pixels inside the bitmap are charged. The budget is checked between triangles, not here,
  // so the last one may take it below zero.
  m_budget -= last - first;
  Byte* row = m_bitmap.GetPaintableRow(y);
  memset(m_bitmap.GetPaintableAlpha(y) + first, 255, last - first);
  int values = m_stream.HasFunction() ? 1 : m_components;
  int32_t value[4], step[4];  // 16.16, with room against rounding below 0 and above 255
  for (int i = 0; i < values; ++i) {
    // The value is wanted at the centre of the first visible pixel, which may be far from x1 if
    // the row begins left of the bitmap.
    double slope = (to[i] - from[i]) / (x2 - x1), start = from[i] + slope * (first + 0.5 - x1);
    // The added half makes the later shift round to the nearest: 127.5 becomes 8355840 + 32768 =
    // 128 * 65536, hence 128.
    value[i] = static_cast<int32_t>(std::clamp(start, 0.0, 255.0) * 65536) + 32768;
    // The step is derived from two limited ends instead of the slope. In a very narrow triangle
    // the slope can be huge and would overflow 16.16.
    double end = std::clamp(start + slope * (last - 1 - first), 0.0, 255.0);
    step[i] = last - first > 1 ? static_cast<int32_t>((end * 65536 + 32768 - value[i]) / (last - 1 - first)) : 0;
  }
  auto toByte = [](int32_t v) { return static_cast<Byte>(std::clamp(v >> 16, 0, 255)); };
  Byte* pixel = row + first * m_components;
  for (int x = first; x < last; ++x, pixel += m_components) {
    // Looking up each pixel, rather than blending the colours of the corners, keeps changes of the
    // function that happen inside a triangle.
    if (m_stream.HasFunction()) {
      memcpy(pixel, m_table.pixels[toByte(value[0])], m_components);
      value[0] += step[0];
      continue;
    }
    for (int i = 0; i < values; ++i) {
      pixel[i] = toByte(value[i]);
      value[i] += step[i];
    }
  }
}

// The corners a, b and c live on between rounds, since a flag of 1 continues the last triangle at
// its side b-c and a flag of 2 at its side a-c. The data may end anywhere; a triangle that is not
// complete is dropped.
void CMeshPainter::DrawTriangles() {
  SCorner a, b, c;
  unsigned flag;
  while (m_budget > 0 && m_stream.ReadFlag(flag)) {
    SCorner next;
    if (!ReadVertex(next)) return;
    if (flag == 0) {
      unsigned ignored;
      a = next;
      // The second and third corners of a new triangle carry flags as well. These mean nothing but
      // must be read to stay in step with the data.
      if (!m_stream.ReadFlag(ignored) || !ReadVertex(b) || !m_stream.ReadFlag(ignored) || !ReadVertex(c)) return;
    } else if (flag == 1) {
      a = b, b = c, c = next;
    } else if (flag == 2) {
      b = c, c = next;
    } else {
      continue;
    }
    DrawTriangle(a, b, c);
  }
}

void CMeshPainter::DrawLattice(int verticesPerRow) {
  // Without this, a width of 0 would loop forever: nothing would be read and the budget would
  // never shrink.
  if (verticesPerRow < 2) return;
  std::vector<SCorner> previous, current;  // grow with the data, whatever the file says of their length
  while (m_budget > 0) {
    current.clear();
    while (static_cast<int>(current.size()) < verticesPerRow) {
      SCorner corner;
      m_stream.AlignToByte();
      if (!ReadVertex(corner)) return;
      current.push_back(corner);
    }
    // Each cell between two rows becomes two triangles that share the diagonal from previous[i +
    // 1] to current[i]. The first row has nothing above it and is only kept; a row cut short by
    // the end of the data is not painted.
    for (int i = 0; !previous.empty() && i + 1 < verticesPerRow; ++i) {
      DrawTriangle(previous[i], previous[i + 1], current[i]);
      DrawTriangle(previous[i + 1], current[i], current[i + 1]);
    }
    std::swap(previous, current);
  }
}

// A patch comes as its border points, then the inner points if it is a tensor patch, then its
// colours. Every way out passes through CloseCracks, so the patches painted before the data broke
// off are finished too.
void CMeshPainter::DrawPatches(bool tensor) {
  static constexpr int border[] = {0, 1, 2, 3, 7, 11, 15, 14, 13, 12, 8, 4}, inside[] = {5, 6, 10, 9};
  // The first side of a patch that continues the one before, and the colour at its start.
  static constexpr int shared[3][4] = {{3, 7, 11, 15}, {15, 14, 13, 12}, {12, 8, 4, 0}};
  SPatch previous, patch;
  unsigned flag;
  while (m_budget > 0 && m_stream.ReadFlag(flag)) {
    if (flag > 3) continue;  // nothing belongs to it; the next byte may be a flag again
    int known = 0;
    // The flag names the side of the last patch that becomes the first side of this one. Flag 1
    // takes points 3, 7, 11 and 15 with colours 1 and 2; flag 3 takes 12, 8, 4 and 0 with colours
    // 3 and, wrapping round, 0.
    if (flag > 0) {
      for (int i = 0; i < 4; ++i) patch.points[i] = previous.points[shared[flag - 1][i]];
      patch.colors[0] = previous.colors[flag];
      patch.colors[1] = previous.colors[(flag + 1) % 4];
      known = 4;
    }
    for (int i = known; i < 12; ++i)
      if (!ReadPoint(patch.points[border[i]])) return CloseCracks();
    for (int i : inside)
      if (tensor && !ReadPoint(patch.points[i])) return CloseCracks();
    // Four known points bring two known colours, so a continued patch reads only colours 2 and 3.
    for (int i = known / 2; i < 4; ++i)
      if (!ReadColor(patch.colors[i])) return CloseCracks();
    if (!tensor) {
      // The inner points that make a tensor patch of a Coons patch.
      BSE::CPoint* p = patch.points;
      // The weights add up to 9, so moving the whole patch moves the inner points with it. If x
      // equals the column 0 to 3, point 5 gets (6 * (1 + 0) - 2 * (3 + 0) + 3 * (1 + 3) - 3) / 9 =
      // 1, its place in an even grid.
      auto derive = [&](int to, int corner, int side1, int side2, int far1, int far2, int end1, int end2,
                        int opposite) {
        auto value = [&](double BSE::CPoint::*c) {
          return (-4 * (p[corner].*c) + 6 * (p[side1].*c + p[side2].*c) - 2 * (p[end1].*c + p[end2].*c) +
                  3 * (p[far1].*c + p[far2].*c) - p[opposite].*c) /
                 9;
        };
        p[to] = {value(&BSE::CPoint::x), value(&BSE::CPoint::y)};
      };
      derive(5, 0, 1, 4, 13, 7, 3, 12, 15);
      derive(6, 3, 2, 7, 14, 4, 0, 15, 12);
      derive(9, 12, 8, 13, 11, 1, 0, 15, 3);
      derive(10, 15, 11, 14, 8, 2, 12, 3, 0);
    }
    DrawPatch(patch);
    previous = patch;
  }
  CloseCracks();
}

void CMeshPainter::DrawPatch(const SPatch& patch) {
  const BSE::CPoint* p = patch.points;
  double lowX = 1e300, lowY = 1e300, highX = -1e300, highY = -1e300;
  for (int i = 0; i < 16; ++i) {
    if (!std::isfinite(p[i].x) || !std::isfinite(p[i].y)) return;
    lowX = std::min(lowX, p[i].x), highX = std::max(highX, p[i].x);
    lowY = std::min(lowY, p[i].y), highY = std::max(highY, p[i].y);
  }
  // The surface never leaves the box around its 16 points, so a box outside the bitmap means that
  // nothing would show.
  if (highX <= 0 || highY <= 0 || lowX >= m_bitmap.GetWidth() || lowY >= m_bitmap.GetHeight()) return;
  // A fixed charge, as the grid costs time even if its triangles cover hardly any pixel.
  m_budget -= 100;

  // Cells of some pixels; a patch without curves would do with fewer, but its colours are not linear either.
  auto steps = [&](int along, int across) {
    double longest = 0;
    for (int line = 0; line < 4; ++line) {
      double length = 0;
      for (int i = 0; i < 3; ++i) {
        const BSE::CPoint &a = p[line * across + i * along], &b = p[line * across + (i + 1) * along];
        length += std::hypot(b.x - a.x, b.y - a.y);
      }
      longest = std::max(longest, length);
    }
    return static_cast<int>(std::clamp(longest / 6, 1.0, 127.0)) + 1;
  };
  int columns = steps(1, 4), rows = steps(4, 1);
  auto weights = [](double t, double* w) {
    double s = 1 - t;
    w[0] = s * s * s, w[1] = 3 * t * s * s, w[2] = 3 * t * t * s, w[3] = t * t * t;
  };
  std::vector<SCorner> previous(columns + 1), current(columns + 1);
  for (int r = 0; r <= rows; ++r) {
    double u = double(r) / rows, wu[4], wv[4];
    weights(u, wu);
    // With u fixed, the 16 points shrink to the 4 of a single curve, and each column then needs
    // only those.
    BSE::CPoint curve[4];
    for (int b = 0; b < 4; ++b)
      for (int a = 0; a < 4; ++a) curve[b].x += wu[a] * p[4 * a + b].x, curve[b].y += wu[a] * p[4 * a + b].y;
    for (int c = 0; c <= columns; ++c) {
      double v = double(c) / columns;
      weights(v, wv);
      SCorner& corner = current[c];
      corner.x = corner.y = 0;
      for (int b = 0; b < 4; ++b) corner.x += wv[b] * curve[b].x, corner.y += wv[b] * curve[b].y;
      // Colours are blended linearly in both directions. Colours 3 and 2 appear in that order
      // because the numbering runs round the border: 3 belongs to point 12, where v is 0.
      for (int i = 0; i < 4; ++i)
        corner.values[i] =
            static_cast<float>((patch.colors[0].values[i] * (1 - v) + patch.colors[1].values[i] * v) * (1 - u) +
                               (patch.colors[3].values[i] * (1 - v) + patch.colors[2].values[i] * v) * u);
    }
    for (int c = 0; r > 0 && c < columns; ++c) {
      DrawTriangle(previous[c], previous[c + 1], current[c]);
      DrawTriangle(previous[c + 1], current[c], current[c + 1]);
    }
    std::swap(previous, current);
  }
}

// Neighbouring patches may cut their common curve into different lines. Single pixels left between them take the colour
// of the pixel before.
void CMeshPainter::CloseCracks() {
  int width = m_bitmap.GetWidth(), height = m_bitmap.GetHeight();
  for (int y = 0; y < height; ++y) {
    const Byte* shown = m_bitmap.GetAlphaRow(y);
    if (!shown) return;
    // A row that is wholly painted or wholly empty is left alone, which spares most of the work on
    // large areas.
    if (!memchr(shown, 0, width) || !memchr(shown, 255, width)) continue;
    const Byte* above = y > 0 ? m_bitmap.GetAlphaRow(y - 1) : nullptr;
    const Byte* below = y + 1 < height ? m_bitmap.GetAlphaRow(y + 1) : nullptr;
    Byte* alpha = m_bitmap.GetPaintableAlpha(y);
    Byte* row = m_bitmap.GetPaintableRow(y);
    for (int x = 0; x < width; ++x) {
      if (alpha[x]) continue;
      const Byte* from = nullptr;
      // Painted pixels are required on both sides, so the mesh does not grow outwards along a
      // straight edge. Pixels filled here count as painted for those that follow.
      if (x > 0 && x + 1 < width && alpha[x - 1] && alpha[x + 1])
        from = row + (x - 1) * m_components;
      else if (above && below && above[x] && below[x])
        from = m_bitmap.GetRow(y - 1) + x * m_components;
      if (!from) continue;
      memcpy(row + x * m_components, from, m_components);
      alpha[x] = 255;
    }
  }
}

}  // namespace

// Returns null if the area, given in the shading's own space, does not meet the target, or if the
// bitmap gets no memory for its pixels. verticesPerRow matters for type 5 only; types other than 4
// and 5 are read as patches, with inner points in the data for type 7.
BSE::CObjectPtr<REN::ISpanGenerator> CreateMeshShadingGenerator(int type, const REN::ISurface& target,
                                                                DOC::IColorSpace* colorSpace, const BSE::CRect& area,
                                                                const BSE::CTransformMatrix& toDevice,
                                                                const DOC::CColor& background,
                                                                EREI::CShadingStream& stream, int verticesPerRow) {
  BSE::CRect seen = area;
  toDevice.TransformRect(seen);
  BSE::CIntRect box = BSE::CIntRect::Around(seen).Intersect({0, 0, target.GetWidth(), target.GetHeight()});
  if (box.IsEmpty()) return nullptr;
  BSE::CObjectPtr<REN::CTransparentSurface> bitmap(new REN::CTransparentSurface(
      target.GetColorTransformCache(), {}, target.GetColorSpace(), box.GetWidth(), box.GetHeight()));
  if (!bitmap->HasPixels()) return nullptr;
  SShadingBackground ground(target, colorSpace, background);

  CMeshPainter painter(*bitmap, box, toDevice, colorSpace, stream);
  switch (type) {
    case 4:
      painter.DrawTriangles();
      break;
    case 5:
      painter.DrawLattice(verticesPerRow);
      break;
    default:
      painter.DrawPatches(type == 7);
  }
  // This has to wait until the mesh is painted: CloseCracks recognises gaps by their alpha of 0,
  // which the background removes.
  if (ground.isSet) {
    int n = bitmap->GetComponentCount();
    for (int y = 0; y < bitmap->GetHeight(); ++y) {
      Byte* alpha = bitmap->GetPaintableAlpha(y);
      Byte* row = bitmap->GetPaintableRow(y);
      for (int x = 0; x < bitmap->GetWidth(); ++x) {
        if (alpha[x]) continue;
        alpha[x] = 255;
        memcpy(row + x * n, ground.pixel, n);
      }
    }
  }
  return BSE::CObjectPtr<REN::ISpanGenerator>(new REN::CXObjectSpanGenerator(target, bitmap, box.x1, box.y1));
}

}  // namespace PDF
