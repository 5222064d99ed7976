// The soft masks that a renderer paints through, kept until others have taken their place.
#pragma once

#include <vector>

#include "bse/geometry.h"
#include "pdf/object/object.h"
#include "render/raster/soft_mask.h"

namespace PDF {

class CImageRenderer;

class CRendererSoftMask {
public:
  // The mask for what the renderer paints next: null when the dictionary makes no usable mask, and everything is then
  // painted without one. `fromMask` leads from the user space in which the mask was set to the present one. The result
  // stays valid until the next call.
  const REN::CSoftMask* Get(CImageRenderer& renderer, const CObjectPtr& dictionary, const BSE::CMatrix& fromMask,
                            const CObjectPtr& resources);

private:
  struct SEntry {
    CObjectPtr dictionary;
    BSE::CMatrix matrix;  // the mask's user space to the device
    BSE::CRect area;      // the mask is right within it
    BSE::CObjectPtr<REN::CSoftMask> mask;
  };
  std::vector<SEntry> m_entries;  // the latest at the end
};

}  // namespace PDF
