// The soft masks that a renderer paints through, kept until others have taken their place.
#pragma once

#include <vector>

#include "bse/geometry.h"
#include "pdf/object/object.h"
#include "render/page/drawn_area.h"
#include "render/raster/soft_mask.h"

namespace PDFDOC {
struct CRenderingParameters;
}

namespace PDF {

class CImageRenderer;

class CSoftMaskCache {
public:
  // The state's mask, right within the area and valid until the next call. Null when its dictionary makes no usable
  // mask: everything is then painted without one. The resources serve a mask that has none.
  const REN::CSoftMask* Get(CImageRenderer& renderer, const PDFDOC::CRenderingParameters& rendering,
                            const CObjectPtr& resources, const BSE::CIntRect& area);

private:
  struct SEntry {
    CObjectPtr dictionary;
    BSE::CMatrix matrix;  // from the space in which the mask was set to the device
    CDrawnArea area;
    BSE::CObjectPtr<REN::CSoftMask> mask;
  };

  SEntry& FindOrAdd(const CObjectPtr& dictionary, const BSE::CMatrix& matrix);

  std::vector<SEntry> m_recent;  // the latest first
};

}  // namespace PDF
