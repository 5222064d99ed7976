// The patterns that a piece of content paints with.
//
// A pattern lies in the space that held when its content began, so each page, form and group has patterns of its own.
// They are made when something is first painted with them.
#pragma once

#include <optional>
#include <vector>

#include "bse/geometry.h"
#include "bse/object.h"
#include "bse/work_limit.h"
#include "pdf/object/object.h"
#include "render/page/drawn_area.h"
#include "render/paint/col_gen_factory.h"

namespace PDFDOC {
struct CPaintParameters;
}

namespace PDF {

class CImageRenderer;

// A pattern in its place on one renderer's raster.
class CImageRendererResource : public BSE::CObject {
public:
  // A paint that holds within the area; null when nothing can be painted there.
  virtual EREI::CColGenPtr GetGenerator(CImageRenderer& renderer, const BSE::CIntRect& area) = 0;

  // Only the shape comes from the pattern, the colour from the content.
  virtual bool IsUncolored() const { return false; }
};

// The matrix leads from the pattern's own space to the device.
BSE::CObjectPtr<CImageRendererResource> CreateTilingPattern(const CObjectPtr& pattern, const BSE::CMatrix& matrix);
BSE::CObjectPtr<CImageRendererResource> CreateShadingPattern(const CObjectPtr& pattern, const BSE::CMatrix& matrix);

// A paint that is drawn in advance into a raster, for no more of the device than is needed.
class CDrawnPaint {
public:
  static constexpr int PixelBytes = 5;

  // The paint for the needed pixels: that of the last time, or what draw(area) gives. When pages with very many such
  // paints leave no room to keep it, it is drawn again each time.
  template <class Draw>
  EREI::CColGenPtr Get(const BSE::CIntRect& needed, const BSE::CIntRect& everything, Draw draw) {
    if (!m_area.Renew(needed, everything)) return m_paint;
    const BSE::CIntRect area = m_area.Get();
    m_paint = nullptr;
    if (m_room.emplace().TakeSpare(int64_t(PixelBytes) * area.GetWidth() * area.GetHeight()))
      return m_paint = draw(area);
    m_area = {};
    return draw(needed);
  }

private:
  CDrawnArea m_area;
  EREI::CColGenPtr m_paint;
  std::optional<BSE::CWorkLimit::CRoom> m_room;
};

class CImageRendererResources : public BSE::CObject {
public:
  // Patterns lie in the space that the matrix maps to the device. But those that come with an inherited state were
  // chosen by the outer content, and stay where they lie there.
  explicit CImageRendererResources(const BSE::CMatrix& space, CImageRendererResources* outer = nullptr)
      : m_space(space), m_outer(outer) {}

  // Null for anything that is no pattern.
  BSE::CObjectPtr<CImageRendererResource> Find(const PDFDOC::CPaintParameters& paint);

  const BSE::CMatrix& GetSpace(const PDFDOC::CPaintParameters& paint) { return GetSelector(paint).m_space; }

private:
  struct SEntry {
    CObjectPtr object;
    BSE::CObjectPtr<CImageRendererResource> pattern;
  };

  // Those of the content that has selected the pattern.
  CImageRendererResources& GetSelector(const PDFDOC::CPaintParameters& paint);

  BSE::CMatrix m_space;
  BSE::CObjectPtr<CImageRendererResources> m_outer;
  std::vector<SEntry> m_recent;  // the latest first
};

}  // namespace PDF
