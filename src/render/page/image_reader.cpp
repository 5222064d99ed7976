/*
 * Turns the packed samples of an image into whole bytes and shrinks the image to the size of a
 * raster, row by row, so that neither step needs the whole image at once. CSampleUnpacker prepares
 * tables once and then maps each row through them; its output, one byte per component, has the
 * form that CRowReducer takes. The reducer averages blocks of pixels and expects the rows in
 * order. GetLimitedImageSize computes a raster size that is never larger than the image.
 */
#include "render/page/image_reader.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "bse/limits.h"
#include "image/image.h"
#include "pdf/color/color_space.h"

namespace PDF {

// The target must outlive the reducer, and its component count is also that of the rows.
CRowReducer::CRowReducer(int width, int height, REN::CSurface& target)
    : m_target(target),
      m_width(width),
      m_height(height),
      m_components(target.GetComponentCount()),
      m_isCopy(width == target.GetWidth() && height == target.GetHeight()) {
  if (m_isCopy) return;
  const int targetWidth = target.GetWidth();
  m_columns.resize(targetWidth);
  // How many source pixels fall into each target column. Five pixels in two columns give 2 and 3:
  // the counts always add up to the width, so a row is used up exactly. None is zero while the
  // target is no wider than the image, which matters because AddRow divides by them.
  for (int64_t x = 0; x < targetWidth; ++x)
    m_columns[x] = static_cast<int>((x + 1) * width / targetWidth - x * width / targetWidth);
  m_sums.assign(size_t(targetWidth) * m_components, 0);
}

namespace {

// N is fixed at compile time for the usual component counts; AddAcross has a general loop for the
// others.
template <int N>
void SumColumns(const unsigned char* row, const std::vector<int>& columns, uint32_t* sums) {
  for (int count : columns) {
    uint32_t sum[N] = {};
    for (; count > 0; --count, row += N)
      for (int c = 0; c < N; ++c) sum[c] += row[c];
    for (int c = 0; c < N; ++c) sums[c] += sum[c];
    sums += N;
  }
}

}  // namespace

void CRowReducer::AddAcross(const unsigned char* row) {
  switch (m_components) {
    case 1:
      return SumColumns<1>(row, m_columns, m_sums.data());
    case 3:
      return SumColumns<3>(row, m_columns, m_sums.data());
    case 4:
      return SumColumns<4>(row, m_columns, m_sums.data());
  }
  uint32_t* sums = m_sums.data();
  for (int count : m_columns) {
    for (; count > 0; --count, row += m_components)
      for (int c = 0; c < m_components; ++c) sums[c] += row[c];
    sums += m_components;
  }
}

void CRowReducer::AddRow(const unsigned char* row) {
  const int height = m_target.GetHeight();
  if (m_targetRow >= height) return;
  // The first row of the image goes to the last row of the surface.
  unsigned char* target = m_target.GetRow(height - 1 - m_targetRow);
  if (m_isCopy) {
    std::memcpy(target, row, size_t(m_width) * m_components);
    ++m_targetRow;
    return;
  }
  AddAcross(row);
  ++m_sourceRow;
  ++m_rowsAdded;
  // A target row is complete once its share of source rows is in. With five rows for two, the
  // first is written after row 2 and the second after row 5.
  if (m_sourceRow < int64_t(m_targetRow + 1) * m_height / height) return;
  const uint32_t* sums = m_sums.data();
  for (int count : m_columns) {
    // Sums fit: a raster is at most 32,768 times smaller than its image along each axis.
    const uint64_t pixels = uint64_t(count) * m_rowsAdded;
    for (int c = 0; c < m_components; ++c) *target++ = static_cast<unsigned char>(*sums++ / pixels);
  }
  // The next block starts from zero; the division above rounds averages down.
  std::fill(m_sums.begin(), m_sums.end(), 0);
  m_rowsAdded = 0;
  ++m_targetRow;
}

// The object becomes valid only at the very end; an odd bit depth, a row size that is empty or
// zero, or an unusable palette returns before that.
CSampleUnpacker::CSampleUnpacker(CImage& image, const CColorSpace* colorSpace, bool invert)
    : m_width(image.GetWidth()), m_bits(image.GetImageMask() ? 1 : image.GetBitsPerComponent()) {
  if (colorSpace) m_components = m_outputComponents = colorSpace->GetNumberOfComponents();
  if (m_bits != 1 && m_bits != 2 && m_bits != 4 && m_bits != 8 && m_bits != 16) return;
  const auto rowSize = BSE::RowBytes(m_width, m_components, m_bits);
  if (!rowSize || *rowSize == 0) return;
  m_rowSize = *rowSize;
  MakeTables(image, colorSpace, invert);
  if (colorSpace && colorSpace->GetFamily() == DOC::kIndexed) {
    // Needs the tables, since the palette is arranged by what they make of each sample.
    MakePalette(*colorSpace);
    if (m_palette.empty()) return;
  }
  if (!m_isPlain) m_output.resize(size_t(m_width) * m_outputComponents);
  m_isValid = true;
}

// The byte that each possible sample becomes. Of 16-bit samples only the high byte counts.
void CSampleUnpacker::MakeTables(CImage& image, const CColorSpace* colorSpace, bool invert) {
  const bool isIndexed = colorSpace && colorSpace->GetFamily() == DOC::kIndexed;
  std::vector<double> decode;
  const bool hasDecode = image.GetDecodeToApply(decode) && int(decode.size()) >= 2 * m_components;
  // Rows that are already right are handed through by Unpack, without tables or an output buffer.
  m_isPlain = m_bits == 8 && !hasDecode && !invert && !isIndexed;
  if (m_isPlain) return;
  const int highest = (1 << std::min(m_bits, 8)) - 1;
  const std::span<const double> ranges = colorSpace ? colorSpace->GetRanges() : std::span<const double>();
  m_values.resize(m_components * 256);
  for (int c = 0; c < m_components; ++c) {
    for (int sample = 0; sample <= highest; ++sample) {
      // Samples are stretched to the full byte, so 5 of 4 bits becomes 255 * 5 / 15 = 85. An index
      // keeps its value.
      double value = isIndexed ? sample : 255.0 * sample / highest;
      if (hasDecode) {
        const double decoded = decode[2 * c] + sample * (decode[2 * c + 1] - decode[2 * c]) / highest;
        const bool hasRange = int(ranges.size()) > 2 * c + 1 && ranges[2 * c + 1] > ranges[2 * c];
        const double low = hasRange ? ranges[2 * c] : 0, high = hasRange ? ranges[2 * c + 1] : 1;
        // Decoded values are measured within the range of their component, or from 0 to 1 without
        // one. For a range from -100 to 100, a decoded 0 gives 127.5, which is rounded to 128.
        value = isIndexed ? decoded : 255 * (decoded - low) / (high - low);
      }
      value = std::clamp(std::floor(value + 0.5), 0.0, 255.0);
      m_values[c * 256 + sample] = static_cast<unsigned char>(invert ? 255 - value : value);
    }
  }
}

// Joins the sample table and the lookup table, so that Unpack finds a colour in one step. Leaves
// the palette empty when there is no base colour space or not one full entry.
void CSampleUnpacker::MakePalette(const CColorSpace& colorSpace) {
  const CColorSpace* base = colorSpace.GetBaseColorSpace();
  const std::span<const unsigned char> table = colorSpace.GetLookupTable();
  m_outputComponents = base ? base->GetNumberOfComponents() : 0;
  const int entries = m_outputComponents > 0 ? static_cast<int>(table.size()) / m_outputComponents : 0;
  if (entries == 0) return;
  m_palette.resize(256 * m_outputComponents);
  for (int sample = 0; sample < 256; ++sample) {
    // An index past the end takes the last colour: with 4 entries, 7 becomes 3.
    const int index = std::min<int>(m_values[sample], entries - 1);
    std::copy_n(&table[index * m_outputComponents], m_outputComponents, &m_palette[sample * m_outputComponents]);
  }
}

namespace {

// Calls sample(value) for each of the packed samples of a row, highest bits first.
template <class Sample>
void ForEachSample(const unsigned char* row, int bits, int count, Sample&& sample) {
  if (bits == 8) {
    for (int i = 0; i < count; ++i) sample(row[i]);
  } else if (bits == 16) {
    for (int i = 0; i < count; ++i) sample(row[2 * i]);
  } else {
    const int mask = (1 << bits) - 1;
    // With 2 bits the shifts are 6, 4, 2 and 0, so the byte 10110100 gives 2, 3, 1, 0. Bits left
    // over in the last byte are skipped, as each row starts on a new byte.
    for (int i = 0; i < count; ++row)
      for (int shift = 8 - bits; shift >= 0 && i < count; shift -= bits, ++i) sample(*row >> shift & mask);
  }
}

}  // namespace

// The result is either the given row itself or a buffer that the next call overwrites.
const unsigned char* CSampleUnpacker::Unpack(const unsigned char* row) {
  if (m_isPlain) return row;
  unsigned char* output = m_output.data();
  const unsigned char* values = m_values.data();
  if (!m_palette.empty()) {
    const int n = m_outputComponents;
    const unsigned char* palette = m_palette.data();
    if (n == 3) {
      ForEachSample(row, m_bits, m_width, [&](int sample) {
        const unsigned char* entry = palette + sample * 3;
        output[0] = entry[0];
        output[1] = entry[1];
        output[2] = entry[2];
        output += 3;
      });
    } else {
      ForEachSample(row, m_bits, m_width, [&](int sample) { output = std::copy_n(palette + sample * n, n, output); });
    }
  } else if (m_components == 1) {
    ForEachSample(row, m_bits, m_width, [&](int sample) { *output++ = values[sample]; });
  } else {
    // Samples of a pixel follow each other, and each component has its own 256 table entries.
    int component = 0;
    ForEachSample(row, m_bits, m_width * m_components, [&](int sample) {
      *output++ = values[component * 256 + sample];
      if (++component == m_components) component = 0;
    });
  }
  return m_output.data();
}

// Writes 0 for a pixel whose components all lie within their ranges, and 255 as soon as one lies
// outside. The samples are compared as stored, before any decoding.
void CSampleUnpacker::UnpackColorKey(const unsigned char* row, const std::vector<int64_t>& ranges,
                                     unsigned char* mask) const {
  // Components without a pair of limits are not tested.
  const int known = static_cast<int>(std::min<size_t>(ranges.size() / 2, m_components));
  std::fill_n(mask, m_width, 0);
  int component = 0;
  auto test = [&](int64_t sample) {
    if (component < known && (sample < ranges[2 * component] || sample > ranges[2 * component + 1])) *mask = 255;
    if (++component == m_components) {
      component = 0;
      ++mask;
    }
  };
  // Here both bytes count, unlike in Unpack, as the limits apply to the full sample.
  if (m_bits == 16) {
    for (int i = 0; i < m_width * m_components; ++i) test(row[2 * i] << 8 | row[2 * i + 1]);
  } else {
    ForEachSample(row, m_bits, m_width * m_components, test);
  }
}

void GetLimitedImageSize(int width, int height, const BSE::CMatrix& matrix, bool isWhole, int& limitedWidth,
                         int& limitedHeight) {
  auto limit = [isWhole](int size, double extent) {
    // Written as a negation so that an extent that is not a number keeps the full size. An extent
    // of 200.3 for 1000 pixels gives 201, and one of 0 still gives 1.
    return isWhole || !(extent < size) ? size : std::max(static_cast<int>(std::ceil(extent)), 1);
  };
  // The larger part of the axis counts, not its length: at 45 degrees, 141.4 by 141.4 gives 142
  // pixels, though the side is 200 long.
  limitedWidth = limit(width, std::max(std::fabs(matrix.a), std::fabs(matrix.b)));
  limitedHeight = limit(height, std::max(std::fabs(matrix.c), std::fabs(matrix.d)));
}

}  // namespace PDF
