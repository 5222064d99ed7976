/*
 * Delivers the pixels of an image as rows, whatever blocks they are stored in.
 * CSamplesStream::Read fills the caller's buffer, NextRow keeps count, and the ReadRow of the
 * derived class makes the row. Strips and tiles are decoded when the count reaches their first
 * band, so rows have to be made in order. CPlanarStream opens one such stream for each plane and
 * merges their rows.
 */
#include "image/tiff/sample_streams.h"

#include <algorithm>
#include <cstring>

#include "image/samples/samples.h"

namespace TIFF {

bool CSamplesStream::Rewind() {
  m_nextRow = m_position = m_left = 0;
  return Restart();
}

bool CSamplesStream::NextRow(unsigned char* row) {
  if (m_nextRow < m_rowCount && ReadRow(m_nextRow++, row)) return true;
  // After a failure no further row is tried until Rewind, so that later data can't slip into the
  // place of the lost row.
  m_nextRow = m_rowCount;
  return false;
}

size_t CSamplesStream::Read(unsigned char* buffer, size_t count) {
  if (!buffer || !IsValid()) return 0;
  size_t done = 0;
  while (done < count) {
    if (m_left > 0) {
      // Left-over bytes go first, then whole rows straight into the buffer; only a partial row
      // takes the way over m_row. With rows of 10 bytes, a request for 25 makes two rows in place
      // and copies 5 bytes of the third. The next call starts at m_row[10 - 5].
      const size_t part = std::min(m_left, count - done);
      std::memcpy(buffer + done, &m_row[m_rowSize - m_left], part);
      m_left -= part;
      done += part;
    } else if (count - done >= m_rowSize) {
      if (!NextRow(buffer + done)) break;
      done += m_rowSize;
    } else {
      m_row.resize(m_rowSize);
      if (!NextRow(m_row.data())) break;
      m_left = m_rowSize;
    }
  }
  m_position += done;
  return done;
}

CImage::CStreamPtr OpenPlane(CImage* image, std::span<const SBlock> blocks) {
  if (image->IsTiled()) return new CTiledStream(image, blocks);
  return new CStripedStream(image, blocks);
}

CStripedStream::CStripedStream(CImage* image, std::span<const SBlock> strips)
    : CSamplesStream(image->GetBandBytes(image->GetWidth()), image->GetBandCount(image->GetHeight())),
      m_image(image),
      m_strips(strips) {}

bool CStripedStream::ReadRow(int64_t index, unsigned char* row) {
  const int64_t bandsPerStrip = m_image->GetBandCount(m_image->GetBlockHeight());
  // With 16 bands in a strip, band 16 opens strip 1. The decoder is kept for the bands that
  // follow; a strip beyond the list leaves it null, which ends the stream.
  if (index % bandsPerStrip == 0) {
    const size_t strip = index / bandsPerStrip;
    m_strip = strip < m_strips.size() ? m_image->CreateDecodeFilter(m_image->OpenBlock(m_strips[strip])) : nullptr;
  }
  return m_strip && m_strip->ReadBlock(row, m_rowSize) == m_rowSize;
}

// The number of tiles across is rounded up: a width of 100 with tiles of 64 needs 99 / 64 + 1 = 2.
CTiledStream::CTiledStream(CImage* image, std::span<const SBlock> tiles)
    : CSamplesStream(image->GetBandBytes(image->GetWidth()), image->GetBandCount(image->GetHeight())),
      m_image(image),
      m_tiles(tiles),
      m_across((image->GetWidth() - 1) / image->GetBlockWidth() + 1),
      m_tileRowSize(image->GetBandBytes(image->GetBlockWidth())) {}

bool CTiledStream::ReadRow(int64_t index, unsigned char* row) {
  const int64_t bandsPerTile = m_image->GetBandCount(m_image->GetBlockHeight());
  const int64_t band = index % bandsPerTile, bandsLeft = m_image->GetBandCount(m_image->GetHeight()) - index;
  // The last row of tiles may reach below the image: of 100 bands in tiles of 64, the second row
  // decodes only 36.
  if (band == 0 && !DecodeTiles(index / bandsPerTile * m_across, std::min(bandsPerTile, bandsLeft))) return false;
  // Copies the width of the image only, which cuts off the padding of the rightmost tile.
  std::memcpy(row, &m_bands[band * m_across * m_tileRowSize], m_rowSize);
  return true;
}

bool CTiledStream::DecodeTiles(size_t first, int64_t bands) {
  if (m_tileRowSize == 0 || first + m_across > m_tiles.size()) return false;
  m_bands.assign(bands * m_across * m_tileRowSize, 0);
  for (size_t column = 0; column < m_across; ++column) {
    const CImage::CStreamPtr tile = m_image->CreateDecodeFilter(m_image->OpenBlock(m_tiles[first + column]));
    if (!tile) return false;
    // A tile that ends early keeps its zeros from here on and the next column still gets its turn,
    // whereas a tile without a decoder fails the whole row.
    for (int64_t band = 0; band < bands; ++band)
      if (tile->ReadBlock(&m_bands[(band * m_across + column) * m_tileRowSize], m_tileRowSize) != m_tileRowSize) break;
  }
  return true;
}

CPlanarStream::CPlanarStream(CImage* image)
    : CSamplesStream(image->GetRowBytes(), image->GetHeight()),
      m_width(image->GetWidth()),
      m_bits(image->GetBitsPerSample()),
      m_planeRow(image->GetBandBytes(m_width)) {
  constexpr size_t MostPlanes = 64;  // each has a decoder of its own
  const std::span<const SBlock> blocks = image->GetBlocks();
  const size_t planes = image->GetPlaneCount(), each = blocks.size() / planes;
  const SSubsampling& sampling = image->GetSubsampling();
  // Returning here leaves m_planes empty, which IsValid reports. Otherwise each plane gets an
  // equal share in file order: of 12 blocks for 3 planes, plane 1 has blocks 4 to 7.
  if (planes > MostPlanes || blocks.size() % planes != 0 || sampling.across * sampling.down > 1) return;
  for (size_t plane = 0; plane < planes; ++plane)
    m_planes.push_back(OpenPlane(image, blocks.subspan(plane * each, each)));
}

bool CPlanarStream::Restart() {
  return std::ranges::all_of(m_planes, [](const CImage::CStreamPtr& plane) { return plane->Rewind(); });
}

bool CPlanarStream::ReadRow(int64_t, unsigned char* row) {
  std::memset(row, 0, m_rowSize);
  for (size_t plane = 0; plane < m_planes.size(); ++plane) {
    if (m_planes[plane]->ReadBlock(m_planeRow.data(), m_planeRow.size()) != m_planeRow.size()) return false;
    Interleave(plane, row);
  }
  return true;
}

void CPlanarStream::Interleave(size_t plane, unsigned char* row) const {
  for (size_t x = 0; x < m_width; ++x) {
    // With 3 planes of 4 bits, pixel 2 of plane 1 moves from bit 8 to bit (2 * 3 + 1) * 4 = 28.
    // Deeper samples go in pieces of up to 8 bits, 12 as 8 and 4.
    const size_t from = x * m_bits, to = (x * m_planes.size() + plane) * m_bits;
    for (size_t done = 0; done < m_bits; done += 8) {
      const int count = std::min<size_t>(8, m_bits - done);
      PDF::PutBits(row, to + done, count, PDF::GetBits(m_planeRow.data(), from + done, count));
    }
  }
}

}  // namespace TIFF
