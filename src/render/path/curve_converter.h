// Replaces the curves of a path by lines that stay within a given distance of them. Corners that the path does not
// have as they come out are marked (BeginsAtBend).
#pragma once

#include "render/path/curve.h"
#include "render/path/vertex_source.h"

namespace REN {

class CCurveConverter : public IVertexSource {
public:
  // The tolerance is a distance in the units of the source: 0.1 for device pixels, 0.1 * pixel size for user space.
  explicit CCurveConverter(IVertexSource* source, double tolerance = Flatness);

  void Rewind() override;
  bool GetVertex(SVertex& vertex) override;

private:
  bool BeginCurve(const SVertex& first);

  IVertexSource* m_source;
  double m_tolerance;
  BSE::CPoint m_current;
  CFlatCurve m_curve;  // the last one, returned up to m_step
  int m_step = 0;
  bool m_curveCloses = false;
  bool m_endStrays = false;  // the last line of the curve leaves its direction
  bool m_isAtBend = false;   // for the line that begins at m_current
};

}  // namespace REN
