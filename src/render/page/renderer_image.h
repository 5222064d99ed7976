// A raster image in memory, or only the layout of one.
#pragma once

#include <memory>

#include "image/codec/codec.h"

namespace PDF {

// Copies share samples and palette.
struct CRendererImage {
  int width = 0;
  int height = 0;
  int bitsPerPixel = 8;
  CCodec::EColorSpace colorSpace = CCodec::Gray;
  int stride = 0;
  int paletteSize = 0;
  const unsigned char* palette = nullptr;
  unsigned char* samples = nullptr;         // from the top row on
  std::shared_ptr<unsigned char[]> memory;  // that both lie in, unless they are borrowed
};

}  // namespace PDF
