#include "font/program/outline.h"

namespace PDF {

void CFontProgram::CPath::AddPoint(double x, double y, uint8_t kind) {
  CPoint& point = points.emplace_back(x, y, kind);
  for (size_t i = 0; i < stems.size(); ++i) {
    const SStem& stem = stems[i];
    const double value = stem.flags & Vertical ? x : y;
    if (stem.flags & Off || (value != stem.position && value != stem.position + stem.width)) continue;
    (stem.flags & Vertical ? point.vstem : point.hstem) = int(i);
    break;
  }
}

void CFontProgram::CPath::AddStem(double position, double width, uint8_t direction) {
  // Two negative widths stand for a single edge.
  const uint8_t ghost = width == -20 ? GhostBottom : width == -21 ? GhostTop : 0;
  stems.push_back({position, width < 0 ? 0 : width, uint8_t(direction | ghost)});
}

void CFontProgram::CPath::QuadraticToCubic() {
  const size_t last = points.size() - 1;
  const CPoint start = points[last - 2], control = points[last - 1], end = points[last];
  auto towardsControl = [&](const CPoint& p) {
    return CPoint{p.x + 2 * (control.x - p.x) / 3, p.y + 2 * (control.y - p.y) / 3, Cubic};
  };
  points[last - 1] = towardsControl(start);
  points[last] = towardsControl(end);
  points.push_back({end.x, end.y, Cubic});
}

}  // namespace PDF
