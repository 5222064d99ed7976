// The strips, tiles and planes of an image as one stream of rows from the top.
//
// What can't be decoded ends a stream early; decoders report to the document's error context.
#pragma once

#include <span>
#include <vector>

#include "image/tiff/image.h"

namespace TIFF {

// A stream that is made row by row, and read in pieces of any size. It goes back only to its beginning.
class CSamplesStream : public BSE::CObject, public BSE::IStream {
public:
  bool IsValid() const override { return m_rowSize > 0; }
  int64_t GetLength() override { return m_rowSize * m_rowCount; }
  bool IsSeekable() override { return false; }
  bool Rewind() override;
  bool Skip(int64_t count) override { return count == 0; }
  int64_t Tell() override { return m_position; }
  bool Seek(int64_t position) override { return position == m_position; }
  size_t GetBufferSize() override { return m_rowSize; }
  size_t Read(unsigned char* buffer, size_t count) override;
  size_t Write(const unsigned char* buffer, size_t count) override { return 0; }

protected:
  CSamplesStream(int64_t rowSize, int64_t rowCount) : m_rowSize(rowSize), m_rowCount(rowCount) {}

  // Rows are asked for in their order; row 0 may come again, after Restart.
  virtual bool ReadRow(int64_t index, unsigned char* row) = 0;
  virtual bool Restart() { return true; }

  size_t m_rowSize;

private:
  bool NextRow(unsigned char* row);

  int64_t m_rowCount;
  int64_t m_nextRow = 0;
  int64_t m_position = 0;
  std::vector<unsigned char> m_row;  // of which the last m_left bytes have not been delivered
  size_t m_left = 0;
};

// The bands of an image, or of one of its planes, from the strips or tiles that hold them (which the image owns).
CImage::CStreamPtr OpenPlane(CImage* image, std::span<const SBlock> blocks);

class CStripedStream : public CSamplesStream {
public:
  CStripedStream(CImage* image, std::span<const SBlock> strips);

private:
  bool ReadRow(int64_t index, unsigned char* row) override;

  BSE::CObjectPtr<CImage> m_image;
  std::span<const SBlock> m_strips;
  CImage::CStreamPtr m_strip;
};

// Holds one row of tiles at a time. What is missing of a tile is 0.
class CTiledStream : public CSamplesStream {
public:
  CTiledStream(CImage* image, std::span<const SBlock> tiles);

private:
  bool ReadRow(int64_t index, unsigned char* row) override;
  bool DecodeTiles(size_t first, int64_t bands);

  BSE::CObjectPtr<CImage> m_image;
  std::span<const SBlock> m_tiles;
  size_t m_across;
  size_t m_tileRowSize;
  std::vector<unsigned char> m_bands;
};

// Puts the samples of each pixel side by side. Invalid when the strips or tiles can't be shared evenly by the planes.
class CPlanarStream : public CSamplesStream {
public:
  explicit CPlanarStream(CImage* image);

  bool IsValid() const override { return !m_planes.empty(); }

private:
  bool ReadRow(int64_t index, unsigned char* row) override;
  bool Restart() override;
  void Interleave(size_t plane, unsigned char* row) const;

  size_t m_width;
  size_t m_bits;
  std::vector<CImage::CStreamPtr> m_planes;
  std::vector<unsigned char> m_planeRow;
};

}  // namespace TIFF
