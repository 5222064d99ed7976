// How something is painted, with every parameter of the graphics state resolved. Plain values: a copy shares the
// resources and nothing else.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "doc/pattern.h"
#include "doc/transparency.h"

namespace DOC {

enum EOverprint : uint32_t { OverprintOff = 0, OverprintOn = 1, OverprintNonZero = 2 };
enum EFillRule : uint32_t { NonZeroWinding = 0, EvenOdd = 1 };

inline constexpr double NoSmoothness = -1.0;

// One for each colorant; all null for the identity.
using CTransferFunctions = std::array<BSE::CObjectPtr<IFunction>, 4>;

class CTransparencyState {
public:
  CTransparencyState() = default;
  CTransparencyState(ISoftMask* softMask, uint32_t blendMode, bool alphaIsShape, double alpha)
      : alpha(alpha), softMask(softMask), blendMode(blendMode), alphaIsShape(alphaIsShape) {}

  double alpha = 1.0;
  BSE::CObjectPtr<ISoftMask> softMask;
  uint32_t blendMode = 0;  // in the order in which PDF lists them, from Normal to Luminosity
  bool alphaIsShape = false;
};

class CPaint {
public:
  // One that is not paints nothing.
  bool IsPresent() const { return colorSpace || pattern; }

  // With a pattern: the space of the colour that an uncoloured one takes, else null. Never a Pattern space.
  BSE::CObjectPtr<IColorSpace> colorSpace;
  CColor color;
  BSE::CObjectPtr<IPattern> pattern;
  double smoothness = NoSmoothness;  // of a shading pattern
  CTransparencyState transparency;
  EOverprint overprint = OverprintOff;
};

class CLineStyle {
public:
  double width = 1.0;
  uint32_t cap = 0, join = 0;  // as PDF numbers them
  double miterLimit = 10.0;
  std::vector<double> dash;
  double dashPhase = 0.0;
  bool strokeAdjustment = false;
};

class CStrokePaint : public CPaint {
public:
  CLineStyle line;
};

class CFillPaint : public CPaint {
public:
  EFillRule rule = NonZeroWinding;
};

// The graphics state of a path or a run of text.
class CPaintState {
public:
  CStrokePaint stroke;
  CFillPaint fill;
  bool clip = false;  // it also narrows the clipping path
  EFillRule clipRule = NonZeroWinding;
  double flatness = 1.0;
  ERenderingIntent intent = RelativeColorimetric;
  CTransferFunctions transferFunctions;
};

}  // namespace DOC
