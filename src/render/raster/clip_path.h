// The region that painting is limited to, in device pixels.
//
// A clip never changes: each "W" makes a new one from the one before, and states share it by reference, so saving a
// graphics state copies one pointer. Rectangles are kept as such and cost nothing while painting; any other region is
// kept as rows of coverage, made once and multiplied into what is painted.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "bse/geometry.h"
#include "bse/object.h"

namespace REN {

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

  // What the rasterizer needs of a region that is no rectangle: pixels [x, x + length) of a row with the same coverage,
  // or with one byte each (mask not negative: a position in GetMask). Pixels in no run are outside. Runs are sorted by
  // x.
  struct SRun {
    int32_t x;
    int32_t length;
    int32_t coverage;
    int64_t mask;
  };
  std::span<const SRun> GetRuns(int y) const;
  const unsigned char* GetMask(int64_t position) const { return m_mask.data() + position; }

private:
  explicit CClipPath(const BSE::CRect& box) : m_box(box) {}
  BSE::CObjectPtr<CClipPath> Rasterize(IVertexSource& path, bool evenOdd);

  BSE::CRect m_box;
  int m_top = 0;               // row of m_rows[0]
  std::vector<size_t> m_rows;  // where each row starts in m_runs, and the end of the last; empty for a rectangle
  std::vector<SRun> m_runs;
  std::vector<unsigned char> m_mask;
};

}  // namespace REN
