/*
 * Finds the pattern object for a paint, building it on first use from the pattern's dictionary.
 * Find first walks to the resources of the content that chose the pattern, then uses both the
 * cache and the space of that level, so inherited patterns keep their place.
 */
#include "render/page/patterns.h"

#include "bse/containers/recent_cache.h"
#include "pdf/object/values.h"
#include "pdfdoc/interpreter/graphics_state.h"

namespace PDF {

namespace {

// Each may hold a raster as large as the page, and some pages bring a pattern for each of their shapes.
constexpr size_t KeptPatterns = 16;

enum EPatternType { Tiling = 1, Shading = 2 };

// The matrix is a copy, so the caller's space stays as it is when the pattern's own matrix is
// joined to it.
BSE::CObjectPtr<CImageRendererResource> CreatePattern(const CObjectPtr& pattern, BSE::CMatrix matrix) {
  matrix.Concat(GetMatrix(pattern["Matrix"]));
  switch (pattern["PatternType"]->GetIntegerValue()) {
    case Tiling:
      return CreateTilingPattern(pattern, matrix);
    case Shading:
      return CreateShadingPattern(pattern, matrix);
  }
  return nullptr;
}

}  // namespace

CImageRendererResources& CImageRendererResources::GetSelector(const PDFDOC::CPaintParameters& paint) {
  CImageRendererResources* selector = this;
  for (int level = paint.patternLevel; level > 0 && selector->m_outer; --level) selector = selector->m_outer;
  return *selector;
}

BSE::CObjectPtr<CImageRendererResource> CImageRendererResources::Find(const PDFDOC::CPaintParameters& paint) {
  CImageRendererResources& selector = GetSelector(paint);
  // Compared by identity: two equal dictionaries get an entry each.
  auto matches = [&](const SEntry& entry) { return entry.object.Get() == paint.pattern.Get(); };
  auto make = [&] { return SEntry{paint.pattern, CreatePattern(paint.pattern, selector.m_space)}; };
  return FindOrAddRecent(selector.m_recent, KeptPatterns, matches, make).pattern;
}

}  // namespace PDF
