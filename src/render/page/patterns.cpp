#include "render/page/patterns.h"

#include "bse/recent_cache.h"
#include "pdf/object/values.h"
#include "pdfdoc/interpreter/graphics_state.h"

namespace PDF {

namespace {

// Each may hold a raster as large as the page, and some pages bring a pattern for each of their shapes.
constexpr size_t KeptPatterns = 16;

enum EPatternType { Tiling = 1, Shading = 2 };

BSE::CObjectPtr<CRendererPattern> CreatePattern(const CObjectPtr& pattern, BSE::CMatrix matrix) {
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

CImageRendererResources::CImageRendererResources(const BSE::CMatrix& space, CImageRendererResources* outer,
                                                 const PDFDOC::CGraphicsState* inherited)
    : m_space(space), m_outer(outer) {
  if (outer && inherited) m_inherited = {inherited->GetFill().pattern, inherited->GetStroke().pattern};
}

bool CImageRendererResources::IsInherited(const CObjectPtr& pattern) const {
  return pattern && (pattern.Get() == m_inherited[0].Get() || pattern.Get() == m_inherited[1].Get());
}

const BSE::CMatrix& CImageRendererResources::GetSpace(const CObjectPtr& pattern) const {
  return IsInherited(pattern) ? m_outer->GetSpace(pattern) : m_space;
}

BSE::CObjectPtr<CRendererPattern> CImageRendererResources::Find(const CObjectPtr& pattern) {
  if (IsInherited(pattern)) return m_outer->Find(pattern);
  auto matches = [&](const SEntry& entry) { return entry.object.Get() == pattern.Get(); };
  auto make = [&] { return SEntry{pattern, CreatePattern(pattern, m_space)}; };
  return FindOrAddRecent(m_recent, KeptPatterns, matches, make).pattern;
}

}  // namespace PDF
