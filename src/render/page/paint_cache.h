// The colour generator of a fill or stroke colour, made anew only when the colour changes.
#pragma once

#include "bse/object.h"
#include "doc/color.h"
#include "pdf/object/object.h"
#include "render/raster/col_gen_factory.h"

namespace PDFDOC {
struct CPaintParameters;
}

namespace PDF {

class CColorSpace;
class CImageRenderer;
class CImageRendererResources;
class CRendererPattern;

class CPaintCache {
public:
  CPaintCache();
  ~CPaintCache();
  CPaintCache(const CPaintCache&);
  CPaintCache& operator=(const CPaintCache&);

  // Whether there is something to paint with: false without a colour space, for an opacity of 0 and for a pattern that
  // does not exist. Patterns are looked up among those of the content that is being painted.
  bool Update(CImageRenderer& renderer, CImageRendererResources& patterns, const PDFDOC::CPaintParameters& paint);

  // Whether the generator depends on the area: it should then be no larger than needed.
  bool DependsOnArea() const { return m_pattern; }

  // The generator for a fill that stays within the area (device pixels). Null when nothing can be painted there.
  EREI::CColGenPtr GetGenerator(CImageRenderer& renderer, const BSE::CRect& area) const;

private:
  CColorSpace* m_colorSpace = nullptr;
  DOC::CColor m_color;
  CObjectPtr m_patternObject;
  BSE::CObjectPtr<CRendererPattern> m_pattern;  // null for plain colours
  EREI::CColGenPtr m_generator;                 // null for patterns
  EREI::CColGenPtr m_colorGenerator;            // the colour of an uncoloured pattern
};

}  // namespace PDF
