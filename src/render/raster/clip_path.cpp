/*
 * Narrows clips and answers which pixels they let through. Intersect takes the cheapest way: the
 * same clip, a smaller rectangle, or Rasterize, which sweeps the path within the old box and cuts
 * its spans by the old runs. AddRun and AddCommonRun gather the result row by row, and FinishRuns
 * must follow before GetRuns or Contains can read it. CRecentClips sits in front and hands out
 * earlier results again.
 */
#include "render/raster/clip_path.h"

#include <algorithm>
#include <cmath>

#include "bse/work_limit.h"
#include "render/path/vertex_source.h"
#include "render/raster/rasterizer.h"

namespace REN {

BSE::CObjectPtr<CClipPath> CClipPath::Create(const BSE::CRect& rect) { return new CClipPath(rect); }

BSE::CObjectPtr<CClipPath> CClipPath::Intersect(const BSE::CRect& rect) {
  if (IsEmpty()) return this;
  if (rect.x1 <= m_box.x1 && rect.y1 <= m_box.y1 && rect.x2 >= m_box.x2 && rect.y2 >= m_box.y2) return this;
  // The box keeps its fractions here; nothing is rounded to pixels.
  if (IsRectangle()) return Create(m_box.Intersect(rect));
  CPathStream path;
  path.AddRect(rect);
  return Rasterize(path, false);
}

BSE::CObjectPtr<CClipPath> CClipPath::Intersect(IVertexSource& path, bool evenOdd) {
  if (IsEmpty()) return this;
  CPathStream recording;
  const BSE::CPath* vertices = path.GetRecording();
  // The rectangle test needs the whole path at once, so a source that can only be streamed is
  // recorded first.
  if (!vertices) {
    recording.Append(path);
    vertices = &recording;
  }
  BSE::CRect rect;
  if (IsUprightRect(*vertices, rect)) return Intersect(rect);
  // Reads from the first vertex with a position of its own, wherever the caller's source stands.
  PDF::CPathVertexSourceAdapter source(*vertices);
  return Rasterize(source, evenOdd);
}

BSE::CObjectPtr<CClipPath> CClipPath::Rasterize(IVertexSource& path, bool evenOdd) {
  BSE::CObjectPtr<CClipPath> clip(new CClipPath(BSE::CRect()));
  // Only the box limits the rasterizer. The rows of this clip are applied in the sweep below.
  const CClipPath limits(m_box);
  CRasterizer rasterizer;
  // Rounded up, so that a box ending at 99.5 still has its pixel 99.
  rasterizer.SetSize(static_cast<int>(std::ceil(m_box.x2)), static_cast<int>(std::ceil(m_box.y2)));
  rasterizer.SetClip(&limits);
  rasterizer.SetEvenOdd(evenOdd);
  if (!rasterizer.AddPath(path)) return clip;

  rasterizer.Sweep([&](int y, const SSpan& span) {
    if (IsRectangle()) return clip->AddRun(y, span);
    for (const SRun& run : GetRuns(y, span.x)) {
      if (run.x >= span.x + span.length) break;
      // Offsets count from the start of the span and of the run. A span from 10, 20 long, and a
      // run from 5, 10 long, share 5 pixels from 10: offset 0 in the span, 5 in the run.
      const int x = std::max(span.x, run.x);
      const SSpan part = span.GetPart(x - span.x, run.x + run.length - x);
      clip->AddCommonRun(y, part, GetSpan(run).GetPart(x - run.x, part.length));
    }
  });
  clip->FinishRuns();
  return clip;
}

// Rows that were skipped get the same start as the next one, which makes them empty: after row 3,
// a run in row 6 adds equal starts for 4, 5 and 6. The starts must be written before the run is
// added.
void CClipPath::AddRun(int y, const SSpan& span) {
  if (m_rows.empty()) m_top = y;
  while (m_top + m_rows.size() <= size_t(y)) m_rows.push_back(m_runs.size());
  // A position, not a pointer, since m_mask moves as it grows. It is taken before the bytes are
  // appended and so points at the first of them.
  m_runs.push_back({span.x, span.length, span.coverage, span.mask ? int64_t(m_mask.size()) : -1});
  if (span.mask) m_mask.insert(m_mask.end(), span.mask, span.mask + span.length);
}

// The smaller coverage holds: a product would eat the edge of a clip that is set again and again.
void CClipPath::AddCommonRun(int y, const SSpan& a, const SSpan& b) {
  if (!a.mask && !b.mask) return AddRun(y, {a.x, a.length, std::min(a.coverage, b.coverage)});
  // Swapped, so that below it is a that has the mask.
  if (!a.mask) return AddCommonRun(y, b, a);
  AddRun(y, a);
  // Taken after AddRun, which may have moved m_mask. The copy made there is lowered in place.
  Byte* mask = &m_mask[m_runs.back().mask];
  for (int i = 0; i < a.length; ++i) mask[i] = std::min<Byte>(mask[i], b.mask ? b.mask[i] : b.coverage);
}

void CClipPath::FinishRuns() {
  // Without runs the clip keeps its empty box and counts as a rectangle.
  if (m_rows.empty()) return;
  int left = INT32_MAX, right = 0;
  for (const SRun& run : m_runs) {
    left = std::min(left, run.x);
    right = std::max(right, run.x + run.length);
  }
  m_box = BSE::CRect(left, m_top, right, m_top + double(m_rows.size()));
  // The end of the last row, which GetRuns needs. Added after the box is computed, or the box
  // would be a row too tall.
  m_rows.push_back(m_runs.size());
  m_mask.resize(m_mask.size() + RowPadding);
  const size_t bytes = m_runs.size() * sizeof(SRun) + m_mask.size();
  BSE::CWorkLimit::Spend(bytes);
  m_room.Take(bytes);
}

bool CClipPath::Contains(const BSE::CIntRect& pixels) const {
  if (pixels.x1 < m_box.x1 || pixels.y1 < m_box.y1 || pixels.x2 > m_box.x2 || pixels.y2 > m_box.y2) return false;
  for (int y = pixels.y1; !IsRectangle() && y < pixels.y2; ++y) {
    const auto runs = GetRuns(y, pixels.x1);
    if (runs.empty()) return false;
    const SRun& run = runs.front();
    // One solid run must span the whole width. Two that touch give false, though they hide
    // nothing.
    if (run.mask >= 0 || run.coverage < 255 || run.x > pixels.x1 || run.x + run.length < pixels.x2) return false;
  }
  return true;
}

std::span<const CClipPath::SRun> CClipPath::GetRuns(int y, int x) const {
  // The last entry of m_rows is an end, not a row: four entries make three rows. A rectangle gives
  // no runs either, so callers ask IsRectangle first.
  if (y < m_top || size_t(y - m_top) + 1 >= m_rows.size()) return {};
  const auto end = m_runs.begin() + m_rows[y - m_top + 1];
  auto endsBefore = [x](const SRun& run) { return run.x + run.length <= x; };
  // Runs lie from left to right without overlap, so their ends ascend and can be searched by
  // halves. A run from 5, 10 long, is kept for x = 14 and passed over for x = 15.
  return {std::partition_point(m_runs.begin() + m_rows[y - m_top], end, endsBefore), end};
}

BSE::CObjectPtr<CClipPath> CRecentClips::Intersect(CClipPath* clip, CPathStream&& path, bool evenOdd) {
  auto isSameClip = [clip](const CClipPath* other) {
    // Equal rectangles match even as separate objects. Other clips match by address, which is
    // sound because the entry's reference keeps its clip alive.
    return other == clip || (other && other->IsRectangle() && clip->IsRectangle() && other->GetBox() == clip->GetBox());
  };
  auto entry = std::ranges::find_if(m_entries, [&](const SEntry& known) {
    return known.evenOdd == evenOdd && isSameClip(known.clip) && known.path == path;
  });
  if (entry == m_entries.end()) {
    BSE::CObjectPtr<CClipPath> result = clip->Intersect(path, evenOdd);
    // Rectangles, empty results among them, are not remembered, so they push out no entry.
    if (result->IsRectangle()) return result;
    *--entry = {clip, std::move(result), std::move(path), evenOdd};
  }
  // A hit at index 2 turns the order 0 1 2 3 into 2 0 1 3. A new entry has replaced the last one,
  // the longest unused, and comes to the front the same way.
  std::rotate(m_entries.begin(), entry, entry + 1);
  return m_entries.front().result;
}

}  // namespace REN
