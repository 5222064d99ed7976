#include "render/raster/clip_path.h"

#include <algorithm>
#include <cmath>

#include "bse/work_limit.h"
#include "render/raster/rasterizer.h"
#include "render/raster/vertex_source.h"

namespace REN {

BSE::CObjectPtr<CClipPath> CClipPath::Create(const BSE::CRect& rect) { return new CClipPath(rect); }

BSE::CObjectPtr<CClipPath> CClipPath::Intersect(const BSE::CRect& rect) {
  if (IsEmpty()) return this;
  if (rect.x1 <= m_box.x1 && rect.y1 <= m_box.y1 && rect.x2 >= m_box.x2 && rect.y2 >= m_box.y2) return this;
  if (IsRectangle()) return Create(m_box.Intersect(rect));
  CPathStream path;
  path.AddRect(rect);
  return Rasterize(path, false);
}

BSE::CObjectPtr<CClipPath> CClipPath::Intersect(IVertexSource& path, bool evenOdd) {
  if (IsEmpty()) return this;
  CPathStream recording;
  const BSE::CPath* vertices = path.GetRecording();
  if (!vertices) {
    recording.Append(path);
    vertices = &recording;
  }
  BSE::CRect rect;
  if (IsUprightRect(*vertices, rect)) return Intersect(rect);
  CPathVertexSource source(*vertices);
  return Rasterize(source, evenOdd);
}

BSE::CObjectPtr<CClipPath> CClipPath::Rasterize(IVertexSource& path, bool evenOdd) {
  BSE::CObjectPtr<CClipPath> clip(new CClipPath(BSE::CRect()));
  CRasterizer rasterizer;
  rasterizer.SetSize(static_cast<int>(std::ceil(m_box.x2)), static_cast<int>(std::ceil(m_box.y2)));
  rasterizer.SetClip(this);
  rasterizer.SetEvenOdd(evenOdd);
  if (!rasterizer.AddPath(path)) return clip;

  int left = INT32_MAX, right = 0;
  rasterizer.Sweep([&](int y, const SSpan& span) {
    if (clip->m_rows.empty()) clip->m_top = y;
    while (clip->m_top + clip->m_rows.size() <= size_t(y)) clip->m_rows.push_back(clip->m_runs.size());
    int64_t mask = -1;
    if (span.mask) {
      mask = clip->m_mask.size();
      clip->m_mask.insert(clip->m_mask.end(), span.mask, span.mask + span.length);
    }
    clip->m_runs.push_back({span.x, span.length, span.coverage, mask});
    left = std::min(left, span.x);
    right = std::max(right, span.x + span.length);
  });
  // Saved states keep their clips, so what is unusually large counts many times: that bounds the memory.
  constexpr size_t UsualBytes = 128 << 10, LargeWork = 20;
  const size_t bytes = clip->m_runs.size() * sizeof(SRun) + clip->m_mask.size();
  BSE::CWorkLimit::Spend(bytes > UsualBytes ? bytes * LargeWork : bytes);
  if (clip->m_rows.empty()) return clip;
  clip->m_box = BSE::CRect(left, clip->m_top, right, clip->m_top + double(clip->m_rows.size()));
  clip->m_rows.push_back(clip->m_runs.size());
  clip->m_mask.resize(clip->m_mask.size() + RowPadding);
  return clip;
}

bool CClipPath::Contains(const BSE::CIntRect& pixels) const {
  if (pixels.x1 < m_box.x1 || pixels.y1 < m_box.y1 || pixels.x2 > m_box.x2 || pixels.y2 > m_box.y2) return false;
  for (int y = pixels.y1; !IsRectangle() && y < pixels.y2; ++y) {
    const auto runs = GetRuns(y, pixels.x1);
    if (runs.empty()) return false;
    const SRun& run = runs.front();
    if (run.mask >= 0 || run.coverage < 255 || run.x > pixels.x1 || run.x + run.length < pixels.x2) return false;
  }
  return true;
}

std::span<const CClipPath::SRun> CClipPath::GetRuns(int y, int x) const {
  if (y < m_top || size_t(y - m_top) + 1 >= m_rows.size()) return {};
  const auto end = m_runs.begin() + m_rows[y - m_top + 1];
  auto endsBefore = [x](const SRun& run) { return run.x + run.length <= x; };
  return {std::partition_point(m_runs.begin() + m_rows[y - m_top], end, endsBefore), end};
}

BSE::CObjectPtr<CClipPath> CRecentClips::Intersect(CClipPath* clip, CPathStream&& path, bool evenOdd) {
  auto isSameClip = [clip](const CClipPath* other) {
    return other == clip || (other && other->IsRectangle() && clip->IsRectangle() && other->GetBox() == clip->GetBox());
  };
  auto entry = std::ranges::find_if(m_entries, [&](const SEntry& known) {
    return known.evenOdd == evenOdd && isSameClip(known.clip) && known.path == path;
  });
  if (entry == m_entries.end()) {
    BSE::CObjectPtr<CClipPath> result = clip->Intersect(path, evenOdd);
    if (result->IsRectangle()) return result;
    *--entry = {clip, std::move(result), std::move(path), evenOdd};
  }
  std::rotate(m_entries.begin(), entry, entry + 1);
  return m_entries.front().result;
}

}  // namespace REN
