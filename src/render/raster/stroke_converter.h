// Turns flattened, possibly dashed subpaths into outlines that paint the stroke under the nonzero rule.
//
// An outline runs along one side of the line and back along the other. Around the inner side of a corner it touches the
// corner itself, so that every part of it has the same orientation and nothing cancels, however short the segments.
#pragma once

#include <vector>

#include "render/raster/vertex_source.h"

namespace REN {

class CStrokeConverter : public IVertexSource {
public:
  // `pixelSize` is the length of a device pixel in the units of the source: no line gets thinner than a quarter of it,
  // and round caps and joins get as many corners as can be seen.
  CStrokeConverter(IVertexSource* source, double pixelSize);

  void SetLineWidth(double width);
  void SetLineCap(unsigned cap) { m_cap = cap; }      // 0 butt, 1 round, 2 projecting square
  void SetLineJoin(unsigned join) { m_join = join; }  // 0 miter, 1 round, 2 bevel
  void SetMiterLimit(double limit);

  void Rewind() override;
  bool GetVertex(SVertex& vertex) override;

private:
  struct SPoint {
    double x, y;
  };
  // A point of the line and the direction of the segment that starts there.
  struct SCorner {
    SPoint point;
    SPoint direction;
    double length;
  };

  bool ReadSubpath();
  void Outline();
  void AddCap(const SPoint& end, const SPoint& inwards);
  void AddJoin(const SCorner& before, const SCorner& corner, bool backwards);
  void AddArc(const SPoint& center, const SPoint& from, double sweep);
  void Add(double x, double y);
  void ClosePolygon();

  IVertexSource* m_source;
  double m_pixelSize;
  double m_half = 0.5;  // of the line width
  double m_miterLimit = 10;
  unsigned m_cap = 0;
  unsigned m_join = 0;
  double m_arcStep = 0;  // angle between the points of round caps and joins

  std::vector<SCorner> m_corners;  // the current subpath without repeated points
  std::vector<SCorner> m_return;   // the same, backwards
  bool m_closed = false;
  SVertex m_ahead{};  // the move that ended it
  bool m_hasAhead = false;
  std::vector<SVertex> m_output;
  size_t m_polygon = 0;  // where the polygon being built starts in the output
  size_t m_next = 0;
};

// Widens fills without area (a single segment, a point, a rectangle of no width) by `distance` on each side, so that
// they stay visible. Other paths are recorded as they are.
class CInflatePath : public CPathStream {
public:
  CInflatePath(IVertexSource& source, double distance);
};

}  // namespace REN
