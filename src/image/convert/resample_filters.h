// Filters that change the grid of an image.
#pragma once

#include <array>

#include "image/convert/image_filter.h"

namespace PDF {

// A filter that is made with these leaves its own size in them, and the scales that this comes to. It is invalid with
// fewer than two pixels along a side.
struct CScaleParams : CImageParams {
  double scaleX = 1;
  double scaleY = 1;
  bool interpolate = false;  // when enlarging
};

// Reduces: each sample is the mean of a cell of whole pixels. The depth stays.
class CResampleFilter : public CImageFilter {
public:
  CResampleFilter(BSE::IStream* source, CScaleParams& params);

private:
  bool MakeRow(int64_t y, unsigned char* row) override;
  bool AddSourceRow();

  int m_width = 0, m_height = 0;
  std::vector<uint64_t> m_sums;  // for each sample of a source row
};

// Enlarges samples of 8 bits.
class CUpsampleFilter : public CImageFilter {
public:
  CUpsampleFilter(BSE::IStream* source, CScaleParams& params);

private:
  // Between a source pixel and the next.
  struct SPlace {
    int index;
    double fraction;
  };

  static std::vector<SPlace> FindPlaces(int sourceSize, int size, bool interpolate);
  bool MakeRow(int64_t y, unsigned char* row) override;

  std::vector<SPlace> m_columns, m_rows;
  std::array<std::vector<unsigned char>, 2> m_held;  // the last even source row and the last odd one
  int m_rowsRead = 0;
};

// A bitonal image as gray, with one pixel for each square of factor x factor. Bits outside the image count as 0.
class CAntialiasFilter : public CImageFilter {
public:
  // `levels` are the grays of the bits 0 and 1.
  CAntialiasFilter(BSE::IStream* source, const CImageParams& params, int factor,
                   std::array<unsigned char, 2> levels = {0, 255});

  static int Reduce(int pixels, int factor) { return (int64_t(pixels) + factor - 1) / factor; }

private:
  bool MakeRow(int64_t y, unsigned char* row) override;

  int m_factor;
  std::array<unsigned char, 2> m_levels;
  std::vector<uint32_t> m_counts;  // for each source column
};

// Keeps a rectangle of 8-bit samples; y counts from the top. What the source lacks is 255.
class CCropFilter : public CImageFilter {
public:
  CCropFilter(BSE::IStream* source, const CImageParams& params, int x, int y, int width, int height);

private:
  bool MakeRow(int64_t y, unsigned char* row) override;

  int m_x, m_y;
};

// Pixels of 8-bit samples turned upright by an orientation code of TIFF or Exif, and their new size. Null for other
// depths, and when there are too few.
CStreamPtr ApplyOrientation(std::span<const unsigned char> pixels, int& width, int& height, int bits, int components,
                            int orientation);

}  // namespace PDF
