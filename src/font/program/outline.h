// Outlines of glyphs as font programs hand them out: a path, or other glyphs put together.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "bse/geometry.h"
#include "font/program/font_program.h"

namespace PDF {

inline BSE::CMatrix ToMatrix(const double (&m)[6]) { return {m[0], m[1], m[2], m[3], m[4], m[5]}; }

struct CFontProgram::COutline {
  enum EKind { Path, Compound };

  explicit COutline(EKind k) : kind(k) {}
  virtual ~COutline() = default;

  const EKind kind;
  double width = 0;
};

struct CFontProgram::CPath : COutline {
  CPath() : COutline(Path) {}

  // How a point is reached. Close is added to the last point of a contour.
  enum EPoint : uint8_t { Move = 0, Line = 1, Quadratic = 2, Cubic = 3, Close = 0x80 };
  struct CPoint {
    double x, y;
    uint8_t kind;
    int vstem = -1, hstem = -1;  // stems on whose edge the point lies
  };
  struct SStem {
    double position, width;
    uint8_t flags;
  };
  enum EStem : uint8_t { Off = 0x01, Horizontal = 0x04, Vertical = 0x08, GhostTop = 0x10, GhostBottom = 0x20 };

  // Appends a point and ties it to the first stem that is switched on and has an edge there.
  void AddPoint(double x, double y, uint8_t kind);
  void AddStem(double position, double width, uint8_t direction);
  void ClosePath() {
    if (!points.empty()) points.back().kind |= Close;
  }
  // Makes a cubic segment of the quadratic one that the last three points form.
  void QuadraticToCubic();

  std::vector<CPoint> points;
  std::vector<SStem> stems;
};

struct CFontProgram::CCompound : COutline {
  CCompound() : COutline(Compound) {}

  struct SComponent {
    uint32_t glyph;
    double matrix[6];
  };
  std::vector<SComponent> components;
};

}  // namespace PDF
