#include "bse/filters/dct_library.h"

#include <string>

namespace BSE {

// Version 6b is numbered 62, the later ones 7, 8 and 9.
CJpegLibrary::CJpegLibrary()
    : CLazyLibrary(("libjpeg.so." + std::to_string(JPEG_LIB_VERSION < 70 ? 62 : JPEG_LIB_VERSION / 10)).c_str(),
                   "DCT") {}

const CJpegLibrary& CJpegLibrary::Get() {
  static const CJpegLibrary library;
  return library;
}

}  // namespace BSE
