// Geometry of flattened paths: intersection and growing. Painting does not need it: a clip belongs into a CClipPath,
// which costs a fraction and is exact to the same 1/256 pixel.
#pragma once

#include "render/path/vertex_source.h"

namespace REN {

class CPathIntersector {
public:
  // `out` receives what lies in both a and b, to be filled with the rule in `outEvenOdd`; it may be a itself.
  // Rectangles as b are cheap. `delta` grows the result of two general paths outwards. False when the polygons cannot
  // be handled; `out` is then unchanged.
  static bool Intersect(IVertexSource& a, bool evenOddA, IVertexSource& b, bool evenOddB, CPathStream& out,
                        bool* outEvenOdd, double delta = 0);

  // `out` receives the outline of a, grown outwards by delta.
  static bool Inflate(IVertexSource& a, bool evenOdd, CPathStream& out, double delta);

  // `out` receives the part of the path within the rectangle, with its winding numbers: to be filled with the same
  // rule.
  static void ClipToRect(IVertexSource& path, const BSE::CRect& rect, CPathStream& out);
};

}  // namespace REN
