/*
 * Row filters that recolour an image while it is being read. A constructor announces the bytes in
 * a row and the number of rows through SetOutput, and where the parameters don't suit the filter
 * it leaves that out, so that the filter has no output. MakeRow then fills one row on demand: it
 * takes a row of the source and maps it through the colour space, a table or dithering, and fails
 * when the source gives none. The parameters describe the source, not the result.
 */
#include "image/convert/color_filters.h"

#include <algorithm>
#include <climits>
#include <cstring>

#include "bse/system/trace.h"

namespace PDF {

CConvertColorsFilter::CConvertColorsFilter(BSE::IStream* source, const CImageParams& params, DOC::ESampleFormat format)
    : CImageFilter(source, params), m_format(format) {
  // A space that can't be converted is to show before anything relies on the filter.
  unsigned char pixel[DOC::CColor::MaxComponents] = {}, converted[DOC::MaxPixelSize];
  // Converts a single pixel of zeros as a trial. Deeper samples, an empty row or a failed trial
  // leave the filter without output.
  if (params.GetRowSize() && params.bitsPerComponent <= 8 &&
      params.colorSpace->ConvertSamples(pixel, converted, 1, format))
    SetOutput(int64_t(params.width) * DOC::GetPixelSize(format), params.height);
}

bool CConvertColorsFilter::MakeRow(int64_t, unsigned char* row) {
  // Indexes must keep their values to find their entries: stretched to 8 bits, a 4-bit index 15
  // would become 255.
  const unsigned char* samples = ReadBytes(!m_params.HasIndexes());
  return samples && m_params.colorSpace->ConvertSamples(samples, row, m_params.width, m_format);
}

CConvertTo8BPCFilter::CConvertTo8BPCFilter(BSE::IStream* source, const CImageParams& params)
    : CImageFilter(source, params) {
  // With one byte for each sample, the row has as many bytes as samples.
  SetOutput(params.GetRowSamples(), params.height);
}

bool CConvertTo8BPCFilter::MakeRow(int64_t, unsigned char* row) {
  const unsigned char* samples = ReadBytes(true);
  if (samples) std::memcpy(row, samples, m_rowSize);
  return samples;
}

CConvertToBaseCSFilter::CConvertToBaseCSFilter(BSE::IStream* source, const CImageParams& params, bool oneComponent)
    : CImageFilter(source, params) {
  const CColorSpace* base = params.HasIndexes() ? params.colorSpace->GetBaseColorSpace() : nullptr;
  // Stays 0 without indexes or a base space, and then no output is announced.
  m_entrySize = base ? base->GetNumberOfComponents() : 0;
  if (m_entrySize > 0) SetOutput(int64_t(params.width) * (oneComponent ? 1 : m_entrySize), params.height);
}

bool CConvertToBaseCSFilter::MakeRow(int64_t, unsigned char* row) {
  const unsigned char* indexes = ReadBytes(false);
  if (!indexes) return false;
  // The length of the row tells the two modes apart. With a base of one component both give the
  // same length, and the table below is right for both, since the first byte is then the whole
  // entry.
  if (m_rowSize > size_t(m_params.width)) return m_params.colorSpace->CopySamples(indexes, row, m_params.width);
  const std::span<const unsigned char> table = m_params.colorSpace->GetLookupTable();
  // With 4 entries of 3 bytes, index 2 reads byte 6, and index 9 is held at byte 9, where the last
  // entry starts.
  for (size_t x = 0; x < m_rowSize; ++x) row[x] = table[std::min(indexes[x] * m_entrySize, table.size() - m_entrySize)];
  return true;
}

CApplyDecodeFilter::CApplyDecodeFilter(BSE::IStream* source, const CImageParams& params, std::span<const double> pairs)
    : CImageFilter(source, params), m_tables(pairs.size() / 2) {
  // There is a table for each pair, and MakeRow deals the samples out to them in turn, so their
  // number must be that of the components.
  if (!params.GetRowSize() || std::ssize(m_tables) != params.GetComponents()) return;
  const int highest = (1 << std::min(params.bitsPerComponent, 8)) - 1;
  const std::span<const double> ranges = params.colorSpace->GetRanges();
  const int entries = params.HasIndexes() ? std::max(GetPaletteSize(*params.colorSpace), 1) : 256;
  for (size_t c = 0; c < m_tables.size(); ++c) {
    for (int sample = 0; sample <= highest; ++sample) {
      // The sample is placed between the two ends of its pair: with the pair 1 0 and one bit, 0
      // becomes 1 and 1 becomes 0. Its share of the range then becomes a byte, with half a step
      // added for rounding, and stays within the palette if there is one.
      const double value = pairs[2 * c] + sample * (pairs[2 * c + 1] - pairs[2 * c]) / highest;
      const double share = (value - ranges[2 * c]) / (ranges[2 * c + 1] - ranges[2 * c]);
      m_tables[c][sample] = std::min<int>(DOC::ToByte(share + 0.5 / 255), entries - 1);
    }
  }
  SetOutput(params.GetRowSamples(), params.height);
}

bool CApplyDecodeFilter::MakeRow(int64_t, unsigned char* row) {
  const unsigned char* samples = ReadBytes(false);
  if (!samples) return false;
  // A row consists of whole pixels, so the inner loop ends exactly at its end.
  for (const unsigned char* end = samples + m_rowSize; samples < end;)
    for (const auto& table : m_tables) *row++ = table[*samples++];
  return true;
}

CConvertToBitonalFilter::CConvertToBitonalFilter(BSE::IStream* source, const CImageParams& params, int algorithm)
    : CImageFilter(source, params), m_algorithm(algorithm) {
  if (algorithm < Threshold || algorithm > Atkinson) {
    BSE::Trace("E", "Image Filter", "Convert to bitonal filter: dithering algorithmus %d not implemented.", algorithm);
    m_algorithm = FloydSteinberg;
  }
  // Rounds up to whole bytes: 10 pixels take 2. The long constant keeps the sum from overflowing.
  if (params.bitsPerComponent == 8 && params.GetComponents() == 1) SetOutput((params.width + 7LL) / 8, params.height);
}

bool CConvertToBitonalFilter::MakeRow(int64_t y, unsigned char* row) {
  constexpr int Light = 128;
  // Dithering starts anew with the first row, and GetSourceRow takes the next row whatever y it is
  // asked for, so rows must be made in order from the top. A height of 0 counts as unlimited.
  if (y == 0)
    StartDithering({m_params.width, m_params.height ? m_params.height : INT_MAX, 1, m_algorithm, Light, true});
  return PackBilevel(y, row);
}

}  // namespace PDF
