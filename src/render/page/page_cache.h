// What is made for one page and needed again wherever the same pattern or shading stands on it. Nothing of it outlives
// the page: options, layers and colour settings may change before the next one.
#pragma once

#include <compare>
#include <utility>

#include "bse/containers/recent_cache.h"
#include "pdf/object/object.h"
#include "render/paint/col_gen_factory.h"
#include "render/raster/transparent_surface.h"

namespace PDF {

struct SPageCache {
  // A value with the object that it was made from, whose address is in the key and must not be given to another one.
  template <class Value>
  struct SMadeFrom {
    CObjectPtr object;
    Value value;
  };

  struct STileKey {
    const void* pattern;
    const void* colorSpace;
    double xScale, yScale, x, y;  // from pattern space to the tile's pixels
    auto operator<=>(const STileKey&) const = default;
  };
  struct SColorsKey {
    const void* shading;
    const void *colorSpace, *paintedIn;
    double from, to;  // the part of its axis, 0 to 1
    auto operator<=>(const SColorsKey&) const = default;
  };

  static constexpr size_t TileBytes = 16 << 20, ColorBytes = 1 << 20;

  void Clear() {
    tiles.Clear();
    shadingColors.Clear();
  }

  CRecentCache<STileKey, SMadeFrom<BSE::CObjectPtr<REN::CTransparentSurface>>> tiles{TileBytes};
  CRecentCache<SColorsKey, SMadeFrom<EREI::SColorTable>> shadingColors{ColorBytes};
};

}  // namespace PDF
