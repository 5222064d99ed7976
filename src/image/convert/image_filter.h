// Base of the filters that make the rows of an image from those of another.
//
// Rows begin at whole bytes, and have samples of 1 to 16 bits from the highest bit on. Filters are read in pieces of
// any size, hold only a few rows, and end without a report at the last whole row that their source allows.
#pragma once

#include <vector>

#include "bse/filters/whole_rows.h"
#include "bse/stream/filter.h"
#include "pdf/color/color_space.h"

namespace PDF {

// What the samples of a stream are.
struct CImageParams {
  int GetComponents() const { return colorSpace ? colorSpace->GetNumberOfComponents() : 0; }
  bool HasIndexes() const { return colorSpace && colorSpace->GetFamily() == DOC::Indexed; }
  // 0 when there is no colour space, or the sizes make no sense.
  size_t GetRowSize() const;
  size_t GetRowSamples() const { return GetRowSize() ? size_t(width) * GetComponents() : 0; }

  CColorSpacePtr colorSpace;
  int bitsPerComponent = 0;
  int width = 0;
  int height = 0;  // 0: as many rows as there are
};

// The family of a space, and for an ICC-based one that of its alternate if it has one.
DOC::EColorFamily GetPlainFamily(const CColorSpace& space);
inline bool IsDeviceSpace(const CColorSpace& space) { return space.GetFamily() <= DOC::DeviceCMYK; }
// Gray, RGB or CMYK by the number of components; else none.
DOC::ESampleFormat GetDeviceFormat(int components);
// The number of entries of an Indexed space.
int GetPaletteSize(const CColorSpace& space);
// Red, green and blue of each of them; empty when they can't be converted.
std::vector<unsigned char> GetPaletteAsRGB(const CColorSpace& space);
// Whether that holds for each entry of a palette.
bool HasEqualComponents(std::span<const unsigned char> table, size_t components);

class CImageFilter : public BSE::CDecodeFilter {
public:
  bool IsValid() const override { return m_rowSize > 0 && CDecodeFilter::IsValid(); }
  bool Rewind() override;
  size_t GetBufferSize() override { return BSE::GetWholeRowsSize(m_rowSize, m_rowCount); }
  size_t Read(unsigned char* buffer, size_t count) override;

protected:
  // Invalid until SetOutput.
  CImageFilter(BSE::IStream* source, const CImageParams& params);

  // Does nothing when the parameters make no sense.
  void SetOutput(int64_t rowSize, int rowCount);
  // Rows are asked for in their order, and from 0 again after Rewind. False ends the stream.
  virtual bool MakeRow(int64_t y, unsigned char* row) = 0;

  // The next row of the source: as it is, or with one byte for each sample, stretched to 0..255 or not. Null at its
  // end.
  const unsigned char* ReadRow();
  const unsigned char* ReadBytes(bool stretch);

  const CImageParams m_params;
  size_t m_rowSize = 0;

private:
  int m_rowCount = 0;
  int64_t m_nextRow = 0;
  BSE::CRowSplitter m_splitter;
  std::vector<unsigned char> m_sourceRow, m_sourceBytes;
};

}  // namespace PDF
