// Cuts a flattened path into the dashes of a PDF dash pattern: one open subpath for each dash.
#pragma once

#include <vector>

#include "render/raster/vertex_source.h"

namespace REN {

class CDashConverter : public IVertexSource {
public:
  // `pixelSize` is the length of a device pixel in the units of the source: patterns too fine to be seen become solid.
  CDashConverter(IVertexSource* source, double pixelSize);

  // Without a usable pattern the path passes through unchanged. Any phase is allowed.
  void SetDash(const double* lengths, unsigned count, double phase);

  // Dashes outside this area (in the units of the source) are skipped in whole periods, however long the line.
  void SetVisibleArea(const BSE::CRect& area);

  void Rewind() override;
  bool GetVertex(SVertex& vertex) override;

private:
  struct SPosition {
    int entry = 0;         // even entries are dashes, odd ones gaps
    double left = 0;       // length left of it
  };

  void CutSubpath();
  void CutSegment(const SVertex& from, const SVertex& to, SPosition& position, bool& penDown);
  void SkipPeriods(const SVertex& from, const SVertex& to, double length, double& done, double& end) const;

  IVertexSource* m_source;
  double m_pixelSize;
  std::vector<double> m_pattern;
  double m_total = 0;
  SPosition m_start;
  BSE::CRect m_visible;
  bool m_hasVisible = false;

  std::vector<SVertex> m_subpath;
  SVertex m_ahead{};
  bool m_hasAhead = false;
  std::vector<SVertex> m_output;
  size_t m_next = 0;
};

}  // namespace REN
