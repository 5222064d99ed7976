// The region that painting is limited to, in device pixels.
//
// A clip never changes: each "W" makes a new one from the one before, and states share it by reference, so saving a
// graphics state copies one pointer. Rectangles are kept as such and cost nothing while painting; any other region is
// kept as rows of coverage, made once and multiplied into what is painted.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "bse/geometry.h"
#include "bse/object.h"
#include "bse/path.h"
#include "bse/work_limit.h"
#include "render/raster/span.h"

namespace REN {

class CPathStream;
class IVertexSource;

class CClipPath : public BSE::CObject {
public:
  // Everything within the rectangle. The first clip of a surface is (0, 0, width, height).
  static BSE::CObjectPtr<CClipPath> Create(const BSE::CRect& rect);

  // The part of this clip that also lies in the path, whose curves may still be curves; this clip itself when that is
  // all of it. A path without vertices leaves nothing.
  BSE::CObjectPtr<CClipPath> Intersect(IVertexSource& path, bool evenOdd);
  BSE::CObjectPtr<CClipPath> Intersect(const BSE::CRect& rect);

  // Nothing can be painted.
  bool IsEmpty() const { return !(m_box.x1 < m_box.x2 && m_box.y1 < m_box.y2); }

  // The region lies within this box, and fills it when IsRectangle holds. Filling the box under the clip paints the
  // whole region: nobody needs its outline.
  const BSE::CRect& GetBox() const { return m_box; }
  bool IsRectangle() const { return m_rows.empty(); }

  // The clip takes nothing away from these pixels. May answer false close to the region's outline.
  bool Contains(const BSE::CIntRect& pixels) const;

  // What the rasterizer needs of a region that is no rectangle: the runs of row y that reach beyond x, from left to
  // right. Pixels in no run are outside.
  struct SRun {
    int32_t x;
    int32_t length;
    uint32_t coverage;
    int64_t mask;  // position in m_mask, or -1 when all pixels have the same coverage
  };
  std::span<const SRun> GetRuns(int y, int x) const;
  SSpan GetSpan(const SRun& run) const {
    return {run.x, run.length, run.coverage, run.mask < 0 ? nullptr : &m_mask[run.mask]};
  }

private:
  explicit CClipPath(const BSE::CRect& box) : m_box(box) {}
  BSE::CObjectPtr<CClipPath> Rasterize(IVertexSource& path, bool evenOdd);
  // Runs come row by row, and from left to right.
  void AddRun(int y, const SSpan& span);
  void AddCommonRun(int y, const SSpan& a, const SSpan& b);  // of the same pixels
  void FinishRuns();

  BSE::CRect m_box;            // whole pixels unless the clip is a rectangle
  int m_top = 0;               // row of m_rows[0]
  std::vector<size_t> m_rows;  // where each row starts in m_runs, and the end of the last; empty for a rectangle
  std::vector<SRun> m_runs;
  std::vector<Byte> m_mask;
  BSE::CWorkLimit::CRoom m_room;  // saved states keep their clips
};

// Many files set the same clip anew for each thing that they paint. This knows the last few.
class CRecentClips {
public:
  // What clip->Intersect(path, evenOdd) gives.
  BSE::CObjectPtr<CClipPath> Intersect(CClipPath* clip, CPathStream&& path, bool evenOdd);

private:
  struct SEntry {
    BSE::CObjectPtr<CClipPath> clip, result;
    BSE::CPath path;
    bool evenOdd = false;
  };
  std::array<SEntry, 4> m_entries;  // the one used last comes first
};

}  // namespace REN
