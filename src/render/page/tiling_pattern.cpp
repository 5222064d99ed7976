// Tiling patterns.
//
// A small cell is drawn once into a raster that is then repeated. Large cells, and cells whose content blends with what
// lies under it, are drawn anew for each area that is painted.
#include <algorithm>
#include <cmath>

#include "bse/trace.h"
#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/object/values.h"
#include "render/page/bbox_computer.h"
#include "render/page/patterns.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"

namespace PDF {

namespace {

constexpr double kLargestCell = 300000;  // device pixels
constexpr int kMostCells = 20000;        // in one area
constexpr int kMostCopies = 21;          // of overlapping cells along each axis of a raster

// Cells [first, last] along one axis that reach into a range.
struct SCellRange {
  double first, last;
  SCellRange(double boxLow, double boxHigh, double low, double high, double step)
      : first(std::ceil((low - boxHigh) / step)), last(std::floor((high - boxLow) / step)) {}
  double GetCount() const { return last - first + 1; }
};

class CImageRendererTilingPattern : public CRendererPattern {
public:
  CImageRendererTilingPattern(CImageRenderer& renderer, const CObjectPtr& pattern, const BSE::CMatrix& matrix);

  EREI::CColGenPtr GetGenerator(CImageRenderer& renderer, const BSE::CRect& area) override;
  bool IsUncolored() const override { return m_uncolored; }

private:
  bool HasBlendModes() const;
  double GetDeviceArea(const BSE::CRect& box) const;
  bool DrawCell(CImageRenderer& renderer);
  EREI::CColGenPtr DrawArea(CImageRenderer& renderer, const BSE::CRect& area);
  void DrawCopy(CImageRenderer& painter, const BSE::CMatrix& toRaster, double dx, double dy) const;
  CColorSpace* GetCellColorSpace(CImageRenderer& renderer) const;

  CObjectPtr m_pattern;
  BSE::CMatrix m_matrix;  // pattern space to the device
  BSE::CRect m_box;
  double m_xStep;
  double m_yStep;
  bool m_uncolored;
  bool m_blends = false;
  bool m_prepared = false;
  EREI::CColGenPtr m_generator;
};

CImageRendererTilingPattern::CImageRendererTilingPattern(CImageRenderer& renderer, const CObjectPtr& pattern,
                                                         const BSE::CMatrix& matrix)
    : m_pattern(pattern),
      m_matrix(matrix),
      m_box(GetRect(pattern["BBox"])),
      m_xStep(std::fabs(pattern["XStep"]->GetRealValue())),
      m_yStep(std::fabs(pattern["YStep"]->GetRealValue())),
      m_uncolored(pattern["PaintType"]->GetIntegerValue() == 2) {
  if (CObjectPtr own = pattern["Matrix"]) m_matrix.Concat(GetMatrix(own));
}

// Whether a graphics state of the cell blends: it then has to be drawn on what lies under it.
bool CImageRendererTilingPattern::HasBlendModes() const {
  CObjectPtr states = m_pattern["Resources"]["ExtGState"];
  for (int i = states->GetBegin(); i != states->GetEnd(); i = states->GetNext(i)) {
    CObjectPtr mode = states->GetValue(i)["BM"];
    if (mode->IsArray() && mode->GetSize() == 1) mode = mode[0];
    if (mode && !EqualsName(mode, "Normal") && !EqualsName(mode, "Compatible")) return true;
  }
  return false;
}

double CImageRendererTilingPattern::GetDeviceArea(const BSE::CRect& box) const {
  BSE::CRect device = box;
  m_matrix.TransformRect(device);
  return device.GetWidth() * device.GetHeight();
}

CColorSpace* CImageRendererTilingPattern::GetCellColorSpace(CImageRenderer& renderer) const {
  return m_uncolored ? renderer.GetDocument().GetDocument()->GetStandardColorSpace(0)
                     : renderer.GetBlendingColorSpace();
}

EREI::CColGenPtr CImageRendererTilingPattern::GetGenerator(CImageRenderer& renderer, const BSE::CRect& area) {
  if (m_generator) return m_generator;
  // A pattern that is being drawn cannot be part of itself.
  if (m_pattern->IsLocked() || m_box.IsEmpty()) return nullptr;
  CObjectLock inProgress(m_pattern);

  if (!m_prepared) {
    m_prepared = true;
    if (!(m_xStep > 0 && m_yStep > 0)) {
      BSE::Trace("D", "TilingPattern", "Pattern replaced by solid gray color");
      return m_generator = renderer.CreateMidGray();
    }
    m_blends = HasBlendModes();
    if (!m_blends && DrawCell(renderer)) return m_generator;
  }
  return DrawArea(renderer, area);
}

void CImageRendererTilingPattern::DrawCopy(CImageRenderer& painter, const BSE::CMatrix& toRaster, double dx,
                                           double dy) const {
  painter.ResetState(0);
  BSE::CMatrix matrix = toRaster;
  painter.SaveGraphicsState();
  painter.SetTransformation(matrix.Translate(dx, dy));
  painter.ClipToRect(m_box);
  if (!painter.IsClipEmpty())
    painter.Interpret(m_pattern->OnGetDecodedStream(), m_pattern["Resources"], nullptr, !m_uncolored);
  painter.ResetState(0);
}

// False when the cell is better drawn for each area.
bool CImageRendererTilingPattern::DrawCell(CImageRenderer& renderer) {
  BSE::CRect box = m_box;
  if (GetDeviceArea(box) > kLargestCell) {
    // Many cells are much larger than what they show.
    CBBoxComputer extent(renderer.GetDocument());
    if (!extent.Measure(m_pattern->OnGetDecodedStream(), m_pattern["Resources"], !m_uncolored)) return false;
    box = box.Intersect(extent.GetBox());
    if (box.IsEmpty() || GetDeviceArea(box) >= kLargestCell) return false;
  }
  const double columns = std::ceil(box.GetWidth() / m_xStep - 1e-6), rows = std::ceil(box.GetHeight() / m_yStep - 1e-6);
  if (columns > kMostCopies / 2 || rows > kMostCopies / 2) return false;

  CImageRenderer::STarget target;
  target.colorSpace = GetCellColorSpace(renderer);
  target.area = box;
  target.matrix = m_matrix;
  target.placement = CImageRenderer::EPlacement::eRounded;
  BSE::CObjectPtr<CImageRenderer> painter = CImageRenderer::Create(renderer.GetDocument(), target);
  if (!painter) return false;

  // Neighbours that overlap the cell are part of it.
  const int nx = static_cast<int>(columns) - 1, ny = static_cast<int>(rows) - 1;
  for (int y = -ny; y <= ny; ++y)
    for (int x = -nx; x <= nx; ++x) DrawCopy(*painter, painter->GetDeviceMatrix(), x * m_xStep, y * m_yStep);

  const REN::SPatternMap map(painter->GetDeviceMatrix(), m_matrix, box, m_xStep, m_yStep);
  EREI::CColGenFactory& factory = renderer.GetSurface().GetFactory();
  m_generator = m_uncolored ? factory.CreateUncoloredPatternImage(painter->GetRaster(), map, REN::ImageReady)
                            : factory.CreatePatternImage(painter->GetRaster(), map, REN::ImageReady);
  return true;
}

EREI::CColGenPtr CImageRendererTilingPattern::DrawArea(CImageRenderer& renderer, const BSE::CRect& area) {
  const BSE::CIntRect pixels = BSE::CIntRect::Around(area.Intersect(renderer.GetClip().GetBox()));
  BSE::CMatrix toPattern = m_matrix;
  if (pixels.IsEmpty() || !toPattern.Invert()) return nullptr;
  const BSE::CRect device(pixels.x1, pixels.y1, pixels.x2, pixels.y2);
  BSE::CRect visible = device;
  toPattern.TransformRect(visible);
  const SCellRange columns(m_box.x1, m_box.x2, visible.x1, visible.x2, m_xStep);
  const SCellRange rows(m_box.y1, m_box.y2, visible.y1, visible.y2, m_yStep);
  if (!(columns.GetCount() * rows.GetCount() <= kMostCells)) {
    BSE::Trace("D", "TilingPattern", "Pattern replaced by solid gray color");
    return renderer.CreateMidGray();
  }

  CImageRenderer::STarget target;
  target.colorSpace = GetCellColorSpace(renderer);
  target.area = device;
  if (m_blends && !m_uncolored) {
    target.kind.hasBackdrop = true;
    target.backdrop = renderer.GetRaster();
    target.backdropX = pixels.x1;
    target.backdropY = pixels.y1;
  }
  BSE::CObjectPtr<CImageRenderer> painter = CImageRenderer::Create(renderer.GetDocument(), target);
  if (!painter) return nullptr;
  BSE::CMatrix toRaster = painter->GetDeviceMatrix();
  toRaster.Concat(m_matrix);
  for (double y = rows.first; y <= rows.last; ++y)
    for (double x = columns.first; x <= columns.last; ++x) DrawCopy(*painter, toRaster, x * m_xStep, y * m_yStep);
  if (target.kind.hasBackdrop) painter->GetRaster()->RemoveBackdrop();
  return renderer.GetSurface().GetFactory().CreateXObject(painter->GetRaster(), pixels.x1, pixels.y1);
}

}  // namespace

BSE::CObjectPtr<CRendererPattern> CreateTilingPattern(CImageRenderer& renderer, const CObjectPtr& pattern,
                                                      const BSE::CMatrix& matrix) {
  return BSE::CObjectPtr<CRendererPattern>(new CImageRendererTilingPattern(renderer, pattern, matrix));
}

}  // namespace PDF
