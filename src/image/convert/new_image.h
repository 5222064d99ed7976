// Makers of the objects that go with an image.
#pragma once

#include "image/pdf/image.h"

namespace PDF {

// A new object in the image's file, of its size and without data: a stencil for one bit, else a soft mask.
CImage CreateMaskImage(const CImage& image, int bits);
CObjectPtr CreateBlackMatte(int components);

// The filter for data of a CCodec::ECompression, or null.
const char* GetFilterName(int compression);
CObjectPtr CreateFaxParameters(int compression, int width);  // null for any other compression

}  // namespace PDF
