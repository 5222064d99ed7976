// Turns flattened, possibly dashed subpaths into outlines that paint the stroke under the nonzero rule.
//
// An outline runs along one side of the line and back along the other. Around the inner side of a corner between short
// segments it touches the corner itself, so that every part of it has the same orientation and nothing cancels.
#pragma once

#include "render/path/subpath_converter.h"

namespace REN {

class CStrokeConverter final : public CSubpathConverter {
public:
  enum ECap : unsigned { ButtCap, RoundCap, SquareCap };
  enum EJoin : unsigned { MiterJoin, RoundJoin, BevelJoin };

  // `pixelSize` is the length of a device pixel in the units of the source: no line gets thinner than a quarter of it,
  // and round caps and joins get as many corners as can be seen.
  CStrokeConverter(IVertexSource* source, double pixelSize);

  void SetLineWidth(double width);
  void SetLineCap(unsigned cap) { m_cap = cap; }      // others than those of ECap are butt caps
  void SetLineJoin(unsigned join) { m_join = join; }  // others than those of EJoin are bevels
  void SetMiterLimit(double limit) { m_miterLimit = limit; }

  void Rewind() override;

private:
  void ConvertSubpath() override;
  bool ContinueSubpath() override;
  void AddStopOfClosed(size_t stop);
  void AddStopOfOpen(size_t stop);
  void AddCap(const BSE::CPoint& end, const BSE::CPoint& inwards);
  void AddJoin(size_t corner, bool backwards);
  void AddArc(const BSE::CPoint& center, BSE::CPoint from, double sweep);
  void Add(const BSE::CPoint& point, const BSE::CPoint& offset);
  void ClosePolygon();

  double m_pixelSize;
  double m_half = 0;  // of the line width
  double m_miterLimit = 10;
  unsigned m_cap = ButtCap;
  unsigned m_join = MiterJoin;
  double m_arcStep = 0;  // angle between the points of round caps and joins; 0 until it is needed
  int64_t m_arcPoints = 0;
  size_t m_stops = 0, m_stop = 0;  // the caps and joins on the way around the subpath, and the next of them
  bool m_isInPolygon = false;
};

// Widens fills without area (a single segment, a point, a rectangle of no width) by `distance` on each side, so that
// they stay visible. Upright rectangles become at least so wide; by the even-odd rule only a single one, since several
// could then cancel each other out. Other paths are recorded as they are.
class CInflatePath : public CPathStream {
public:
  CInflatePath(IVertexSource& source, double distance, bool evenOdd);

private:
  void WidenRules(double least, bool evenOdd);
};

}  // namespace REN
