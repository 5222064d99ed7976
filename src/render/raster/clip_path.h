// The region that painting is limited to, in device pixels.
//
// A clip never changes: each "W" makes a new one from the one before, and states share it by reference, so saving a
// graphics state copies one pointer. Rectangles are kept as such and cost nothing while painting; any other region is kept
// as rows of coverage, made once and multiplied into what is painted.
#pragma once

#include <vector>

#include "bse/geometry.h"
#include "bse/object.h"

namespace REN {

class IVertexSource;

class CClipPath : public BSE::CObject {
public:
  // Everything within the rectangle. The first clip of a surface is (0, 0, width, height).
  static BSE::CObjectPtr<CClipPath> Create(const BSE::CRect& rect);

  // The part of this clip that also lies in the path, whose curves may still be curves. A path without vertices leaves
  // nothing.
  BSE::CObjectPtr<CClipPath> Intersect(IVertexSource& path, bool evenOdd) const;
  BSE::CObjectPtr<CClipPath> Intersect(const BSE::CRect& rect) const;

  // Nothing can be painted.
  bool IsEmpty() const { return !(m_box.x1 < m_box.x2 && m_box.y1 < m_box.y2); }

  // The region lies within this box, and fills it when IsRectangle holds. Filling the box under the clip paints the whole
  // region: nobody needs its outline.
  const BSE::CRect& GetBox() const { return m_box; }
  bool IsRectangle() const { return m_rows.empty(); }

  // Whether the region covers each pixel that the rectangle touches, as far as its box tells.
  bool Contains(const BSE::CRect& rect) const;

  // Pixels [x, x + length) of one row with the same coverage (mask < 0) or one byte each (from GetMask()[mask] on). Pixels
  // in no run are outside. Runs are sorted by x.
  struct SRun {
    int x;
    int length;
    int coverage;
    int64_t mask;
  };
  const SRun* GetRuns(int y, int& count) const;
  const unsigned char* GetMask() const { return m_mask.data(); }

private:
  CClipPath() = default;

  BSE::CRect m_box;
  int m_top = 0;                // row of m_rows[0]
  std::vector<size_t> m_rows;   // where each row starts in m_runs, and the end of the last; empty for a rectangle
  std::vector<SRun> m_runs;
  std::vector<unsigned char> m_mask;
};

}  // namespace REN
