// How CCodec::CopyFrom fits a page of one file into another.
#pragma once

#include "image/codec/codec.h"

namespace PDF {

class CCodecCopyParameters {
public:
  // The fax compressions can't serve for all images.
  bool IsValid() const { return !CCodec::IsFax(compression); }

  int bilevelCompression = CCodec::None;
  int paletteCompression = CCodec::None;  // JPEG expands the palette
  int compression = CCodec::None;         // of all other images
  int quality = 75;

  // 0 means "not given". A width counts before a height; the other side keeps its proportion.
  double resolution = 0;  // dots per inch
  int width = 0;
  int height = 0;
  int heightInMillimetres = 0;
  int widthInMillimetres = 0;
  bool keepResolution = false;  // change the number of pixels where either that or the resolution has to change

  bool convertCMYK = false;  // to RGB, with the converter
  bool expandPalette = false;
  const DOC::CColorTransform* colorConverter = nullptr;  // from CMYK to BGRA
};

}  // namespace PDF
