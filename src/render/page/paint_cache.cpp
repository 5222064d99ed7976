#include "render/page/paint_cache.h"

#include "pdf/color/color_space.h"
#include "pdfdoc/graphics_state.h"
#include "render/page/patterns.h"
#include "render/page/renderer.h"

namespace PDF {

CPaintCache::CPaintCache() = default;
CPaintCache::~CPaintCache() = default;
CPaintCache::CPaintCache(const CPaintCache&) = default;
CPaintCache& CPaintCache::operator=(const CPaintCache&) = default;

bool CPaintCache::Update(CImageRenderer& renderer, CImageRendererResources& patterns,
                         const PDFDOC::CPaintParameters& paint) {
  if (paint.colorSpace == m_colorSpace && paint.pattern.Get() == m_patternObject.Get() && paint.color == m_color) {
    return m_generator || m_pattern;
  }
  m_colorSpace = paint.colorSpace;
  m_color = paint.color;
  m_patternObject = paint.pattern;
  m_pattern = nullptr;
  m_generator = nullptr;
  m_colorGenerator = nullptr;
  if (!m_colorSpace) return false;

  EREI::CColGenFactory& factory = renderer.GetSurface().GetFactory();
  if (m_colorSpace->GetFamily() != DOC::kPattern) {
    if (m_color.IsSet()) m_generator = factory.CreateSolid(m_color, m_colorSpace);
    return m_generator;
  }
  if (!m_patternObject) return false;
  m_pattern = patterns.Find(renderer, m_patternObject);
  if (!m_pattern) return false;
  CColorSpace* base = m_colorSpace->GetBaseColorSpace();
  if (m_pattern->IsUncolored() && base) m_colorGenerator = factory.CreateSolid(m_color, base);
  return true;
}

EREI::CColGenPtr CPaintCache::GetGenerator(CImageRenderer& renderer, const BSE::CRect& area) const {
  if (!m_pattern) return m_generator;
  EREI::CColGenPtr pattern = m_pattern->GetGenerator(renderer, area);
  if (!pattern || !m_colorGenerator) return pattern;
  return renderer.GetSurface().GetFactory().CreateShaped(m_colorGenerator, pattern);
}

}  // namespace PDF
