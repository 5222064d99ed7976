// Makes a JPEG 2000 codestream of rows as they come. Only one row of tiles is held uncompressed.
#pragma once

#include <memory>
#include <vector>

#include "bse/filters/jpx/boxes.h"

namespace JPX {

struct SLibraryObjects;

struct SCoding {
  static constexpr int Lossless = 100;

  int quality = Lossless;  // from 1 on
  bool isSmooth = true;    // false for bilevel images and indexes, which wavelets only blow up
  bool isRGB = false;      // the first three components
};

// Takes up to 16 bits for each sample.
class CCodestreamEncoder {
public:
  CCodestreamEncoder(const SImageHeader& image, const SCoding& coding);
  ~CCodestreamEncoder();

  size_t GetRowSize() const { return m_rowSize; }
  // Bytes that are still to come.
  uint64_t GetMissing() const { return uint64_t(m_rowSize) * (m_image.height - m_rowsDone) - m_rows.size(); }

  // Any part of the rows, in the layout of PDF images; no more than is missing. False from the first failure on.
  bool Write(CBytes bytes);
  // When nothing is missing: the codestream, which stays the encoder's. Empty after a failure.
  CBytes Finish();

private:
  bool Start(const SCoding& coding);
  bool EncodeRowOfTiles();
  template <class Sample>
  bool EncodeTile(uint32_t left, uint32_t width, uint32_t height);

  SImageHeader m_image;
  size_t m_rowSize;
  std::vector<uint8_t> m_rows;  // not yet encoded
  uint32_t m_rowsDone = 0;
  uint32_t m_tilesDone = 0;
  std::vector<uint8_t> m_codestream;
  std::unique_ptr<SLibraryObjects> m_library;
  bool m_isGood;
};

}  // namespace JPX
