/*
 * Turns rows of samples from one form into another, such as differences into values or palette
 * indexes into colours. The filters built on CRowFilter supply only Convert: ReadRow fetches
 * exactly one source row for it, and CSamplesStream hands out the result in pieces of any size. A
 * source row that comes short ends the stream. CYCbCrDecodeFilter reads a whole band instead and
 * makes several rows of it, while the predictor encoder and the bit mirror work without this row
 * machinery.
 */
#include "image/tiff/sample_filters.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "bse/filters/bit_reader.h"
#include "bse/system/trace.h"
#include "image/samples/samples.h"

namespace TIFF {

namespace {

// The width is widened first, so that the product is taken in 64 bits.
int64_t GetRowSamples(const CImage* image) { return int64_t(image->GetWidth()) * image->GetSamplesPerPixel(); }

// The bytes 1 2 give 258 with the high byte first and 513 with the low byte first.
uint64_t ReadNumber(const unsigned char* bytes, size_t size, bool isHighByteFirst) {
  uint64_t number = 0;
  for (size_t i = 0; i < size; ++i) number = number << 8 | bytes[isHighByteFirst ? i : size - 1 - i];
  return number;
}

// The flag serves as an index: when it is true, the high byte goes to position 0 and the low one
// to 1.
void WriteUInt16(unsigned char* bytes, unsigned number, bool isHighByteFirst = true) {
  bytes[!isHighByteFirst] = number >> 8;
  bytes[isHighByteFirst] = number;
}

// Cut toward 0; what is no number becomes 0.
unsigned Limit(double value, unsigned highest) { return value > 0 ? std::min<double>(value, highest) : 0; }

// Has to agree with the bytes that CIndexDecodeFilter::Convert writes for a pixel, since the row
// is sized by it. An 8-bit index with one extra sample takes 3 + 1 = 4 bytes.
int64_t GetExpandedPixelSize(const SFields& fields) {
  return fields.bitsPerSample > 8 ? 6 : fields.bitsPerSample == 8 ? 3 + fields.extraSamples.size() : 3;
}

}  // namespace

bool CRowFilter::ReadRow(int64_t, unsigned char* row) {
  if (m_source->ReadBlock(m_sourceRow.data(), m_sourceRow.size()) != m_sourceRow.size()) return false;
  Convert(m_sourceRow.data(), row);
  return true;
}

// Rows are as wide as a strip or tile, because the differences start anew in each. The distance to
// the neighbour is that within one plane: 3 samples for chunky RGB, but 1 when the planes are
// separate.
CPredictorDecodeFilter::CPredictorDecodeFilter(BSE::IStream* source, const CImage* image)
    : CRowFilter(source, image->GetBandBytes(image->GetBlockWidth()), image->GetBandBytes(image->GetBlockWidth()),
                 image->GetBandCount(image->GetBlockHeight())),
      m_samples(image->GetSamplesPerPixel() / image->GetPlaneCount()),
      m_bits(image->GetBitsPerSample()),
      m_isHighByteFirst(image->IsHighByteFirst()) {}

void CPredictorDecodeFilter::Convert(const unsigned char* from, unsigned char* to) const {
  std::memcpy(to, from, m_rowSize);
  if (m_bits == 8) {
    // Runs from left to right, as each sum needs the neighbour already restored. With 3 samples,
    // 10 20 30 1 1 1 becomes 10 20 30 11 21 31. The first pixel stays as it is, and sums wrap at
    // 256.
    for (size_t i = m_samples; i < m_rowSize; ++i) to[i] += to[i - m_samples];
  } else if (m_bits == 16) {
    // Reads from the output, where the left neighbour already has its final value; the write keeps
    // the low 16 bits of the sum.
    auto get = [&](size_t sample) { return ReadNumber(to + 2 * sample, 2, m_isHighByteFirst); };
    for (size_t i = m_samples; i < m_rowSize / 2; ++i)
      WriteUInt16(to + 2 * i, get(i) + get(i - m_samples), m_isHighByteFirst);
  } else {
    BSE::Trace("D", "TIFF::CPredictorDecodeFilter::OnRead", "BitsPerSample < 8 not yet implemented");
  }
}

// Takes only whole rows and answers the bytes of those written; what is left of a row is up to the
// caller to offer again. The differences go to a row of their own, since each needs the unchanged
// neighbour: 10 20 30 11 21 31 becomes 10 20 30 1 1 1.
size_t CPredictorEncodeFilter::Write(const unsigned char* buffer, size_t count) {
  size_t done = 0;
  for (; !m_row.empty() && count - done >= m_row.size(); done += m_row.size()) {
    const unsigned char* row = buffer + done;
    for (size_t i = 0; i < m_row.size(); ++i) m_row[i] = row[i] - (i < m_samples ? 0 : row[i - m_samples]);
    if (!m_stream->WriteAll(m_row.data(), m_row.size())) break;
  }
  m_position += done;
  return done;
}

CYCbCrDecodeFilter::CYCbCrDecodeFilter(BSE::IStream* source, const CImage* image)
    : CSamplesStream(image->GetSamplesPerPixel() == 3 ? image->GetRowBytes() : 0, image->GetHeight()),
      m_source(source),
      m_width(image->GetWidth()),
      m_sampling(image->GetSubsampling()),
      m_band(image->GetBandBytes(m_width) * image->GetPlaneCount()) {
  std::vector<double> luma = image->GetRationals(ETag::YCbCrCoefficients, 3);
  // The weight of green is a divisor below, so 0 can't be used.
  if (luma.size() != 3 || luma[1] == 0) luma.assign(std::begin(StandardLuma), std::end(StandardLuma));
  // The standard weights give 1.402 for Cr to red, 1.772 for Cb to blue, and about -0.714 and
  // -0.344 for their shares in green.
  m_crToRed = 2 - 2 * luma[0];
  m_cbToBlue = 2 - 2 * luma[2];
  m_crToGreen = -m_crToRed * luma[0] / luma[1];
  m_cbToGreen = -m_cbToBlue * luma[2] / luma[1];
}

// A band is a row of units: the luma of each of its pixels, row by row, then Cb and Cr.
bool CYCbCrDecodeFilter::ReadRow(int64_t index, unsigned char* row) {
  constexpr int NoChroma = 128;
  const size_t unitRow = index % m_sampling.down, lumas = m_sampling.across * m_sampling.down;
  // The band is read for its first row and kept for the others, which relies on rows being asked
  // for in order.
  if (unitRow == 0 && m_source->ReadBlock(m_band.data(), m_band.size()) != m_band.size()) return false;
  for (size_t x = 0; x < m_width; ++x) {
    // With 2 by 2 subsampling a unit has 4 + 2 = 6 bytes. Pixel 3 of the second row lies in unit
    // 1, from byte 6 on, and its luma is number 1 * 2 + 1 = 3 there, thus byte 9 of the band.
    const unsigned char* unit = &m_band[x / m_sampling.across * (lumas + 2)];
    const int y = unit[unitRow * m_sampling.across + x % m_sampling.across];
    const int cb = unit[lumas] - NoChroma, cr = unit[lumas + 1] - NoChroma;
    *row++ = Limit(y + cr * m_crToRed, UINT8_MAX);
    *row++ = Limit(y + cb * m_cbToGreen + cr * m_crToGreen, UINT8_MAX);
    *row++ = Limit(y + cb * m_cbToBlue, UINT8_MAX);
  }
  return true;
}

CUnpackStream::CUnpackStream(BSE::IStream* source, const CImage* image)
    : CRowFilter(source, image->GetRowBytes(), GetRowSamples(image), image->GetHeight()),
      m_bits(image->GetBitsPerSample()),
      m_hasIndexes(image->GetPhotometric() == Palette) {}

// Indexes must keep their values, as a stretched one would point to another entry of the palette.
void CUnpackStream::Convert(const unsigned char* from, unsigned char* to) const {
  (m_hasIndexes ? PDF::IndexesToBytes : PDF::SamplesToBytes)(from, m_rowSize, m_bits, to);
}

CSwapBytesFilter::CSwapBytesFilter(BSE::IStream* source, const CImage* image)
    : CRowFilter(source, image->GetRowBytes(), image->GetRowBytes(), image->GetHeight()),
      m_sampleSize(image->GetBitsPerSample() / 8) {}

void CSwapBytesFilter::Convert(const unsigned char* from, unsigned char* to) const {
  std::memcpy(to, from, m_rowSize);
  SwapBytes({to, m_rowSize}, m_sampleSize);
}

CIntegerSampleStream::CIntegerSampleStream(BSE::IStream* source, const CImage* image)
    : CRowFilter(source, image->GetRowBytes(), 2 * GetRowSamples(image), image->GetHeight()),
      m_bits(image->GetBitsPerSample()),
      m_isHighByteFirst(image->IsHighByteFirst()) {}

void CIntegerSampleStream::Convert(const unsigned char* from, unsigned char* to) const {
  for (size_t i = 0; i < m_rowSize / 2; ++i) WriteUInt16(to + 2 * i, Widen(from, i));
}

unsigned CIntegerSampleStream::Widen(const unsigned char* row, size_t index) const {
  constexpr double HighestReal = 511;
  // Stretches the range so that the highest value stays the highest: of 12 bits, 4095 becomes
  // 65535 and 2048 becomes 32775.
  if (m_bits < 16) return PDF::GetSample(row, index, m_bits) * UINT16_MAX / ((1u << m_bits) - 1);
  if (m_bits % 16 != 0) return PDF::GetBits(row, index * m_bits, 16);
  const uint64_t number = ReadNumber(row + index * m_bits / 8, m_bits / 8, m_isHighByteFirst);
  // A real 255.5 becomes 65535 * 255.5 / 511, cut to 32767. Limit catches negative numbers, those
  // above 511 and what is no number.
  if (m_bits == 64) return Limit(UINT16_MAX * std::bit_cast<double>(number) / HighestReal, UINT16_MAX);
  // Keeps the highest 16 bits; a 32-bit number is shifted by 16.
  return number >> (m_bits - 16);
}

CIndexDecodeFilter::CIndexDecodeFilter(BSE::IStream* source, const CImage* image)
    : CRowFilter(source, image->GetRowBytes(), GetExpandedPixelSize(image->GetFields()) * image->GetWidth(),
                 image->GetHeight()),
      m_fields(image->GetFields()),
      m_swapsBytes(m_fields.bitsPerSample == 16 && !image->IsHighByteFirst()) {}

void CIndexDecodeFilter::Convert(const unsigned char* from, unsigned char* to) const {
  const size_t bits = m_fields.bitsPerSample, samples = m_fields.samplesPerPixel, entries = size_t(1) << bits;
  for (size_t first = 0; first < m_fields.width * samples; first += samples) {
    const size_t index = m_swapsBytes ? ReadNumber(from + 2 * first, 2, false) : PDF::GetSample(from, first, bits);
    // The map holds all reds, then all greens, then all blues. With 4 bits, index 5 finds its
    // colour at 5, 21 and 37.
    for (size_t entry = index; entry < m_fields.colorMap.size(); entry += entries) {
      *to++ = m_fields.colorMap[entry] >> 8;
      if (bits > 8) *to++ = m_fields.colorMap[entry];
    }
    // At 8 bits each sample is one byte, so the extra ones directly follow the index.
    if (bits == 8) to = std::copy_n(from + first + 1, samples - 1, to);
  }
}

size_t CSwapBitsFilter::Read(unsigned char* buffer, size_t count) {
  if (!buffer || !IsValid()) return 0;
  const size_t read = m_stream->Read(buffer, count);
  // Works in the caller's buffer, on no more than the bytes that arrived.
  std::transform(buffer, buffer + read, buffer, BSE::MirrorBits);
  m_position += read;
  return read;
}

}  // namespace TIFF
