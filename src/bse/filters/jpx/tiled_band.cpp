/*
 * Fills one plane for each component with the tiles of a band, so that rows can then be read
 * across tile borders. Decode works out how many tiles the band has and calls DecodeTile that many
 * times; each call takes the next tile from the library and copies it to its place. GetRow has
 * meaningful samples only after Decode has succeeded.
 */
#include "bse/filters/jpx/tiled_band.h"

#include <algorithm>

#include "bse/filters/jpx/library.h"

namespace JPX {

bool CTiledBand::Suits(const SCodestreamHeader& header) {
  auto isPlain = [](const SComponent& component) {
    return component.depth.bits <= 8 && !component.depth.isSigned && component.stepX == 1 && component.stepY == 1;
  };
  return header.x.GetTileCount() * header.y.GetTileCount() > 1 && std::ranges::all_of(header.components, isPlain);
}

CTiledBand::CTiledBand(const SCodestreamHeader& header, const SExtent& rows, int halvings)
    : m_header(header),
      m_rows(rows),
      m_halvings(halvings),
      m_width(header.x.GetSize(halvings)),
      m_planes(header.components.size()) {
  for (std::vector<uint8_t>& plane : m_planes) plane.resize(m_width * rows.GetSize(halvings));
}

bool CTiledBand::Decode(SLibraryObjects& library) {
  const SExtent& y = m_header.y;
  // The top is rounded down, as an image may begin inside a tile, and the bottom up. With tiles of
  // 1024, rows 1024 to 2000 give 2 - 1 = 1.
  const int64_t tileRows = DivideUp(m_rows.end - y.tileOrigin, y.tileSize) - (m_rows.begin - y.tileOrigin) / y.tileSize;
  std::vector<uint8_t> tile;
  for (int64_t left = tileRows * m_header.x.GetTileCount(); left > 0; --left)
    if (!DecodeTile(library, tile)) return false;
  return true;
}

bool CTiledBand::DecodeTile(SLibraryObjects& library, std::vector<uint8_t>& tile) {
  OPJ_UINT32 index, size, components;
  OPJ_INT32 left, top, right, bottom;
  // Stays false when the stream has no further tile.
  OPJ_BOOL isFound = false;
  if (!Library().opj_read_tile_header(library.codec.get(), library.stream.get(), &index, &size, &left, &top, &right,
                                      &bottom, &components, &isFound) ||
      !isFound)
    return false;
  const SExtent x{left, right}, y{top, bottom};
  const int64_t width = x.GetSize(m_halvings), height = y.GetSize(m_halvings);
  const bool isInside =
      x.begin >= m_header.x.begin && x.end <= m_header.x.end && y.begin >= m_rows.begin && y.end <= m_rows.end;
  // The copies below rely on this: the tile must lie within the planes and have exactly one byte
  // for each sample.
  if (!isInside || size != width * height * std::ssize(m_planes)) return false;
  tile.resize(size);
  if (!Library().opj_decode_tile_data(library.codec.get(), index, tile.data(), size, library.stream.get()))
    return false;

  // Both positions are halved before they are subtracted. From 1 to 1024, halved once, it is 512 -
  // 1 = 511, whereas half the distance would round up to 512.
  const int64_t corner = (y.GetBegin(m_halvings) - m_rows.GetBegin(m_halvings)) * m_width + x.GetBegin(m_halvings) -
                         m_header.x.GetBegin(m_halvings);
  const uint8_t* line = tile.data();
  // The library puts whole components one after another, so `line` simply runs on.
  for (std::vector<uint8_t>& plane : m_planes)
    for (int64_t row = 0; row < height; ++row, line += width)
      std::copy_n(line, width, plane.data() + corner + row * m_width);
  return true;
}

// A view into the plane, valid as long as the band.
std::span<const uint8_t> CTiledBand::GetRow(unsigned component, int64_t row) const {
  return std::span(m_planes[component]).subspan(row * m_width, m_width);
}

}  // namespace JPX
