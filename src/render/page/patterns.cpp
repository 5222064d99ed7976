#include "render/page/patterns.h"

namespace PDF {

CRendererPattern* CImageRendererResources::Find(CImageRenderer& renderer, const CObjectPtr& pattern) {
  auto [place, isNew] = m_patterns.try_emplace(pattern.Get());
  SEntry& entry = place->second;  // stays in place when making the pattern adds others
  if (isNew) {
    entry.object = pattern;
    switch (pattern["PatternType"]->GetIntegerValue()) {
      case 1:
        entry.pattern = CreateTilingPattern(renderer, pattern, m_matrix);
        break;
      case 2:
        entry.pattern = CreateShadingPattern(renderer, pattern, m_matrix);
        break;
    }
  }
  return entry.pattern;
}

}  // namespace PDF
