#include "bse/filters/prediction_filter.h"

#include <emmintrin.h>

#include <algorithm>
#include <cstring>
#include <functional>

#include "bse/filters/whole_rows.h"
#include "bse/limits.h"
#include "bse/packed_samples.h"
#include "bse/system/trace.h"

namespace BSE {

namespace {

constexpr const char* Component = "Prediction Filter";
constexpr int64_t LongestRow = 32 << 20;  // two are held, however little data there is

constexpr unsigned MostColors = 32, MostBits = 32;

enum EPredictor : unsigned { NoPredictor = 1, Differences = 2, FirstTagged = 10, LastTagged = 15 };
// How a row was predicted: the byte before it.
enum ETag { None, Left, Above, Average, NearestNeighbor };

// The filters that look at the pixel to the left. With the distance known to the compiler the running pixel stays in
// registers.
template <size_t Fixed>
void AddLeft(unsigned char* row, size_t size, size_t distance) {
  const size_t step = Fixed ? Fixed : distance;
  for (size_t i = step; i < size; ++i) row[i] = static_cast<unsigned char>(row[i] + row[i - step]);
}

template <size_t Fixed>
void AddAverage(unsigned char* row, const unsigned char* above, size_t size, size_t distance) {
  const size_t step = Fixed ? Fixed : distance;
  const size_t first = std::min(step, size);
  for (size_t i = 0; i < first; ++i) row[i] = static_cast<unsigned char>(row[i] + above[i] / 2);
  for (size_t i = first; i < size; ++i) row[i] = static_cast<unsigned char>(row[i] + (row[i - step] + above[i]) / 2);
}

// Of the three neighbours the one nearest to left + above - corner, for one value or for a vector of them. Which one it
// is cannot be foretold, so this is written without branches.
template <class T>
T Nearest(T left, T above, T corner) {
  const T threshold = corner + corner + corner - above - left;
  const T low = left < above ? left : above, high = left < above ? above : left;
  return threshold <= low ? high : high <= threshold ? low : corner;
}

// The components of a pixel side by side.
using CLanes = int16_t __attribute__((vector_size(sizeof(__m128i))));
constexpr size_t LoadedBytes = 4;

CLanes LoadPixel(const unsigned char* bytes) { return CLanes(_mm_unpacklo_epi8(_mm_loadu_si32(bytes), __m128i{})); }

template <size_t Fixed>
void AddNearest(unsigned char* row, const unsigned char* above, size_t size, size_t distance) {
  size_t i = 0;
  if constexpr (Fixed != 0) {
    for (CLanes left{}, corner{}; i + LoadedBytes <= size; i += Fixed) {
      const CLanes up = LoadPixel(above + i);
      left = (LoadPixel(row + i) + Nearest(left, up, corner)) & UINT8_MAX;
      corner = up;
      const int pixel = _mm_cvtsi128_si32(_mm_packus_epi16(__m128i(left), __m128i{}));
      std::memcpy(row + i, &pixel, Fixed);
    }
  }
  for (; i < size; ++i)
    row[i] += i < distance ? above[i] : Nearest<int>(row[i - distance], above[i], above[i - distance]);
}

template <size_t Fixed>
bool UndoFor(int tag, unsigned char* row, const unsigned char* above, size_t size, size_t pixelSize) {
  if (tag == Left) AddLeft<Fixed>(row, size, pixelSize);
  if (tag == Above) std::transform(row, row + size, above, row, std::plus<unsigned char>());
  if (tag == Average) AddAverage<Fixed>(row, above, size, pixelSize);
  if (tag == NearestNeighbor) AddNearest<Fixed>(row, above, size, pixelSize);
  return tag <= NearestNeighbor;
}

// Works in place. False for an unknown tag, which leaves the row as it is.
bool UndoRowFilter(int tag, unsigned char* row, const unsigned char* above, size_t size, size_t pixelSize) {
  const auto undo = pixelSize == 1   ? UndoFor<1>
                    : pixelSize == 3 ? UndoFor<3>
                    : pixelSize == 4 ? UndoFor<4>
                                     : UndoFor<0>;
  return undo(tag, row, above, size, pixelSize);
}

// For samples that are not single bytes.
void AddLeftSamples(unsigned char* row, size_t count, unsigned colors, unsigned bits) {
  for (size_t i = colors; i < count; ++i) {
    const unsigned left = GetSample(row, i - colors, bits);
    if (bits == 1) {
      row[i / 8] ^= left << (7 - i % 8);
    } else {
      const unsigned sum = left + GetSample(row, i, bits);
      row[2 * i] = static_cast<unsigned char>(sum >> 8);
      row[2 * i + 1] = static_cast<unsigned char>(sum);
    }
  }
}

}  // namespace

void InitPredictionParameters(SPredictionParameters* parameters) { *parameters = {}; }

CPredictionDecodeFilter::CPredictionDecodeFilter(IStream* source, const SPredictionParameters* parameters)
    : CBufferedDecodeFilter(source, nullptr) {
  if (parameters) m_parameters = *parameters;
  const auto& [predictor, colors, columns, bits] = m_parameters;
  const bool tagged = predictor >= FirstTagged && predictor <= LastTagged;
  if (!tagged && predictor != Differences) {
    if (predictor != NoPredictor)
      Trace("E", Component, "Unimplemented predictor function %d.", static_cast<int>(predictor));
    return;
  }
  if (predictor == Differences && bits != 1 && bits != 8 && bits != 16) {
    Trace("E", Component, "PDF Predictor: Bits per component is %d.", static_cast<int>(bits));
    return;
  }
  if (!colors || colors > MostColors || !bits || bits > MostBits) return;
  auto rowSize = RowBytes(columns, colors, bits);
  if (!rowSize || *rowSize > LongestRow) return;
  m_rowSize = static_cast<size_t>(*rowSize);
  m_pixelSize = std::max<size_t>(1, (size_t(colors) * bits + 7) / 8);
}

bool CPredictionDecodeFilter::Rewind() {
  std::fill(m_row.begin(), m_row.end(), 0);
  m_pending = 0;
  return CBufferedDecodeFilter::Rewind();
}

size_t CPredictionDecodeFilter::GetBufferSize() { return GetWholeRowsSize(m_rowSize); }

bool CPredictionDecodeFilter::ReadTaggedRow(unsigned char* row, const unsigned char* previous) {
  int tag = m_input->GetByte();
  size_t read = tag < 0 ? 0 : m_input->Read(row, m_rowSize);
  if (!read) return false;
  // The end of a row that was cut off shows what stood above it.
  if (read < m_rowSize) std::memcpy(row + read, previous + read, m_rowSize - read);
  if (!UndoRowFilter(tag, row, previous, m_rowSize, m_pixelSize))
    Trace("E", Component, "PDF Predictor: Unknown PNG predictor %d.", tag);
  return true;
}

bool CPredictionDecodeFilter::ReadDifferenceRow(unsigned char* row) {
  size_t read = m_input->Read(row, m_rowSize);
  if (!read) return false;
  if (read < m_rowSize) std::memset(row + read, 0, m_rowSize - read);
  const auto& [predictor, colors, columns, bits] = m_parameters;
  if (bits == 8)
    UndoRowFilter(Left, row, nullptr, m_rowSize, m_pixelSize);
  else
    AddLeftSamples(row, size_t(columns) * colors, colors, bits);
  return true;
}

bool CPredictionDecodeFilter::ReadRow(unsigned char* row, const unsigned char* previous) {
  if (m_parameters.predictor == Differences ? ReadDifferenceRow(row) : ReadTaggedRow(row, previous)) return true;
  m_endOfData = true;
  return false;
}

size_t CPredictionDecodeFilter::Read(unsigned char* buffer, size_t count) {
  if (!count || !buffer || !m_rowSize || !m_input) return 0;
  // Allocated on the first read: many streams are opened and never read.
  m_row.resize(m_rowSize);
  m_previous.resize(m_rowSize);

  size_t done = std::min(m_pending, count);
  if (done) std::memcpy(buffer, m_row.data() + m_rowSize - m_pending, done);
  m_pending -= done;

  const unsigned char* previous = m_row.data();
  while (!m_endOfData && count - done >= m_rowSize) {  // whole rows go straight to the reader
    if (!ReadRow(buffer + done, previous)) break;
    previous = buffer + done;
    done += m_rowSize;
  }
  if (previous != m_row.data()) std::memcpy(m_row.data(), previous, m_rowSize);
  if (!m_endOfData && done < count && ReadRow(m_previous.data(), m_row.data())) {
    m_row.swap(m_previous);
    std::memcpy(buffer + done, m_row.data(), count - done);
    m_pending = m_rowSize - (count - done);
    done = count;
  }
  m_position += static_cast<int64_t>(done);
  return done;
}

}  // namespace BSE
