// Cuts a flattened path into the dashes of a PDF dash pattern: one open subpath for each dash.
#pragma once

#include <vector>

#include "render/raster/vertex_source.h"

namespace REN {

class CDashConverter : public IVertexSource {
public:
  // `pixelSize` is the length of a device pixel in the units of the source. A pattern without an entry longer than half
  // a pixel is drawn solid, and a dash without length as long as a pixel.
  CDashConverter(IVertexSource* source, double pixelSize) : m_source(source), m_pixelSize(pixelSize) {}

  // Without a usable pattern the path passes through unchanged. Any phase is allowed.
  void SetDash(const double* lengths, unsigned count, double phase);

  // Dashes outside this area (in the units of the source, with room for the line width) are skipped, however many there
  // are.
  void SetVisibleArea(const BSE::CRect& area);

  void Rewind() override;
  bool GetVertex(SVertex& vertex) override;

private:
  // Where in the pattern the pen is. Even entries are dashes, odd ones gaps.
  struct SPosition {
    size_t entry = 0;
    double left = 0;

    bool IsDash() const { return entry % 2 == 0; }
  };

  bool ReadSubpath();
  void CutSubpath();
  void CutSegment(const SVertex& from, const SVertex& to, SPosition& position);
  double GetHiddenPeriods(const SVertex& from, const SVertex& to, double length, double done) const;
  void Next(SPosition& position) const;
  void JoinEnds(size_t firstDashEnd);

  IVertexSource* m_source;
  double m_pixelSize;
  std::vector<double> m_pattern;  // an even number of entries
  double m_total = 0;
  SPosition m_start;
  BSE::CRect m_visible;
  bool m_hasVisible = false;

  std::vector<SVertex> m_subpath;
  bool m_closed = false;
  SVertex m_ahead{};  // the move that ended the subpath
  bool m_hasAhead = false;
  std::vector<SVertex> m_output;
  size_t m_next = 0;
};

}  // namespace REN
