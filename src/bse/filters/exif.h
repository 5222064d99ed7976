// The few things in the Exif data of a photograph that matter for showing it.
#pragma once

#include <cstddef>

namespace BSE {

inline constexpr double CentimetresPerInch = 2.54;

struct SExif {
  int orientation = 0;     // 1 to 8, 0 when not given
  double resolutionX = 0;  // dots per inch, 0 when not given
  double resolutionY = 0;
};

// Reads the first directory of a TIFF structure. Whatever is missing or damaged keeps its default.
SExif ReadExif(const unsigned char* data, size_t size);

}  // namespace BSE
