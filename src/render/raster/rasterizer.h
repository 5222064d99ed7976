// Scan line by scan line coverage of a filled path, exact to 1/256 pixel.
//
// Segments are cut to the clip first, so coordinates may be as wild as a file can make them. Bands of a few rows are
// then accumulated in one buffer that stays in the cache: a cell holds how much the coverage changes from the pixel to
// its left, so nothing has to be sorted, and a bit for each group of cells tells the sweep where something changes.
#pragma once

#include <cstdint>
#include <span>
#include <type_traits>
#include <vector>

#include "bse/geometry.h"
#include "render/path/vertex_source.h"
#include "render/raster/span.h"

namespace REN {

class CClipPath;

class CRasterizer {
public:
  // Pixels outside [0, width) x [0, height) are never reported.
  void SetSize(int width, int height) {
    m_width = width;
    m_height = height;
  }
  void SetEvenOdd(bool evenOdd) { m_evenOdd = evenOdd; }

  // Without anti-aliasing a pixel is fully covered when its coverage exceeds the threshold, else not at all.
  void SetAntiAliasing(bool antiAliasing) { m_antiAliasing = antiAliasing; }
  void SetThreshold(unsigned threshold) { m_threshold = threshold; }

  // Limits the next paths to a region; null for none. The clip must live until they are swept.
  void SetClip(const CClipPath* clip) { m_clip = clip; }

  // Replaces the previous path. Curves may still be curves. Open subpaths are filled as if closed; vertices that are no
  // finite numbers are left out. False when nothing of the path can be seen.
  bool AddPath(IVertexSource& source);
  bool AddRect(const BSE::CRect& rect);

  // Calls paint(y, span) for the runs of each row from the lowest y up, left to right, and leaves the rasterizer empty.
  // The bytes of a span's mask are followed by RowPadding more that may be read.
  template <class Paint>
  void Sweep(Paint&& paint) {
    using CPaint = std::remove_reference_t<Paint>;
    const FPaint call = [](void* context, int y, const SSpan& span) { (*static_cast<CPaint*>(context))(y, span); };
    Run(call, &paint);
  }

  // Rows that all have the same coverage.
  struct SBand {
    BSE::CIntRect box;
    const Byte* mask;
  };

  // In place of Sweep for rules and dots: a narrow rectangle that no outline clips, as up to three bands. They last
  // until the next path, and nothing is left to sweep. For any other path there are none.
  std::span<const SBand> TakeBands();

private:
  using FPaint = void (*)(void* context, int y, const SSpan& span);

  // A segment in 24.8 fixed point with y1 < y2, and the direction it had.
  struct SEdge {
    int32_t x1, y1, x2, y2;
    int32_t winding;
  };

  // Where the vertices so far have led.
  struct SPen {
    BSE::CPoint start, points[4];  // the current point, and those of a curve being read
    int count = 0;
    bool hasStart = false;
  };

  // The area that can be painted, in device pixels. Parts of a path to the left of it still count for the winding.
  BSE::CRect GetLimits() const;
  void AddVertices(const std::vector<SVertex>& vertices, SPen& pen);
  bool RecordPiece(IVertexSource& source);
  void AddCurve(const BSE::CPoint* points, int degree);
  void AddLine(BSE::CPoint from, BSE::CPoint to);
  void AddCutLine(BSE::CPoint low, BSE::CPoint high, int winding);
  void AddEdge(const BSE::CPoint& low, const BSE::CPoint& high, int winding);

  void Run(FPaint paint, void* context);
  int64_t EstimateWork() const;
  void SweepRect();
  std::span<const SBand> MakeBands();
  void SweepEdges();
  void SortEdges(int bandShift, int bands);
  void AccumulateBand(int band, int top, int bottom);
  void Accumulate(const SEdge& edge, int top, int bottom);
  template <bool EvenOdd>
  void SweepRow(int y, uint32_t* cells, uint64_t* groups);
  void EmitMask(int y, int x, int length);
  void Emit(int y, const SSpan& span);
  void EmitClipped(int y, const SSpan& span);
  void Finish(int y, SSpan span);

  int m_width = 0;
  int m_height = 0;
  bool m_evenOdd = false;
  bool m_antiAliasing = true;
  unsigned m_threshold = 64;
  const CClipPath* m_clip = nullptr;

  CPathStream m_recording;  // a piece of a source that is none itself
  BSE::CRect m_limits;
  bool m_isRect = false;  // the path is m_rect, and there are no edges
  SBand m_bands[3] = {};
  BSE::CRect m_rect;
  std::vector<SEdge> m_edges;
  int32_t m_minX = 0, m_maxX = 0, m_minY = 0, m_maxY = 0;  // around the edges

  // The band being accumulated: rows of m_stride cells, all 0 between paths.
  int m_left = 0;
  int m_stride = 0;
  int m_words = 0;  // of bits for each row
  std::vector<uint32_t> m_cells;
  std::vector<uint64_t> m_groups;
  std::vector<uint32_t> m_order;     // the edges by the band in which they begin
  std::vector<uint32_t> m_bandEnds;  // in m_order
  std::vector<uint32_t> m_active;    // the edges that reach into the band

  std::vector<Byte> m_mask;     // of the run being swept
  std::vector<Byte> m_clipped;  // the same after the clip and the threshold
  FPaint m_paint = nullptr;
  void* m_context = nullptr;
};

}  // namespace REN
