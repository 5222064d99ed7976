// Scan line by scan line coverage of a filled path, exact to 1/256 pixel.
//
// Segments are cut to the clip first, so coordinates may be as wild as a file can make them. Bands of a few rows are then
// accumulated in one buffer that stays in the cache: a cell holds how much the coverage changes from the pixel to its left,
// so nothing has to be sorted, and a bit for each group of cells tells the sweep where something changes.
#pragma once

#include <cstdint>
#include <vector>

#include "bse/geometry.h"
#include "render/raster/span.h"

namespace REN {

class CClipPath;
class IVertexSource;

class CRasterizer {
public:
  // Pixels outside [0, width) x [0, height) are never reported.
  void SetSize(unsigned width, unsigned height);
  void SetEvenOdd(bool evenOdd) { m_evenOdd = evenOdd; }

  // Without anti-aliasing a pixel is fully covered when its coverage exceeds the threshold, else not at all.
  void SetAntiAliasing(bool antiAliasing) { m_antiAliasing = antiAliasing; }
  void SetThreshold(unsigned threshold) { m_threshold = threshold; }

  // Limits the next paths to a region; null for none. The clip must live until they are swept.
  void SetClip(const CClipPath* clip) { m_clip = clip; }

  // Replaces the previous path. Curves may still be curves. Subpaths that are open are filled as if closed; a vertex that is
  // not a finite number ends its subpath.
  void AddPath(IVertexSource& source);

  // Calls paint(y, span) for the runs of each row from the lowest y up, left to right, and leaves the rasterizer empty.
  // Paint is any callable.
  template <class Paint> void Sweep(Paint&& paint) {
    Sweep([](void* context, int y, const SSpan& span) { (*static_cast<Paint*>(context))(y, span); }, &paint);
  }

private:
  using FPaint = void (*)(void* context, int y, const SSpan& span);

  // A segment in 24.8 fixed point, its upper end first, cut to the clip box.
  struct SEdge {
    int32_t x1, y1, x2, y2;
    int32_t winding;
  };

  void Sweep(FPaint paint, void* context);

  unsigned m_width = 0;
  unsigned m_height = 0;
  bool m_evenOdd = false;
  bool m_antiAliasing = true;
  unsigned m_threshold = 64;
  const CClipPath* m_clip = nullptr;
  std::vector<SEdge> m_edges;
};

}  // namespace REN
