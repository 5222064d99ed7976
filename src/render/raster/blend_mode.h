// The blend modes of PDF, on colours as surfaces store them.
#pragma once

#include "render/raster/pixel.h"

namespace REN {

enum EBlendMode : int {
  BlendNormal,
  BlendMultiply,
  BlendScreen,
  BlendOverlay,
  BlendDarken,
  BlendLighten,
  BlendColorDodge,
  BlendColorBurn,
  BlendHardLight,
  BlendSoftLight,
  BlendDifference,
  BlendExclusion,
  BlendHue,
  BlendSaturation,
  BlendColor,
  BlendLuminosity
};

// Replaces `count` source colours by their blend with the backdrop. Unknown modes count as normal.
void BlendRow(int mode, const Byte* backdrop, Byte* source, int count, int components);

}  // namespace REN
