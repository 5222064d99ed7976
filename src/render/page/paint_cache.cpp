/*
 * Holds the solid colour generator and the pattern of one kind of paint. Update has to run before
 * GetGenerator, as it looks up the pattern and renews the solid colour if needed. GetGenerator
 * then returns the solid colour, the pattern, or the colour masked by the pattern.
 */
#include "render/page/paint_cache.h"

#include "pdf/color/color_space.h"
#include "pdfdoc/interpreter/graphics_state.h"
#include "render/page/patterns.h"
#include "render/page/renderer.h"

namespace PDF {

CPaintCache::CPaintCache() = default;
CPaintCache::~CPaintCache() = default;

void CPaintCache::SetColor(CImageRenderer& renderer, CColorSpace* colorSpace, const DOC::CColor& color) {
  colorSpace = renderer.GetDefaultColorSpaces().Replace(colorSpace);
  // The space is compared after its replacement, so other default colour spaces also lead to a new
  // generator.
  if (colorSpace == m_colorSpace && color == m_color) return;
  m_colorSpace = colorSpace;
  m_color = color;
  const bool isColor = colorSpace && color.IsSet() && colorSpace->GetFamily() != DOC::Pattern;
  m_solid = isColor ? renderer.GetFactory().CreateSolid(color, colorSpace) : nullptr;
}

bool CPaintCache::Update(CImageRenderer& renderer, CImageRendererResources& patterns,
                         const PDFDOC::CPaintParameters& paint) {
  if (!paint.pattern) {
    m_pattern = nullptr;
    SetColor(renderer, paint.colorSpace, paint.color);
    return m_solid;
  }
  m_pattern = patterns.Find(paint);
  // An uncoloured pattern is painted in the base space of its Pattern space. A coloured one leaves
  // the cached solid as it is.
  if (m_pattern && m_pattern->IsUncolored()) SetColor(renderer, paint.colorSpace->GetBaseColorSpace(), paint.color);
  return m_pattern;
}

EREI::CColGenPtr CPaintCache::GetGenerator(CImageRenderer& renderer, const BSE::CIntRect& area) const {
  if (!m_pattern) return m_solid;
  if (area.IsEmpty()) return nullptr;
  const EREI::CColGenPtr pattern = m_pattern->GetGenerator(renderer, area);
  if (!pattern || !m_pattern->IsUncolored() || !m_solid) return pattern;
  return renderer.GetFactory().CreateMasked(m_solid, pattern);
}

}  // namespace PDF
