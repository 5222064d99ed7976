// Replaces the curves of a path by lines that stay within a given distance of them.
#pragma once

#include <vector>

#include "render/raster/vertex_source.h"

namespace REN {

class CCurveConverter : public IVertexSource {
public:
  // The tolerance is a distance in the units of the source: 0.1 for device pixels, 0.1 * pixel size for user space.
  explicit CCurveConverter(IVertexSource* source, double tolerance = 0.1);

  void Rewind() override;
  bool GetVertex(SVertex& vertex) override;

private:
  void Flatten(const SVertex* points, int degree);

  IVertexSource* m_source;
  double m_tolerance;
  SVertex m_previous{};
  std::vector<SVertex> m_points;  // of the last curve, from m_next on still to be returned
  size_t m_next = 0;
};

}  // namespace REN
