// Filters over the rows of a TIFF image: prediction, subsampled colour, palettes, depths and the order of bits.
//
// They take what they need from the image when they are made. 16-bit samples come out with their high byte first.
#pragma once

#include <vector>

#include "bse/filters/invert_filter.h"
#include "bse/stream/filter.h"
#include "image/tiff/sample_streams.h"

namespace TIFF {

using CInvertFilter = BSE::CInvertDecodeFilter;

// Makes each of its rows of one row of its source.
class CRowFilter : public CSamplesStream {
protected:
  CRowFilter(BSE::IStream* source, int64_t sourceRowSize, int64_t rowSize, int64_t rowCount)
      : CSamplesStream(rowSize, rowCount), m_source(source), m_sourceRow(sourceRowSize) {}

  virtual void Convert(const unsigned char* from, unsigned char* to) const = 0;

private:
  bool ReadRow(int64_t index, unsigned char* row) override;
  bool Restart() override { return m_source->Rewind(); }

  CImage::CStreamPtr m_source;
  std::vector<unsigned char> m_sourceRow;
};

// Undoes the differences between neighbours in one strip or tile of 8 or 16 bits, keeping the file's byte order.
class CPredictorDecodeFilter : public CRowFilter {
public:
  CPredictorDecodeFilter(BSE::IStream* source, const CImage* image);

private:
  void Convert(const unsigned char* from, unsigned char* to) const override;

  size_t m_samples;  // of a pixel
  unsigned m_bits;
  bool m_isHighByteFirst;
};

// Takes whole rows of 8-bit samples and writes the differences between neighbours.
class CPredictorEncodeFilter : public BSE::CEncodeFilter {
public:
  CPredictorEncodeFilter(BSE::IStream* target, size_t rowSize, size_t samplesPerPixel)
      : CEncodeFilter(target, nullptr), m_samples(samplesPerPixel), m_row(rowSize) {}

  size_t Write(const unsigned char* buffer, size_t count) override;

private:
  size_t m_samples;
  std::vector<unsigned char> m_row;
};

// Bands of YCbCr samples as rows of RGB. Invalid for images with extra samples.
class CYCbCrDecodeFilter : public CSamplesStream {
public:
  CYCbCrDecodeFilter(BSE::IStream* source, const CImage* image);

private:
  bool ReadRow(int64_t index, unsigned char* row) override;
  bool Restart() override { return m_source->Rewind(); }

  CImage::CStreamPtr m_source;
  size_t m_width;
  SSubsampling m_sampling;
  double m_crToRed, m_crToGreen, m_cbToGreen, m_cbToBlue;
  std::vector<unsigned char> m_band;
};

// Samples of fewer than 8 bits as bytes, stretched to 0..255 unless they are indexes.
class CUnpackStream : public CRowFilter {
public:
  CUnpackStream(BSE::IStream* source, const CImage* image);

private:
  void Convert(const unsigned char* from, unsigned char* to) const override;

  unsigned m_bits;
  bool m_hasIndexes;
};

// Samples of several whole bytes in the other byte order.
class CSwapBytesFilter : public CRowFilter {
public:
  CSwapBytesFilter(BSE::IStream* source, const CImage* image);

private:
  void Convert(const unsigned char* from, unsigned char* to) const override;

  size_t m_sampleSize;
};

// Samples of more than 8 bits as 16. Those of 64 bits are real numbers from 0 to 511.
class CIntegerSampleStream : public CRowFilter {
public:
  CIntegerSampleStream(BSE::IStream* source, const CImage* image);

private:
  void Convert(const unsigned char* from, unsigned char* to) const override;
  unsigned Widen(const unsigned char* row, size_t index) const;

  unsigned m_bits;
  bool m_isHighByteFirst;
};

// Indexes as red, green and blue: of 8 bits each up to that depth, of 16 above. Extra samples of 8 bits follow as they
// are; others are dropped.
class CIndexDecodeFilter : public CRowFilter {
public:
  CIndexDecodeFilter(BSE::IStream* source, const CImage* image);

private:
  void Convert(const unsigned char* from, unsigned char* to) const override;

  SFields m_fields;
  bool m_swapsBytes;
};

// Mirrors the bits of each byte.
class CSwapBitsFilter : public BSE::CDecodeFilter {
public:
  explicit CSwapBitsFilter(BSE::IStream* source) : CDecodeFilter(source, nullptr) {}

  size_t Read(unsigned char* buffer, size_t count) override;
};

}  // namespace TIFF
