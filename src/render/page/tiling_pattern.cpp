// Tiling patterns.
//
// One period of a small pattern is drawn into a raster that is then repeated. Large cells, and cells whose content
// blends with what lies under it, are drawn one by one over the area that is painted.
#include <algorithm>
#include <cmath>

#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "pdf/color/color_space.h"
#include "pdf/object/values.h"
#include "render/page/bbox_computer.h"
#include "render/page/patterns.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"
#include "render/page/stroke_reach.h"

namespace PDF {

namespace {

constexpr double LargestTile = 300000;  // device pixels
constexpr double MostCells = 20000;     // on one raster
// Overlapping cells may paint this many pixels, and beyond that cover a raster this many times.
constexpr double FreePixels = 1 << 28;
constexpr double MostLayers = 16;
constexpr int Uncolored = 2;

// The cells that reach into a range along one axis.
struct SCellRange {
  SCellRange(double boxLow, double boxHigh, double low, double high, double step)
      : first(std::floor((low - boxHigh) / step + Touch) + 1),
        count(std::ceil((high - boxLow) / step - Touch) - first) {}

  static constexpr double Touch = 1e-6;  // cells that merely touch the range are left out
  double first, count;
};

double GetPixelCount(BSE::CRect box, const BSE::CMatrix& toDevice) {
  return std::fabs(toDevice.GetDeterminant()) * box.GetWidth() * box.GetHeight();
}

class CImageRendererTilingPattern : public CImageRendererResource {
public:
  CImageRendererTilingPattern(const CObjectPtr& pattern, const BSE::CMatrix& matrix)
      : m_pattern(pattern),
        m_resources(pattern["Resources"]),
        m_matrix(matrix),
        m_box(GetRect(pattern["BBox"])),
        m_xStep(std::fabs(pattern["XStep"]->GetRealValue())),
        m_yStep(std::fabs(pattern["YStep"]->GetRealValue())),
        m_isUncolored(pattern["PaintType"]->GetIntegerValue() == Uncolored) {}

  EREI::CColGenPtr GetGenerator(CImageRenderer& renderer, const BSE::CIntRect& area) override;
  bool IsUncolored() const override { return m_isUncolored; }

private:
  void Prepare(CImageRenderer& renderer);
  void ShrinkToContent(CImageRendererDocument& document);
  BSE::CRect GetTile() const;
  EREI::CColGenPtr Draw(CImageRenderer& renderer, const BSE::CIntRect& area) const;
  EREI::CColGenPtr RepeatTile(CImageRenderer& renderer) const;
  EREI::CColGenPtr DrawArea(CImageRenderer& renderer, const BSE::CIntRect& area) const;
  CImageRenderer::STarget GetTarget(CImageRenderer& renderer, const BSE::CIntRect& pixels) const;
  BSE::CObjectPtr<REN::CTransparentSurface> DrawCells(CImageRenderer& renderer, const CImageRenderer::STarget& target,
                                                      const BSE::CMatrix& toPixels) const;

  const CObjectPtr m_pattern;
  const CObjectPtr m_resources;
  const BSE::CMatrix m_matrix;  // pattern space to the device
  BSE::CRect m_box;
  const double m_xStep, m_yStep;
  const bool m_isUncolored;
  bool m_isPrepared = false;
  bool m_blends = false;
  bool m_holdsEverywhere = false;  // the generator does; else there is one for each area
  EREI::CColGenPtr m_generator;
  BSE::CWorkLimit::CRoom m_room;  // for its raster
  CDrawnPaint m_areas;
};

EREI::CColGenPtr ReplaceByGray(const CImageRenderer& renderer) {
  BSE::Trace("D", "TilingPattern", "Pattern replaced by solid gray color");
  return renderer.CreateMidGray();
}

EREI::CColGenPtr CImageRendererTilingPattern::GetGenerator(CImageRenderer& renderer, const BSE::CIntRect& area) {
  if (m_holdsEverywhere) return m_generator;
  const CContentNesting::CInProgress isFirst(renderer.GetDocument().GetNesting(), m_pattern.Get());
  if (!isFirst) return nullptr;
  if (!m_isPrepared) Prepare(renderer);
  if (m_holdsEverywhere) return m_generator;
  // What lies under a blending pattern changes from fill to fill.
  if (m_blends) return Draw(renderer, area);
  return m_areas.Get(area, renderer.GetBounds(), [&](const BSE::CIntRect& part) { return Draw(renderer, part); });
}

EREI::CColGenPtr CImageRendererTilingPattern::Draw(CImageRenderer& renderer, const BSE::CIntRect& area) const {
  if (EREI::CColGenPtr cells = DrawArea(renderer, area)) return cells;
  if (EREI::CColGenPtr tile = RepeatTile(renderer)) return tile;
  return ReplaceByGray(renderer);
}

// Makes the paint if one serves for all areas.
void CImageRendererTilingPattern::Prepare(CImageRenderer& renderer) {
  m_isPrepared = m_holdsEverywhere = true;
  if (!(m_xStep > 0 && m_yStep > 0)) {
    m_generator = ReplaceByGray(renderer);
    return;
  }
  if (!m_matrix.IsValid()) return;
  if (GetPixelCount(m_box, m_matrix) > LargestTile) ShrinkToContent(renderer.GetDocument());
  if (m_box.IsEmpty()) return;
  m_blends = !m_isUncolored && renderer.GetDocument().UsesBlendModes(m_resources);
  if (!m_blends) m_generator = RepeatTile(renderer);
  m_holdsEverywhere = m_generator;
  if (m_holdsEverywhere)
    m_room.Take(std::min(GetPixelCount(GetTile(), m_matrix), LargestTile) * CDrawnPaint::PixelBytes);
}

// Many cells are much larger than what they show.
void CImageRendererTilingPattern::ShrinkToContent(CImageRendererDocument& document) {
  CBBoxComputer extent(document);
  if (!extent.Measure(m_pattern->OnGetDecodedStream(), m_resources, !m_isUncolored)) return;
  const double pixel = 1 / std::min(std::hypot(m_matrix.a, m_matrix.b), std::hypot(m_matrix.c, m_matrix.d));
  m_box = extent.PaintsNothing() ? BSE::CRect() : m_box.Intersect(Grow(extent.GetBox(), pixel));
}

// The part of pattern space that is repeated: a whole period, or without its gaps when these make it too large.
BSE::CRect CImageRendererTilingPattern::GetTile() const {
  const BSE::CRect period(m_box.x1, m_box.y1, m_box.x1 + m_xStep, m_box.y1 + m_yStep);
  return GetPixelCount(period, m_matrix) <= LargestTile ? period : period.Intersect(m_box);
}

// Null when the tile is too large, or overlapped by too many cells.
EREI::CColGenPtr CImageRendererTilingPattern::RepeatTile(CImageRenderer& renderer) const {
  // The tile stands upright on whole pixels, so it has no seams however the pattern is turned. Its size is rounded
  // down: when it is repeated a row may then be shown twice, but no hairline is ever left out.
  const BSE::CRect tile = GetTile();
  const auto countPixels = [](double extent) { return std::max(std::floor(extent + 0.01), 1.0); };
  const double xScale = std::hypot(m_matrix.a, m_matrix.b), yScale = std::hypot(m_matrix.c, m_matrix.d);
  const double width = countPixels(tile.GetWidth() * xScale), height = countPixels(tile.GetHeight() * yScale);
  if (tile.IsEmpty() || !(width * height <= LargestTile) || std::max(width, height) > CImageRenderer::LargestRaster)
    return nullptr;
  BSE::CMatrix toPixels(width / tile.GetWidth(), 0, 0, height / tile.GetHeight(), 0, 0);
  toPixels.Translate(-tile.x1, -tile.y1);

  const CImageRenderer::STarget target = GetTarget(renderer, {0, 0, int(width), int(height)});
  auto& cache = renderer.GetDocument().GetPageCache().tiles;
  const SPageCache::STileKey key{m_pattern.Get(), target.colorSpace, toPixels.a, toPixels.d, toPixels.e, toPixels.f};
  const auto* known = cache.Find(key);
  const auto raster = known ? known->value : DrawCells(renderer, target, toPixels);
  if (!raster) return nullptr;
  cache.Add(key, {m_pattern, raster}, size_t(width * height) * (raster->GetComponentCount() + 1));
  // An upright tile is shown pixel for pixel, so that all copies look alike: only its last row is ever shown twice.
  if (m_matrix.IsAxisAligned()) toPixels = BSE::CMatrix(xScale, 0, 0, yScale, 0, 0).Translate(-tile.x1, -tile.y1);
  const REN::SPatternMap map(toPixels, m_matrix, tile, m_xStep, m_yStep);
  return renderer.GetFactory().CreatePatternImage(raster, map, 0);
}

// Null when there are too many cells.
EREI::CColGenPtr CImageRendererTilingPattern::DrawArea(CImageRenderer& renderer, const BSE::CIntRect& area) const {
  CImageRenderer::STarget target = GetTarget(renderer, area);
  if (m_blends) target.backdrop = renderer.GetRaster();
  const auto raster = DrawCells(renderer, target, m_matrix);
  return raster ? renderer.GetFactory().CreateXObject(raster, area.x1, area.y1) : nullptr;
}

CImageRenderer::STarget CImageRendererTilingPattern::GetTarget(CImageRenderer& renderer,
                                                               const BSE::CIntRect& pixels) const {
  CImageRenderer::STarget target;
  target.colorSpace = m_isUncolored ? renderer.GetDocument().GetDeviceColorSpace(1) : renderer.GetBlendingColorSpace();
  target.pixels = pixels;
  return target;
}

// All cells that reach into the target's pixels. Null when they are too many.
BSE::CObjectPtr<REN::CTransparentSurface> CImageRendererTilingPattern::DrawCells(CImageRenderer& renderer,
                                                                                 const CImageRenderer::STarget& target,
                                                                                 const BSE::CMatrix& toPixels) const {
  BSE::CRect visible = ToRect(target.pixels);
  const double pixels = visible.GetWidth() * visible.GetHeight();
  BSE::CMatrix toPattern = toPixels;
  if (!toPattern.Invert()) return nullptr;
  toPattern.TransformRect(visible);
  const SCellRange columns(m_box.x1, m_box.x2, visible.x1, visible.x2, m_xStep);
  const SCellRange rows(m_box.y1, m_box.y2, visible.y1, visible.y2, m_yStep);
  const double cells = std::max(columns.count, 1.0) * std::max(rows.count, 1.0);
  const double painted = cells * std::min(GetPixelCount(m_box, toPixels), pixels);
  if (!(cells <= MostCells && painted <= FreePixels + MostLayers * pixels)) return nullptr;

  const BSE::CObjectPtr<CImageRenderer> painter = CImageRenderer::Create(renderer.GetDocument(), target);
  if (!painter) return nullptr;
  painter->ConcatMatrix(toPixels);
  for (int y = 0; y < rows.count; ++y) {
    for (int x = 0; x < columns.count; ++x) {
      const CImageRenderer::CStateScope scope(*painter);
      painter->ConcatMatrix(BSE::CMatrix(1, 0, 0, 1, (columns.first + x) * m_xStep, (rows.first + y) * m_yStep));
      painter->ClipToRect(m_box);
      if (!painter->IsClipEmpty())
        painter->Interpret(m_pattern->OnGetDecodedStream(), m_resources, nullptr, !m_isUncolored);
    }
  }
  if (target.backdrop) painter->GetRaster()->RemoveBackdrop();
  return BSE::CObjectPtr<REN::CTransparentSurface>(painter->GetRaster());
}

}  // namespace

BSE::CObjectPtr<CImageRendererResource> CreateTilingPattern(const CObjectPtr& pattern, const BSE::CMatrix& matrix) {
  return BSE::MakeObject<CImageRendererTilingPattern>(pattern, matrix);
}

}  // namespace PDF
