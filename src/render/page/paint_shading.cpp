// Shadings: as paint for the clip region, and as patterns.
#include "bse/system/trace.h"
#include "pdf/color/color_space.h"
#include "pdf/document/resources.h"
#include "pdf/function/function.h"
#include "pdf/object/values.h"
#include "render/page/patterns.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"
#include "render/paint/shading_stream.h"
#include "render/raster/color_transform.h"

namespace PDF {

namespace {

// Without a Background the colour is returned with no components set. Otherwise the colour space,
// not the length of the array, decides how many are read.
DOC::CColor ReadBackground(const CObjectPtr& shading, const CColorSpace& colorSpace) {
  DOC::CColor color;
  CObjectPtr background = shading["Background"];
  if (!background) return color;
  color.SetCount(colorSpace.GetNumberOfComponents());
  for (int i = 0; i < color.GetCount(); ++i) color.Set(i, background[i]->GetRealValue());
  return color;
}

// A part of the way from the start of a shading (0) to its end (1).
struct SStretch {
  double from = 0, to = 1;
  // Comparing exactly is enough: the ends are the defaults or have been limited to 0 and 1 by max
  // and min, which return those values unchanged.
  bool IsWhole() const { return from == 0 && to == 1; }
};

// What a shading is made of, read by all types alike.
class CShadingBuilder {
public:
  // `area`: what can be seen, in device pixels. `matrix`: shading space to the device.
  CShadingBuilder(CImageRenderer& renderer, const CObjectPtr& shading, const BSE::CIntRect& area,
                  const BSE::CMatrix& matrix, bool isPattern);

  // Types that are not known, and meshes whose data cannot be read, come out as mid gray. Null is
  // returned if a matrix has no inverse, a function does not fit, or nothing of a mesh can be
  // seen.
  EREI::CColGenPtr Create();

private:
  EREI::CColGenPtr CreateFunctionBased();
  EREI::CColGenPtr CreateSmooth(int type);
  EREI::CColGenPtr CreateMesh(int type);
  SStretch GetStretchToTabulate(const double axis[4], const BSE::CMatrix& toShading) const;
  bool FillColorTable(EREI::SColorTable& table, SStretch stretch) const;

  CImageRenderer& m_renderer;
  EREI::CColGenFactory& m_factory;
  // This and m_matrix refer to objects of the caller, so a builder must not outlive the call that
  // makes it; both users create it as a temporary.
  const CObjectPtr& m_shading;
  const BSE::CIntRect m_area;
  const BSE::CMatrix& m_matrix;
  CColorSpace* m_colorSpace;
  DOC::CColor m_background;
  BSE::CRect m_box;  // empty: no limits
};

CShadingBuilder::CShadingBuilder(CImageRenderer& renderer, const CObjectPtr& shading, const BSE::CIntRect& area,
                                 const BSE::CMatrix& matrix, bool isPattern)
    : m_renderer(renderer), m_factory(renderer.GetFactory()), m_shading(shading), m_area(area), m_matrix(matrix) {
  CColorSpace* named = CColorSpace::Create(renderer.GetDocument().GetDocument(), shading["ColorSpace"]);
  // The default colour spaces may put another in place of the named one. If that leaves none, the
  // blending space serves, so that the methods below can rely on m_colorSpace.
  m_colorSpace = renderer.GetDefaultColorSpaces().Replace(named);
  if (!m_colorSpace) m_colorSpace = renderer.GetBlendingColorSpace();
  // The Background belongs to patterns; a shading painted directly leaves the surroundings alone.
  if (isPattern) m_background = ReadBackground(shading, *m_colorSpace);
  GetRect(m_box, shading["BBox"]);
}

EREI::CColGenPtr CShadingBuilder::Create() {
  const int type = GetInteger(m_shading["ShadingType"]);
  switch (type) {
    case FunctionBased:
      return CreateFunctionBased();
    case Axial:
    case Radial:
      return CreateSmooth(type);
    case FreeTriangles:
    case LatticeTriangles:
    case CoonsPatches:
    case TensorPatches:
      return CreateMesh(type);
  }
  BSE::Trace("D", "Renderer", "Unimplemented shading type %d", type);
  return m_renderer.CreateMidGray();
}

EREI::CColGenPtr CShadingBuilder::CreateFunctionBased() {
  double domain[4] = {0, 1, 0, 1};
  if (CObjectPtr array = m_shading["Domain"])
    for (int i = 0; i < 4; ++i) domain[i] = array[i]->GetRealValue();
  BSE::CMatrix toShading = m_matrix;
  // The shading's own Matrix is applied first and m_matrix after it. The inverse of the product,
  // taken below, leads from a pixel straight to the two inputs of the function.
  toShading.Concat(GetMatrix(m_shading["Matrix"]));
  std::unique_ptr<CFunction> function = CFunction::Create(m_shading["Function"]);
  if (!function || function->GetInputCount() != 2 || !toShading.Invert()) return nullptr;
  return m_factory.CreateType1Shading(m_colorSpace, toShading, m_background, domain, std::move(function));
}

// Of an axis that reaches beyond the raster only the part on it gets a table, where the whole would show in bands.
SStretch CShadingBuilder::GetStretchToTabulate(const double axis[4], const BSE::CMatrix& toShading) const {
  constexpr double WidestStep = 2;  // pixels
  const double dx = axis[2] - axis[0], dy = axis[3] - axis[1], square = dx * dx + dy * dy;
  // An axis without length has no direction, and the divisions below would fail.
  if (square == 0) return {};
  // Projects a point onto the axis, with 0 at its start and 1 at its end. For an axis from (0, 0)
  // to (4, 0) the coefficient a is 0.25, so x = 2 lands at 0.5.
  BSE::CMatrix toAxis(dx / square, 0, dy / square, 0, 0, 0);
  BSE::CRect seen = m_renderer.GetWholeArea();
  // This also changes toAxis, which from here on leads from the device to the axis. Afterwards the
  // x range of `seen` is the part of the axis that the whole area covers, and it may go beyond 0
  // and 1.
  toAxis.Translate(-axis[0], -axis[1]).Concat(toShading).TransformRect(seen);
  // The coefficients a and c say how far one pixel to the side or down moves along the axis. With
  // 0.001 and 0 the axis is 1000 pixels long.
  const double pixels = 1 / std::hypot(toAxis.a, toAxis.c);
  const SStretch part = {std::max(seen.x1, 0.0), std::min(seen.x2, 1.0)};
  // A visible range from -0.5 to 0.25 becomes 0 to 0.25. The whole is tabulated if no part of the
  // axis is in view, or if it is short enough for one step of the table to stay within WidestStep.
  return part.from < part.to && pixels > WidestStep * EREI::SColorTable::Size ? part : SStretch();
}

// Colours at even steps of that stretch of the domain.
bool CShadingBuilder::FillColorTable(EREI::SColorTable& table, SStretch stretch) const {
  auto& cache = m_renderer.GetDocument().GetPageCache().shadingColors;
  // All that the colours depend on must be in the key, the stretch included: the same shading at
  // another zoom may need another part of its domain.
  const SPageCache::SColorsKey key{m_shading.Get(), m_colorSpace, m_renderer.GetBlendingColorSpace(), stretch.from,
                                   stretch.to};
  if (const auto* known = cache.Find(key)) {
    table = known->value;
    return true;
  }
  double from = 0, to = 1;
  if (CObjectPtr domain = m_shading["Domain"]) {
    from = domain[0]->GetRealValue();
    to = domain[1]->GetRealValue();
  }
  std::unique_ptr<CFunction> function = CFunction::Create(m_shading["Function"]);
  if (!function || function->GetInputCount() != 1) return false;
  REN::CColorTransform* transform =
      m_renderer.GetDocument().GetColorTransforms().GetTransform(m_colorSpace, m_renderer.GetBlendingColorSpace());
  // Evaluate writes straight into the components of the colour, so the array must hold the most
  // outputs that a function can have, even where the colour space needs fewer.
  static_assert(CFunction::MaxOutputs <= DOC::CColor::MaxComponents);
  DOC::CColor color;
  color.SetCount(m_colorSpace->GetNumberOfComponents());
  constexpr int steps = EREI::SColorTable::Size;
  for (int i = 0; i < steps; ++i) {
    // Dividing by steps - 1 puts the first and last entries exactly on the ends of the stretch.
    // With a domain from 0 to 2 and a stretch from 0.25 to 0.75, t runs from 0.5 to 1.5.
    const double t = from + (to - from) * (stretch.from + (stretch.to - stretch.from) * i / (steps - 1));
    function->Evaluate(&t, color.GetComponents());
    transform->ConvertColorComponents(color, table.pixels[i]);
  }
  // The entry holds on to the shading, so that the address in its key cannot come to stand for
  // another object meanwhile.
  cache.Add(key, {m_shading, table}, sizeof(table));
  return true;
}

EREI::CColGenPtr CShadingBuilder::CreateSmooth(int type) {
  double coords[6] = {};
  // Axial shadings have two points, radial ones two circles of x, y and radius.
  for (int i = 0; i < (type == Axial ? 4 : 6); ++i) coords[i] = m_shading["Coords"][i]->GetRealValue();
  const bool extend[2] = {m_shading["Extend"][0]->GetBooleanValue(), m_shading["Extend"][1]->GetBooleanValue()};
  EREI::SColorTable table;
  BSE::CMatrix toShading = m_matrix;
  if (!toShading.Invert()) return nullptr;
  // Only axial shadings are narrowed; the table of a radial one covers its whole domain.
  const SStretch stretch = type == Axial ? GetStretchToTabulate(coords, toShading) : SStretch();
  if (!FillColorTable(table, stretch)) return nullptr;
  // The ends move to where the table now begins and ends, x in the first round and y in the
  // second. An axis from 0 to 1000 with a stretch from 0.25 to 0.5 becomes 250 to 500. What lies
  // beyond a moved end is out of view, so `extend` can stay as it is.
  for (int i = 0; i < 2 && !stretch.IsWhole(); ++i) {
    const double start = coords[i], length = coords[i + 2] - start;
    coords[i] = start + stretch.from * length;
    coords[i + 2] = start + stretch.to * length;
  }
  return type == Axial
             ? m_factory.CreateType2Shading(m_colorSpace, m_box, toShading, m_background, coords, extend, table)
             : m_factory.CreateType3Shading(m_colorSpace, m_box, toShading, m_background, coords, extend, table);
}

EREI::CColGenPtr CShadingBuilder::CreateMesh(int type) {
  CStreamPtr data = m_shading->OnGetDecodedStream();
  // The last argument is false for lattices alone, whose vertices come in rows and carry no edge
  // flags.
  EREI::CShadingStream stream(data, m_shading.Get(), m_colorSpace, type != LatticeTriangles);
  if (!data || !stream.IsValid()) {
    BSE::Trace("D", "Renderer", "Invalid shading stream");
    return m_renderer.CreateMidGray();
  }
  // The mesh is drawn into a raster of its own, so no more of it than can be seen.
  BSE::CMatrix toShading = m_matrix;
  if (!toShading.Invert()) return nullptr;
  // The seen area is taken back to shading space, because the BBox it is cut to is given there.
  BSE::CRect visible = ToRect(m_area);
  toShading.TransformRect(visible);
  if (!m_box.IsEmpty()) visible = visible.Intersect(m_box);
  if (visible.IsEmpty()) return nullptr;
  // Unlike the other types, a mesh gets the matrix that leads to the device, not its inverse.
  return m_factory.CreateMeshShading(type, m_colorSpace, visible, m_matrix, m_background, stream,
                                     GetInteger(m_shading["VerticesPerRow"]));
}

class CImageRendererShadingPattern : public CImageRendererResource {
public:
  CImageRendererShadingPattern(const CObjectPtr& pattern, const BSE::CMatrix& matrix)
      : m_shading(pattern["Shading"]),
        m_matrix(matrix),
        m_isMesh(m_shading["ShadingType"]->GetIntegerValue() >= FreeTriangles) {}

  // A mesh is drawn for the area asked for, and m_mesh decides when to draw again. Any other type
  // gets one generator for the full raster, which then serves whatever is painted, so its area and
  // its bounds are the same here. A null result is kept as well, and is not tried again until
  // Renew says so.
  EREI::CColGenPtr GetGenerator(CImageRenderer& renderer, const BSE::CIntRect& area) override {
    const BSE::CIntRect bounds = renderer.GetBounds();
    const auto draw = [&](const BSE::CIntRect& part) {
      return CShadingBuilder(renderer, m_shading, part, m_matrix, true).Create();
    };
    if (m_isMesh) return m_mesh.Get(area, bounds, draw);
    if (m_area.Renew(bounds, bounds)) m_generator = draw(bounds);
    return m_generator;
  }

private:
  // Must stay declared before m_isMesh, whose initializer reads it.
  CObjectPtr m_shading;
  BSE::CMatrix m_matrix;
  bool m_isMesh;  // drawn in advance; the others are computed where they are painted
  CDrawnPaint m_mesh;
  CDrawnArea m_area;
  EREI::CColGenPtr m_generator;
};

}  // namespace

BSE::CObjectPtr<CImageRendererResource> CreateShadingPattern(const CObjectPtr& pattern, const BSE::CMatrix& matrix) {
  return BSE::MakeObject<CImageRendererShadingPattern>(pattern, matrix);
}

void CImageRenderer::PaintShading(CResources& resources, const CObjectPtr& shading, bool,
                                  const PDFDOC::CRenderingParameters& rendering, double alpha, double) {
  // The clip to the BBox holds for this shading only and ends with the scope.
  const CStateScope scope(*this);
  if (const CObjectPtr box = shading["BBox"]) ClipToRect(GetRect(box));
  if (!shading || IsClipEmpty()) return;
  // Taken after the BBox has been applied, so that no more is computed than that box lets through.
  const BSE::CIntRect area = GetClipPixels();
  SetCompositing(resources, rendering, alpha, area);
  m_surface->FillRect(ToRect(area), CShadingBuilder(*this, shading, area, m_state.matrix, false).Create());
}

}  // namespace PDF
