// The drawn tiles of a page's patterns. A form that stands in many places has its patterns in as many, but their tiles
// are the same.
#pragma once

#include <compare>

#include "pdf/object/object.h"
#include "render/page/recent_cache.h"
#include "render/raster/transparent_surface.h"

namespace PDF {

struct STileKey {
  const void* pattern;
  const void* colorSpace;
  double xScale, yScale, x, y;  // from pattern space to the tile's pixels
  auto operator<=>(const STileKey&) const = default;
};

struct STile {
  CObjectPtr pattern;  // keeps its address from being given to another one
  BSE::CObjectPtr<REN::CTransparentSurface> raster;
};

using CTileCache = CRecentCache<STileKey, STile>;

}  // namespace PDF
