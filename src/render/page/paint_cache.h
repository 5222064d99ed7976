// The colour generator of a fill or stroke colour, made anew only when the colour changes.
#pragma once

#include "bse/geometry.h"
#include "bse/object.h"
#include "doc/color.h"
#include "render/paint/col_gen_factory.h"

namespace PDFDOC {
struct CPaintParameters;
}

namespace PDF {

class CColorSpace;
class CImageRenderer;
class CImageRendererResources;
class CImageRendererResource;

class CPaintCache {
public:
  CPaintCache();
  ~CPaintCache();

  // Whether there is something to paint with: false for a colour without components and for a pattern that does not
  // exist. Patterns are looked up among those of the content that is being painted.
  bool Update(CImageRenderer& renderer, CImageRendererResources& patterns, const PDFDOC::CPaintParameters& paint);

  // Patterns may be drawn for the very area that is asked for: it should be no larger than needed.
  bool IsPattern() const { return m_pattern; }

  // The generator for a fill that stays within the area. Null when nothing can be painted there.
  EREI::CColGenPtr GetGenerator(CImageRenderer& renderer, const BSE::CIntRect& area) const;

private:
  void SetColor(CImageRenderer& renderer, CColorSpace* colorSpace, const DOC::CColor& color);

  CColorSpace* m_colorSpace = nullptr;
  DOC::CColor m_color;
  EREI::CColGenPtr m_solid;  // of the two above; an uncoloured pattern is painted in it
  BSE::CObjectPtr<CImageRendererResource> m_pattern;
};

}  // namespace PDF
