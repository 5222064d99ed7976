// Turns the packed samples of an image into bytes, row by row: depth, Decode array and palette applied.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace PDF {

class CColorSpace;
class CImage;

class CSampleUnpacker {
public:
  // A mask has one component and no colour space; `invert` turns it round.
  CSampleUnpacker(CImage& image, const CColorSpace* colorSpace, bool invert);

  // False for images that cannot be painted: no width or an absurd one, an unknown depth, an empty palette.
  bool IsValid() const { return m_isValid; }
  int GetComponents() const { return m_outputComponents; }
  size_t GetSourceRowSize() const { return m_rowSize; }

  // The result is valid until the next call. It may be the row itself, when there is nothing to do.
  const unsigned char* Unpack(const unsigned char* row);

  // Writes 0 for each pixel whose samples all lie in the ranges (minimum and maximum for each component), else 255.
  void UnpackColorKey(const unsigned char* row, const std::vector<int64_t>& ranges, unsigned char* mask) const;

private:
  void MakeValues(CImage& image, const CColorSpace* colorSpace, bool invert);
  bool MakePalette(const CColorSpace& colorSpace);
  void MakeBitTable();
  void UnpackBits(const unsigned char* row);
  template <int N>
  void UnpackIndexes(const unsigned char* row);
  void UnpackComponents(const unsigned char* row);

  int m_width;
  int m_bits;
  int m_components;
  int m_outputComponents;
  size_t m_rowSize = 0;
  bool m_isValid = false;
  // For each component the byte that each sample becomes; for a single one all output components of each sample. Empty
  // when the samples are the bytes that are wanted.
  std::vector<unsigned char> m_values;
  std::vector<uint64_t> m_bitTable;  // for bilevel gray: the eight bytes that each byte of samples becomes
  std::vector<unsigned char> m_output;
};

}  // namespace PDF
