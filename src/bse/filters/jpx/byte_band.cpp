/*
 * Gathers the decoded samples of a band in one memory mapping, a byte for each, component after
 * component. They arrive either as tiles that are read and decoded one by one, or as finished
 * planes of the library's image. Both ways compare what the library reports with the size of the
 * band before they copy, as the copies have no bounds of their own.
 */
#include "bse/filters/jpx/byte_band.h"

#include <sys/mman.h>

#include <algorithm>

#include "bse/filters/jpx/library.h"

namespace JPX {

bool CByteBand::Suits(const SCodestreamHeader& header) {
  auto isPlain = [](const SComponent& component) {
    return component.depth.bits <= 8 && !component.depth.isSigned && component.stepX == 1 && component.stepY == 1;
  };
  return std::ranges::all_of(header.components, isPlain);
}

CByteBand::CByteBand(const SCodestreamHeader& header, const SExtent& rows, int halvings)
    : m_header(header),
      m_rows(rows),
      m_halvings(halvings),
      m_width(header.x.GetSize(halvings)),
      m_height(rows.GetSize(halvings)) {
  // The extra byte keeps the length above 0, which mmap refuses, when halving leaves the band
  // without rows or columns.
  const size_t size = m_width * m_height * header.components.size() + 1;
  void* const memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (memory == MAP_FAILED) BSE::ThrowOutOfMemory();
  m_samples = {static_cast<uint8_t*>(memory), SUnmap{size}};
}

void CByteBand::SUnmap::operator()(uint8_t* samples) const { munmap(samples, size); }

bool CByteBand::DecodeTiles(SLibraryObjects& library) {
  const SExtent& y = m_header.y;
  // The begin is rounded down and the end up. With tiles of 1024 from origin 0, rows 1024 to 3000
  // make 3 - 1 = 2 rows of tiles.
  const int64_t tileRows = DivideUp(m_rows.end - y.tileOrigin, y.tileSize) - (m_rows.begin - y.tileOrigin) / y.tileSize;
  std::vector<uint8_t> tile;
  for (int64_t left = tileRows * m_header.x.GetTileCount(); left > 0; --left)
    if (!DecodeTile(library, tile)) return false;
  return true;
}

bool CByteBand::DecodeTile(SLibraryObjects& library, std::vector<uint8_t>& tile) {
  OPJ_UINT32 index, size, components;
  OPJ_INT32 left, top, right, bottom;
  OPJ_BOOL isFound = false;
  if (!Library().opj_read_tile_header(library.codec.get(), library.stream.get(), &index, &size, &left, &top, &right,
                                      &bottom, &components, &isFound) ||
      !isFound)
    return false;
  const SExtent x{left, right}, y{top, bottom};
  const int64_t width = x.GetSize(m_halvings), height = y.GetSize(m_halvings);
  const bool isInside =
      x.begin >= m_header.x.begin && x.end <= m_header.x.end && y.begin >= m_rows.begin && y.end <= m_rows.end;
  // The library counts bytes here, one for a sample of up to 8 bits, so another size means another
  // layout than the loop below expects.
  if (!isInside || size != width * height * std::ssize(m_header.components)) return false;
  tile.resize(size);
  if (!Library().opj_decode_tile_data(library.codec.get(), index, tile.data(), size, library.stream.get()))
    return false;

  // Index of the tile's first sample within a plane. Halved once, a tile at x 1024 and y 512, in a
  // band from 0 that is 1000 wide, begins at 256 * 1000 + 512.
  const int64_t corner = (y.GetBegin(m_halvings) - m_rows.GetBegin(m_halvings)) * m_width + x.GetBegin(m_halvings) -
                         m_header.x.GetBegin(m_halvings);
  const uint8_t* line = tile.data();
  for (size_t component = 0; component < m_header.components.size(); ++component)
    for (int64_t row = 0; row < height; ++row, line += width)
      std::copy_n(line, width, GetPlane(component) + corner + row * m_width);
  return true;
}

bool CByteBand::TakeImage(SLibraryObjects& library) {
  const std::span planes(library.image->comps, library.image->numcomps);
  auto fits = [&](const opj_image_comp_t& plane) { return plane.data && plane.w == m_width && plane.h == m_height; };
  if (planes.size() != m_header.components.size() || !std::ranges::all_of(planes, fits)) return false;
  for (size_t component = 0; component < planes.size(); ++component) {
    OPJ_INT32*& samples = planes[component].data;
    std::transform(samples, samples + m_width * m_height, GetPlane(component),
                   [](OPJ_INT32 sample) { return static_cast<uint8_t>(std::clamp(sample, 0, UINT8_MAX)); });
    // Each plane goes as soon as it is copied, which keeps the peak of memory low. The pointer
    // becomes null so that the image does not free it again.
    Library().opj_image_data_free(std::exchange(samples, nullptr));
  }
  return true;
}

}  // namespace JPX
