// What describes a font as a whole. Lengths are in thousandths of the font size.
#pragma once

#include <cstdint>
#include <string>

#include "bse/geometry.h"

namespace DOC {

class CFontDescription {
public:
  CFontDescription() = default;
  CFontDescription(std::u16string family, std::u16string stretch, uint32_t weight, uint32_t flags,
                   const BSE::CRect& box, double averageWidth, double maximumWidth, double italicAngle, double ascent,
                   double descent, double leading, double capHeight, double xHeight, double stemV, double stemH)
      : family(std::move(family)),
        stretch(std::move(stretch)),
        weight(weight),
        flags(flags),
        box(box),
        italicAngle(italicAngle),
        ascent(ascent),
        descent(descent),
        leading(leading),
        capHeight(capHeight),
        xHeight(xHeight),
        stemV(stemV),
        stemH(stemH),
        averageWidth(averageWidth),
        maximumWidth(maximumWidth) {}

  std::u16string family, stretch;
  uint32_t weight = 0;  // 100 to 900, or 0
  uint32_t flags = 0;   // as in a PDF font descriptor
  BSE::CRect box;
  double italicAngle = 0;  // degrees counterclockwise
  double ascent = 0, descent = 0, leading = 0;
  double capHeight = 0, xHeight = 0;
  double stemV = 88, stemH = 0;
  double averageWidth = 0, maximumWidth = 0;
  std::string programFilter;  // that the font's program comes in, if it can't be decoded; else empty
  bool isAssumed = false;     // the font itself says nothing: these are the values of the standard font of its name
};

// The character collection of a CID-keyed font or a CMap.
class CCidSystemInfo {
public:
  std::string registry, ordering;
  int32_t supplement = 0;
};

}  // namespace DOC
