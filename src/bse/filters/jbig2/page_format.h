// The size and the resolution of a JBIG2 page.
#pragma once

#include <algorithm>
#include <cstdint>

namespace JBIG2 {

struct SPageFormat {
  uint32_t width = 0;
  uint32_t height = 0;
  uint32_t resolutionX = 0;  // pixels per metre, 0 unknown
  uint32_t resolutionY = 0;
};

inline constexpr double MetresPerInch = 0.0254;

inline double ToDotsPerInch(uint32_t pixelsPerMetre) { return pixelsPerMetre * MetresPerInch; }

inline uint32_t ToPixelsPerMetre(double dotsPerInch) {
  return dotsPerInch > 0 ? static_cast<uint32_t>(std::min<double>(dotsPerInch / MetresPerInch + 0.5, UINT32_MAX)) : 0;
}

}  // namespace JBIG2
