// What the marker segments of a JPEG 2000 codestream say about its image.
//
// The library sets up every tile, code block and packet that they announce before it looks for data. So they are read
// here first, and a codestream that announces far more than it can hold never reaches the library.
#pragma once

#include <map>
#include <vector>

#include "bse/filters/jpx/fields.h"
#include "bse/filters/jpx/status.h"

namespace JPX {

inline constexpr unsigned MostComponents = 64;

inline constexpr int64_t DivideUp(int64_t value, int64_t divisor) { return (value + divisor - 1) / divisor; }

// The image along one axis of the reference grid.
struct SExtent {
  int64_t begin = 0, end = 0;
  int64_t tileOrigin = 0, tileSize = 1;

  int64_t GetTileCount() const { return DivideUp(end - tileOrigin, tileSize); }
  // In an image that is halved so many times.
  int64_t GetBegin(int halvings) const { return DivideUp(begin, int64_t(1) << halvings); }
  int64_t GetSize(int halvings) const { return DivideUp(end, int64_t(1) << halvings) - GetBegin(halvings); }
};

struct SComponent {
  SDepth depth;
  unsigned stepX = 1, stepY = 1;  // pixels for each sample
};

struct SCodestreamHeader {
  SExtent x, y;
  std::vector<SComponent> components;
  double blocks = 0;      // code blocks of a whole tile, with all components
  double packets = 0;     // of the same, at most
  int levels = 0;         // how often all parts of the image can be halved
  bool isCutOff = false;  // a tile is announced with more data than there is
  // For each row of tiles, how many bytes of the codestream follow the last of its data.
  std::map<int64_t, size_t> leftAfterTileRow;
};

EStatus ReadCodestreamHeader(CBytes codestream, SCodestreamHeader& header);

}  // namespace JPX
