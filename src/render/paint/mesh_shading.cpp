/*
 * Draws a mesh shading once into a bitmap of its own and returns a generator that paints from that
 * bitmap. The reader takes corners or patches from the stream, moves points into bitmap pixels,
 * turns colours into bitmap components or positions in a table of function colours, and hands them
 * to the canvas. Reading stops at the end of the data or of the work limit, and what was drawn
 * until then stays. Thin parts, cracks and background are then finished in that order.
 */
#include "render/paint/mesh_shading.h"

#include <algorithm>
#include <vector>

#include "bse/work_limit.h"
#include "doc/color_space.h"
#include "render/paint/mesh_canvas.h"
#include "render/paint/shading_stream.h"
#include "render/raster/color_transform.h"

namespace PDF {
namespace {

using SCorner = CMeshCanvas::SCorner;
using SPatch = CMeshCanvas::SPatch;

// The inner points that make a tensor patch of a Coons patch.
void DeriveInnerPoints(SPatch& patch) {
  // Gives points 5, 6, 9 and 10. Only border points are read, so the order of the corners does not
  // matter. The weights add up to 9, so a patch that is moved takes its inner points along; on an
  // even grid with at(i, j) = j the sum is 6 - 6 + 12 - 3 = 9, which gives 1 as it should.
  for (int a : {0, 3}) {
    for (int b : {0, 3}) {
      // Counted from the corner (a, b).
      auto at = [&](int i, int j) -> BSE::CPoint& { return patch.points[4 * std::abs(a - i) + std::abs(b - j)]; };
      for (double BSE::CPoint::*v : {&BSE::CPoint::x, &BSE::CPoint::y}) {
        at(1, 1).*v = (-4 * at(0, 0).*v + 6 * (at(0, 1).*v + at(1, 0).*v) - 2 * (at(0, 3).*v + at(3, 0).*v) +
                       3 * (at(3, 1).*v + at(1, 3).*v) - at(3, 3).*v) /
                      9;
      }
    }
  }
}

// Reads a mesh up to its last complete triangle, row or patch, and draws it.
class CMeshReader {
public:
  CMeshReader(EREI::CShadingStream& stream, DOC::IColorSpace* colorSpace, const BSE::CTransformMatrix& toBitmap,
              REN::CTransparentSurface& bitmap);

  void DrawTriangles();
  void DrawLattice(int verticesPerRow);
  void DrawPatches(bool isTensor);
  CMeshCanvas& GetCanvas() { return m_canvas; }

private:
  bool ReadPoint(BSE::CPoint& point);
  bool ReadValues(CMeshCanvas::CValues& values);
  bool ReadCorner(SCorner& corner) { return ReadPoint(corner.point) && ReadValues(corner.values); }
  bool ReadPatch(unsigned flag, bool isTensor, SPatch& patch);

  EREI::CShadingStream& m_stream;
  BSE::CTransformMatrix m_toBitmap;
  REN::CColorTransform& m_transform;
  EREI::CShadingStream::SRange m_range;  // of the function's input
  // The canvas keeps a pointer to this table, so a copied reader would still draw from the table
  // of the first.
  SColorTable m_table;                   // the function's colours
  CMeshCanvas m_canvas;
};

CMeshReader::CMeshReader(EREI::CShadingStream& stream, DOC::IColorSpace* colorSpace,
                         const BSE::CTransformMatrix& toBitmap, REN::CTransparentSurface& bitmap)
    : m_stream(stream),
      m_toBitmap(toBitmap),
      m_transform(REN::GetTransformTo(bitmap, colorSpace)),
      m_canvas(bitmap, stream.HasFunction() ? &m_table : nullptr) {
  if (!stream.HasFunction()) return;
  m_range = stream.GetFunctionRange();
  DOC::CColor color;
  for (int i = 0; i < 256; ++i) {
    // Both ends of the range have an entry: for 0 to 1, entry 0 is at 0, entry 51 at 0.2 and entry
    // 255 at 1.
    stream.Evaluate(m_range.low + i * (m_range.high - m_range.low) / 255, color);
    m_transform.ConvertColorComponents(color, m_table.pixels[i]);
  }
}

bool CMeshReader::ReadPoint(BSE::CPoint& point) {
  constexpr int PointWork = 50;
  if (!BSE::CWorkLimit::Spend(PointWork) || !m_stream.ReadPoint(point.x, point.y)) return false;
  point = m_toBitmap.Transform(point);
  return true;
}

bool CMeshReader::ReadValues(CMeshCanvas::CValues& values) {
  DOC::CColor color;
  if (!m_stream.ReadColor(color)) return false;
  if (m_stream.HasFunction()) {
    const double t = (color[0] - m_range.low) / (m_range.high - m_range.low);
    // The position stays fractional, and the canvas rounds it after interpolating: 0.5 in a range
    // of 0 to 2 gives 63.75. Values outside the range go to its ends. An empty range can make t
    // NaN, which fails the comparison and gives 0.
    values = {t > 0 ? static_cast<float>(std::min(t, 1.0) * 255) : 0};
    return true;
  }
  // Zeroed because all entries are copied below, even where the bitmap has fewer components.
  REN::Byte pixel[REN::MostComponents] = {};
  m_transform.ConvertColorComponents(color, pixel);
  std::copy_n(pixel, values.size(), values.begin());
  return true;
}

// Flag 0 begins a triangle; 1 and 2 add a corner to a side of the one before.
void CMeshReader::DrawTriangles() {
  SCorner a, b, c;
  for (unsigned flag; m_stream.ReadFlag(flag);) {
    if (flag > 2) continue;
    // After the corners 1, 2, 3, flag 1 with a corner 4 draws 2, 3, 4, and flag 2 draws 1, 3, 4.
    // This must come before b is replaced.
    if (flag == 1) a = b;
    b = c;
    // The second and third corners have flags of their own, which are read past and ignored.
    if (flag == 0 && !(ReadCorner(a) && m_stream.ReadFlag(flag) && ReadCorner(b) && m_stream.ReadFlag(flag))) return;
    if (!ReadCorner(c)) return;
    m_canvas.DrawTriangle(a, b, c);
  }
}

void CMeshReader::DrawLattice(int verticesPerRow) {
  constexpr int LongestRow = 1 << 20;
  if (verticesPerRow < 2 || verticesPerRow > LongestRow) return;
  std::vector<SCorner> previous, current;  // grow with the data, whatever the file says of their length
  for (;;) {
    current.clear();
    while (current.size() < size_t(verticesPerRow)) {
      m_stream.AlignToByte();
      if (!ReadCorner(current.emplace_back())) return;
    }
    // On the first round `previous` is empty and the strip draws nothing. A row that breaks off
    // returns above and is never drawn.
    m_canvas.DrawStrip(previous, current);
    std::swap(previous, current);
  }
}

// Flags 1 to 3 take the first side and its colours from the second, third or fourth side of the patch before.
bool CMeshReader::ReadPatch(unsigned flag, bool isTensor, SPatch& patch) {
  constexpr int BorderPoints = 12;
  static constexpr int Order[] = {0, 1, 2, 3, 7, 11, 15, 14, 13, 12, 8, 4, 5, 6, 10, 9};  // around, then within
  // The copy is needed because shared points are overwritten as they are taken. With flag 3,
  // points 0 to 3 come from the old points 12, 8, 4 and 0, and by then point 0 is already new.
  const SPatch previous = patch;
  const int sharedPoints = flag > 0 ? 4 : 0, sharedColors = flag > 0 ? 2 : 0;
  for (int i = 0; i < sharedPoints; ++i) patch.points[i] = previous.points[Order[(3 * flag + i) % BorderPoints]];
  for (int i = 0; i < sharedColors; ++i) patch.values[i] = previous.values[(flag + i) % 4];
  // The stream gives the points first, then the colours. A failure leaves the patch half replaced,
  // so the caller must not draw or continue from it.
  for (int i = sharedPoints; i < (isTensor ? 16 : BorderPoints); ++i)
    if (!ReadPoint(patch.points[Order[i]])) return false;
  for (int i = sharedColors; i < 4; ++i)
    if (!ReadValues(patch.values[i])) return false;
  if (!isTensor) DeriveInnerPoints(patch);
  return true;
}

void CMeshReader::DrawPatches(bool isTensor) {
  // Kept between rounds, since ReadPatch takes the shared side from it.
  SPatch patch;
  for (unsigned flag; m_stream.ReadFlag(flag);) {
    if (flag > 3) continue;
    if (!ReadPatch(flag, isTensor, patch)) break;
    m_canvas.DrawPatch(patch);
  }
}

// Colours are interpolated in the shading's space, or in the one below it. The colours of a function are not
// interpolated at all, so they can be the target's from the start.
DOC::IColorSpace* ChooseBitmapSpace(DOC::IColorSpace* shadingSpace, bool hasFunction, const REN::ISurface& target) {
  auto* space = hasFunction ? nullptr : dynamic_cast<DOC::CColorSpace*>(shadingSpace);
  // Must precede the next step, since the base of an indexed space may itself need its alternate.
  // The comparisons depend on the order of the families in their enum.
  if (space && space->GetFamily() == DOC::Indexed) space = space->GetBaseColorSpace();
  if (space && space->GetFamily() >= DOC::Separation) space = space->GetAlternateColorSpace();
  // A space reached by stepping down is used only if it is a device space; otherwise the target's
  // space serves.
  const bool takesAllColors = space && (space == shadingSpace || space->GetFamily() <= DOC::DeviceCMYK);
  return takesAllColors && REN::GetSurfaceComponents(space) > 0 ? space : target.GetColorSpace();
}

}  // namespace

BSE::CObjectPtr<REN::ISpanGenerator> CreateMeshShadingGenerator(int type, const REN::ISurface& target,
                                                                DOC::IColorSpace* colorSpace, const BSE::CRect& area,
                                                                const BSE::CTransformMatrix& toDevice,
                                                                const DOC::CColor& background,
                                                                EREI::CShadingStream& stream, int verticesPerRow) {
  BSE::CRect seen = area;
  toDevice.TransformRect(seen);
  // Clipping to the target keeps the bitmap no larger than what can be seen, however large the
  // area is.
  const BSE::CIntRect box = BSE::CIntRect::Around(seen).Intersect({0, 0, target.GetWidth(), target.GetHeight()});
  auto bitmap = BSE::MakeObject<REN::CTransparentSurface>(target.GetColorTransformCache(), REN::SGroupKind(),
                                                          ChooseBitmapSpace(colorSpace, stream.HasFunction(), target),
                                                          box.GetWidth(), box.GetHeight());
  if (!bitmap->HasPixels()) return nullptr;

  BSE::CTransformMatrix toBitmap = toDevice;
  // The shift puts the box's corner at 0, 0: with a box from 100, 50 the device point 103.5, 52
  // becomes 3.5, 2.
  CMeshReader reader(stream, colorSpace, toBitmap.Append({1, 0, 0, 1, -double(box.x1), -double(box.y1)}), *bitmap);
  if (type == FreeTriangles)
    reader.DrawTriangles();
  else if (type == LatticeTriangles)
    reader.DrawLattice(verticesPerRow);
  else
    reader.DrawPatches(type == TensorPatches);
  // Until this call thin parts have marks of 1 or 2 as alpha, which the steps below would take for
  // painted pixels.
  reader.GetCanvas().SettleThinParts();
  if (type >= CoonsPatches) reader.GetCanvas().CloseCracks();
  // Comes last because it makes all pixels opaque, after which cracks could not be told from the
  // mesh. The temporary generator lives to the end of the statement, so its colour can be used in
  // the call. Without a background, pixels outside the mesh stay transparent.
  if (background.IsSet())
    reader.GetCanvas().DrawBackground(*REN::CSolidColorSpanGenerator(*bitmap, colorSpace, background).GetSolid());
  return BSE::CObjectPtr<REN::ISpanGenerator>(new PDF::CXObjectSpanGenerator(target, bitmap, box.x1, box.y1));
}

}  // namespace PDF
