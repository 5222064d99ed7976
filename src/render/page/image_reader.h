// Reads the samples of PDF images into rasters of 8-bit samples, no larger than they are seen.
//
// A large image is read once, row by row, and averaged on the way; its full size is never in memory.
#pragma once

#include <cstdint>
#include <vector>

#include "bse/geometry.h"
#include "bse/object.h"
#include "render/raster/surface.h"

namespace BSE {
template <class T>
class IBasicStream;
using IStream = IBasicStream<unsigned char>;
}  // namespace BSE
namespace PDF {

class CColorSpace;
class CImage;

// Averages rows of samples into a raster that is at most as large. The first row becomes the topmost, which is the last
// of the raster.
class CRowReducer {
public:
  CRowReducer(int width, int height, REN::CSurface& target);

  void AddRow(const unsigned char* row);

private:
  void AddAcross(const unsigned char* row);

  REN::CSurface& m_target;
  const int m_width, m_height, m_components;
  const bool m_isCopy;
  int m_sourceRow = 0;
  int m_targetRow = 0;
  int m_rowsAdded = 0;
  std::vector<int> m_columns;  // source pixels averaged into each target pixel
  std::vector<uint32_t> m_sums;
};

// Turns the packed samples of an image into bytes: depth, Decode array and palette applied.
class CSampleUnpacker {
public:
  // A mask has one component and no colours; `invert` turns it round.
  CSampleUnpacker(CImage& image, const CColorSpace* colorSpace, bool invert);

  // False for images that cannot be painted: no size, an unknown depth, an empty palette.
  bool IsValid() const { return m_isValid; }
  int GetComponents() const { return m_outputComponents; }
  size_t GetSourceRowSize() const { return m_rowSize; }

  // The result may be the row itself, when there is nothing to do.
  const unsigned char* Unpack(const unsigned char* row);

  // Writes 0 for each pixel whose samples all lie in the ranges (minimum and maximum for each component), else 255.
  void UnpackColorKey(const unsigned char* row, const std::vector<int64_t>& ranges, unsigned char* mask) const;

private:
  void MakeTables(CImage& image, const CColorSpace* colorSpace, bool invert);
  void MakePalette(const CColorSpace& colorSpace);

  int m_width;
  int m_bits;
  int m_components = 1;
  int m_outputComponents = 1;
  size_t m_rowSize = 0;
  bool m_isValid = false;
  bool m_isPlain = false;                // the samples are the bytes that are wanted
  std::vector<unsigned char> m_values;   // for each component 256 (or 2^bits) bytes by sample
  std::vector<unsigned char> m_palette;  // for an Indexed space: the colour of each sample
  std::vector<unsigned char> m_output;
};

// The pixel size at which an image is read: no larger than the image, and unless `isWhole` than the device pixels that
// the unit square covers under the matrix.
void GetLimitedImageSize(int width, int height, const BSE::CMatrix& matrix, bool isWhole, int& limitedWidth,
                         int& limitedHeight);

}  // namespace PDF
