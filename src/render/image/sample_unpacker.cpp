/*
 * Turns packed rows of 1 to 16 bits per sample into rows of bytes. The constructor prepares a
 * table from sample to output byte that already includes the decode array, inversion and palette,
 * so Unpack only looks values up. For 1-bit samples with one output component a second table
 * yields eight pixels at once. Where bytes need no change there is no table, and Unpack hands back
 * the row it was given. UnpackColorKey goes round the tables and tests the samples as they are
 * stored.
 */
#include "render/image/sample_unpacker.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "image/pdf/image.h"
#include "pdf/color/color_space.h"
#include "render/raster/color.h"

namespace PDF {

namespace {

constexpr int Levels = 256;
constexpr int WidestImage = 1 << 20;

bool IsIndexed(const CColorSpace* colorSpace) { return colorSpace && colorSpace->GetFamily() == DOC::Indexed; }

// Calls sample(value) for each of the packed samples of a row, highest bits first. Of 16 bits the high byte counts.
template <class Sample>
void ForEachSample(const unsigned char* row, int bits, int count, Sample&& sample) {
  if (bits >= 8) {
    for (int i = 0; i < count; ++i, row += bits / 8) sample(*row);
    return;
  }
  const int mask = (1 << bits) - 1;
  // Each row starts on a new byte, so bits left over after the last sample are skipped. At 2 bits
  // the byte 10110100 gives 2, 3, 1, 0.
  for (int i = 0; i < count; ++row)
    for (int shift = 8 - bits; shift >= 0 && i < count; shift -= bits, ++i) sample(*row >> shift & mask);
}

}  // namespace

CSampleUnpacker::CSampleUnpacker(CImage& image, const CColorSpace* colorSpace, bool invert)
    : m_width(image.GetWidth()),
      m_bits(image.GetImageMask() ? 1 : image.GetBitsPerComponent()),
      m_components(colorSpace ? colorSpace->GetNumberOfComponents() : 1),
      m_outputComponents(m_components) {
  if (m_width < 1 || m_width > WidestImage || m_components < 1 || m_components > DOC::CColor::MaxComponents) return;
  // Leaves 1, 2, 4, 8 and 16 bits. An early return keeps m_isValid false.
  if (m_bits > 16 || !std::has_single_bit(unsigned(m_bits)) || m_bits < 1) return;
  m_rowSize = (size_t(m_width) * m_components * m_bits + 7) / 8;
  // The order matters: the palette is looked up through the values made here, and the bit table is
  // built from what the palette leaves in m_values.
  MakeValues(image, colorSpace, invert);
  if (IsIndexed(colorSpace) && !MakePalette(*colorSpace)) return;
  if (m_bits == 1 && m_outputComponents == 1) MakeBitTable();
  // The spare bytes are for UnpackBits, which writes eight at a time: a width of 9 takes 16.
  if (!m_values.empty()) m_output.resize(size_t(m_width) * m_outputComponents + sizeof(uint64_t));
  m_isValid = true;
}

void CSampleUnpacker::MakeValues(CImage& image, const CColorSpace* colorSpace, bool invert) {
  std::vector<double> decode;
  const bool hasDecode = image.GetDecodeToApply(decode) && std::ssize(decode) >= 2 * m_components;
  if (m_bits == 8 && !hasDecode && !invert && !IsIndexed(colorSpace)) return;
  // Of 16 bits only the high byte is looked up, so 255 is the highest there too.
  const int highest = (1 << std::min(m_bits, 8)) - 1;
  const std::span<const double> ranges = colorSpace ? colorSpace->GetRanges() : std::span<const double>();
  m_values.resize(m_components * Levels);
  for (int c = 0; c < m_components; ++c) {
    // Bytes stand for the range of their component, but an index stands for itself.
    const bool hasRange = std::ssize(ranges) > 2 * c + 1 && ranges[2 * c + 1] > ranges[2 * c];
    double low = hasRange ? ranges[2 * c] : 0, high = hasRange ? ranges[2 * c + 1] : 1;
    if (IsIndexed(colorSpace)) {
      low = 0;
      high = Levels - 1;
    }
    const double first = hasDecode ? decode[2 * c] : low;
    const double last = hasDecode ? decode[2 * c + 1] : IsIndexed(colorSpace) ? highest : high;
    for (int sample = 0; sample <= highest; ++sample) {
      // At 4 bits with the range 0 to 1, sample 5 has the share 5 / 15 and becomes 85; a decode
      // array of 1 to 0 makes it 170. An index is measured against 255 instead, so that 5 stays 5.
      const double share = (first + sample * (last - first) / highest - low) / (high - low);
      const int value = REN::RoundToByte(share);
      m_values[c * Levels + sample] = invert ? Levels - 1 - value : value;
    }
  }
}

bool CSampleUnpacker::MakePalette(const CColorSpace& colorSpace) {
  const CColorSpace* base = colorSpace.GetBaseColorSpace();
  const std::span<const unsigned char> table = colorSpace.GetLookupTable();
  const int n = m_outputComponents = base ? base->GetNumberOfComponents() : 0;
  // Rounds down, so an entry cut short at the end of the table does not count.
  const int entries = n > 0 ? static_cast<int>(table.size()) / n : 0;
  if (entries == 0) return false;
  std::vector<unsigned char> colors(Levels * n);
  // An index beyond the table takes the last entry, which keeps the copy inside it.
  for (int sample = 0; sample < Levels; ++sample)
    std::copy_n(&table[std::min<int>(m_values[sample], entries - 1) * n], n, &colors[sample * n]);
  m_values = std::move(colors);
  return true;
}

void CSampleUnpacker::MakeBitTable() {
  constexpr uint64_t EachByte = 0x0101010101010101;
  constexpr uint64_t Spread = 0x8040201008040201;  // moves bit 7 - i of a byte to the top of byte i
  const uint64_t zeros = m_values[0] * EachByte, ones = m_values[1] * EachByte;
  m_bitTable.resize(Levels);
  for (uint64_t bits = 0; bits < Levels; ++bits) {
    // For the byte 0x80 only byte 0 becomes 0xFF, so the first pixel takes the value for 1 and the
    // other seven that for 0. The shifted copies of the bits never meet, so no carry disturbs
    // them.
    const uint64_t isOne = (bits * Spread >> 7 & EachByte) * 0xFF;
    m_bitTable[bits] = (ones & isOne) | (zeros & ~isOne);
  }
}

void CSampleUnpacker::UnpackBits(const unsigned char* row) {
  const uint64_t* table = m_bitTable.data();
  unsigned char* output = m_output.data();
  for (const unsigned char* end = row + m_rowSize; row != end; ++row, output += sizeof(uint64_t))
    std::memcpy(output, table + *row, sizeof(uint64_t));
}

// `N` is the number of output components where it is a usual one, else 0.
template <int N>
void CSampleUnpacker::UnpackIndexes(const unsigned char* row) {
  const int n = N ? N : m_outputComponents;
  const unsigned char* values = m_values.data();
  unsigned char* output = m_output.data();
  ForEachSample(row, m_bits, m_width, [&](int sample) {
    std::memcpy(output, values + sample * n, n);
    output += n;
  });
}

void CSampleUnpacker::UnpackComponents(const unsigned char* row) {
  const unsigned char *const first = m_values.data(), *const end = first + m_values.size(), *values = first;
  unsigned char* output = m_output.data();
  ForEachSample(row, m_bits, m_width * m_components, [&](int sample) {
    *output++ = values[sample];
    // Each component has its own 256 values. The pointer moves on with each sample and returns to
    // the first after a whole pixel.
    if ((values += Levels) == end) values = first;
  });
}

// The result is either `row` itself or m_output, which the next call overwrites, so it must be
// used before then.
const unsigned char* CSampleUnpacker::Unpack(const unsigned char* row) {
  if (m_values.empty()) return row;
  if (!m_bitTable.empty()) {
    UnpackBits(row);
  } else if (m_components > 1) {
    UnpackComponents(row);
  } else if (m_outputComponents == 1) {
    UnpackIndexes<1>(row);
  } else if (m_outputComponents == 3) {
    UnpackIndexes<3>(row);
  } else if (m_outputComponents == 4) {
    UnpackIndexes<4>(row);
  } else {
    UnpackIndexes<0>(row);
  }
  return m_output.data();
}

void CSampleUnpacker::UnpackColorKey(const unsigned char* row, const std::vector<int64_t>& ranges,
                                     unsigned char* mask) const {
  const int known = static_cast<int>(ranges.size() / 2);
  std::fill_n(mask, m_width, 0);
  int component = 0;
  const auto test = [&](int64_t sample) {
    // A single component outside its range is enough to paint the pixel: with 10 to 20 for all
    // three, 15, 15, 30 gives 255. Components without a range are not tested.
    if (component < known && (sample < ranges[2 * component] || sample > ranges[2 * component + 1])) *mask = 255;
    if (++component == m_components) {
      component = 0;
      ++mask;
    }
  };
  if (m_bits == 16) {
    // The ranges are on the scale of the stored samples, so here both bytes count, unlike in
    // ForEachSample.
    for (int i = 0; i < m_width * m_components; ++i) test(row[2 * i] << 8 | row[2 * i + 1]);
  } else {
    ForEachSample(row, m_bits, m_width * m_components, test);
  }
}

}  // namespace PDF
