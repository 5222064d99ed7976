// Cuts a flattened path into the dashes of a PDF dash pattern: one open subpath for each dash.
#pragma once

#include <array>
#include <optional>

#include "render/path/subpath_converter.h"

namespace REN {

class CDashConverter final : public CSubpathConverter {
public:
  // `pixelSize` is the length of a device pixel in the units of the source. A pattern without an entry longer than half
  // a pixel is drawn solid, and a dash without length as long as a pixel.
  CDashConverter(IVertexSource* source, double pixelSize)
      : CSubpathConverter(source), m_pixelSize(pixelSize), m_dotLength(pixelSize) {}

  // Without a usable pattern the path passes through unchanged. Any phase is allowed.
  void SetDash(const double* lengths, unsigned count, double phase);

  // Round and square caps make a dash without length visible, so it gets just enough length to have a direction.
  void SetLineCap(unsigned cap) { m_dotLength = cap == 0 ? m_pixelSize : m_pixelSize / 64; }

  // Dashes outside this area (in the units of the source, with room for the line width) are skipped, however many there
  // are.
  void SetVisibleArea(const BSE::CRect& area) { m_visible = area; }

  void Rewind() override;
  bool GetVertex(SVertex& vertex) override;

private:
  static constexpr unsigned MostLengths = 32;
  static constexpr int MostDashes = 200'000;  // of one path; what follows them is drawn solid

  // Where in the pattern the pen is. Even entries are dashes, odd ones gaps.
  struct SPosition {
    unsigned entry = 0;
    double left = 0;

    bool IsDash() const { return entry % 2 == 0; }
  };

  void ConvertSubpath() override;
  void CutSegment(const SCorner& segment);
  void CutPart(const SCorner& segment, double from, double to);
  void Skip(double length);
  void NextEntry();
  void JoinEnds();

  double m_pixelSize;
  double m_dotLength;
  std::array<double, 2 * MostLengths> m_pattern;
  unsigned m_entries = 0;  // an even number
  double m_period = 0;
  SPosition m_start;
  std::optional<BSE::CRect> m_visible;

  SPosition m_position;
  bool m_isPenDown = false;
  int m_dashes = 0;
};

}  // namespace REN
