// Whole rows of tiles, taken from the library one tile at a time and kept with a byte for each sample. The library then
// needs memory for one tile only, and uses it again for the next.
#pragma once

#include "bse/filters/jpx/codestream_header.h"

namespace JPX {

struct SLibraryObjects;

class CTiledBand {
public:
  // Whether there are several tiles, and all components have an unsigned byte at most for each pixel.
  static bool Suits(const SCodestreamHeader& header);

  // `rows` begins and ends between tiles or at the border of the image. The header is borrowed.
  CTiledBand(const SCodestreamHeader& header, const SExtent& rows, int halvings);

  // The library's area must be that of the band. False unless all of its tiles are there.
  [[nodiscard]] bool Decode(SLibraryObjects& library);

  // `row` counts from the top of the band.
  std::span<const uint8_t> GetRow(unsigned component, int64_t row) const;

private:
  bool DecodeTile(SLibraryObjects& library, std::vector<uint8_t>& tile);

  const SCodestreamHeader& m_header;
  SExtent m_rows;
  int m_halvings;
  int64_t m_width;
  std::vector<std::vector<uint8_t>> m_planes;
};

}  // namespace JPX
