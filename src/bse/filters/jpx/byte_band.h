// The samples of a band of rows with a byte for each, where the library has four.
//
// They are taken from it piece by piece, tile after tile or component after component, so it never holds the whole band
// beside them.
#pragma once

#include <memory>
#include <span>

#include "bse/filters/jpx/codestream_header.h"

namespace JPX {

struct SLibraryObjects;

class CByteBand {
public:
  // Whether all components have an unsigned byte at most for each pixel.
  static bool Suits(const SCodestreamHeader& header);

  // The header is borrowed.
  CByteBand(const SCodestreamHeader& header, const SExtent& rows, int halvings);

  // Lets the library decode its area, which must be that of the band: whole rows of tiles. False unless all of them are
  // there.
  [[nodiscard]] bool DecodeTiles(SLibraryObjects& library);

  // Takes over what the library has decoded. False, and nothing is changed, when that has another size.
  [[nodiscard]] bool TakeImage(SLibraryObjects& library);

  // `row` counts from the top of the band.
  std::span<const uint8_t> GetRow(unsigned component, int64_t row) const {
    return {GetPlane(component) + row * m_width, size_t(m_width)};
  }

private:
  uint8_t* GetPlane(size_t component) const { return m_samples.get() + component * m_width * m_height; }
  bool DecodeTile(SLibraryObjects& library, std::vector<uint8_t>& tile);

  struct SUnmap {
    void operator()(uint8_t* samples) const;
    size_t size;
  };

  const SCodestreamHeader& m_header;
  SExtent m_rows;
  int m_halvings;
  int64_t m_width, m_height;
  // A heap would keep the memory while the page is painted.
  std::unique_ptr<uint8_t[], SUnmap> m_samples;
};

}  // namespace JPX
