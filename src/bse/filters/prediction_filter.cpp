#include "bse/filters/prediction_filter.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "bse/filters/whole_rows.h"
#include "bse/limits.h"
#include "bse/trace.h"

namespace BSE {

namespace {

constexpr const char* Component = "Prediction Filter";
constexpr int64_t LongestRow = 32 << 20;  // two are held, however little data there is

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

inline int Nearest(int left, int above, int corner) {
  int toLeft = above - corner;
  int toAbove = left - corner;
  int toCorner = std::abs(toLeft + toAbove);
  toLeft = std::abs(toLeft);
  toAbove = std::abs(toAbove);
  int best = toAbove <= toCorner ? above : corner;
  return toLeft <= toAbove && toLeft <= toCorner ? left : best;
}

template <size_t Fixed>
void AddNearest(unsigned char* row, const unsigned char* above, size_t size, size_t distance) {
  const size_t step = Fixed ? Fixed : distance;
  const size_t first = std::min(step, size);
  for (size_t i = 0; i < first; ++i) row[i] = static_cast<unsigned char>(row[i] + above[i]);
  if constexpr (Fixed != 0) {
    int left[Fixed], corner[Fixed];
    for (size_t c = 0; c < Fixed && c < size; ++c) left[c] = row[c], corner[c] = above[c];
    size_t i = first;
    for (; i + Fixed <= size; i += Fixed) {
      for (size_t c = 0; c < Fixed; ++c) {
        int up = above[i + c];
        left[c] = static_cast<unsigned char>(row[i + c] + Nearest(left[c], up, corner[c]));
        corner[c] = up;
        row[i + c] = static_cast<unsigned char>(left[c]);
      }
    }
    for (size_t c = 0; i < size; ++i, ++c)
      row[i] = static_cast<unsigned char>(row[i] + Nearest(left[c], above[i], corner[c]));
  } else {
    for (size_t i = first; i < size; ++i)
      row[i] = static_cast<unsigned char>(row[i] + Nearest(row[i - step], above[i], above[i - step]));
  }
}

template <size_t Fixed>
void UndoRowFilterFor(int tag, unsigned char* row, const unsigned char* previous, size_t size, size_t pixelSize) {
  switch (tag) {
    case 1:
      AddLeft<Fixed>(row, size, pixelSize);
      break;
    case 3:
      AddAverage<Fixed>(row, previous, size, pixelSize);
      break;
    default:
      AddNearest<Fixed>(row, previous, size, pixelSize);
      break;
  }
}

void AddLeftBits(unsigned char* row, unsigned colors, unsigned columns) {
  // The bits of one pixel to the left, the latest in the lowest place.
  const unsigned mask = (1u << colors) - 1;
  unsigned recent = 0;
  const size_t bits = static_cast<size_t>(colors) * columns;
  for (size_t i = 0; i < bits; ++i) {
    unsigned shift = 7 - (i & 7);
    unsigned bit = (row[i >> 3] >> shift & 1) ^ (i < colors ? 0 : recent >> (colors - 1) & 1);
    row[i >> 3] = static_cast<unsigned char>((row[i >> 3] & ~(1u << shift)) | bit << shift);
    recent = (recent << 1 | bit) & mask;
  }
}

}  // namespace

bool UndoRowFilter(int tag, unsigned char* row, const unsigned char* previous, size_t size, size_t pixelSize) {
  if (tag == 0) return true;
  if (tag == 2) {
    for (size_t i = 0; i < size; ++i) row[i] = static_cast<unsigned char>(row[i] + previous[i]);
    return true;
  }
  if (tag < 0 || tag > 4) return false;
  switch (pixelSize) {
    case 1:
      UndoRowFilterFor<1>(tag, row, previous, size, pixelSize);
      break;
    case 3:
      UndoRowFilterFor<3>(tag, row, previous, size, pixelSize);
      break;
    case 4:
      UndoRowFilterFor<4>(tag, row, previous, size, pixelSize);
      break;
    default:
      UndoRowFilterFor<0>(tag, row, previous, size, pixelSize);
      break;
  }
  return true;
}

void UndoRowDifferences(unsigned char* row, size_t size, unsigned colors, unsigned columns, unsigned bitsPerComponent) {
  if (bitsPerComponent == 1) {
    if (colors <= 8 && columns > 1) AddLeftBits(row, colors, columns);
  } else if (bitsPerComponent == 16) {
    for (size_t i = 2 * size_t(colors); i + 1 < size; i += 2) {
      unsigned left = row[i - 2 * size_t(colors)] << 8 | row[i - 2 * size_t(colors) + 1];
      unsigned sum = left + (row[i] << 8 | row[i + 1]);
      row[i] = static_cast<unsigned char>(sum >> 8);
      row[i + 1] = static_cast<unsigned char>(sum);
    }
  } else {
    switch (colors) {
      case 1:
        AddLeft<1>(row, size, 1);
        break;
      case 3:
        AddLeft<3>(row, size, 3);
        break;
      case 4:
        AddLeft<4>(row, size, 4);
        break;
      default:
        AddLeft<0>(row, size, colors);
        break;
    }
  }
}

void InitPredictionParameters(SPredictionParameters* parameters) { *parameters = {}; }

CPredictionDecodeFilter::CPredictionDecodeFilter(IStream* source, const SPredictionParameters* parameters)
    : CBufferedDecodeFilter(source, nullptr) {
  if (parameters) m_parameters = *parameters;
  const auto& [predictor, colors, columns, bits] = m_parameters;
  const bool tagged = predictor >= 10 && predictor <= 15;
  if (!tagged && predictor != 2) {
    if (predictor != 1) Trace("E", Component, "Unimplemented predictor function %d.", static_cast<int>(predictor));
    return;
  }
  if (predictor == 2 && bits != 1 && bits != 8 && bits != 16) {
    Trace("E", Component, "PDF Predictor: Bits per component is %d.", static_cast<int>(bits));
    return;
  }
  if (!colors || colors > 32 || !bits || bits > 32) return;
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
  UndoRowDifferences(row, m_rowSize, m_parameters.colors, m_parameters.columns, m_parameters.bitsPerComponent);
  return true;
}

bool CPredictionDecodeFilter::ReadRow(unsigned char* row, const unsigned char* previous) {
  if (m_parameters.predictor == 2 ? ReadDifferenceRow(row) : ReadTaggedRow(row, previous)) return true;
  m_endOfData = true;
  return false;
}

size_t CPredictionDecodeFilter::Read(unsigned char* buffer, size_t count) {
  if (!count || !buffer || !m_rowSize || !m_input) return 0;
  // Allocated on the first read: many streams are opened and never read.
  if (m_row.empty()) m_row.resize(m_rowSize), m_previous.resize(m_rowSize);

  uint64_t done = std::min<uint64_t>(m_pending, count);
  if (done) std::memcpy(buffer, m_row.data() + m_rowSize - m_pending, done);
  m_pending -= done;

  const unsigned char* previous = m_row.data();
  while (!m_endOfData && count - done >= m_rowSize) {  // whole rows go straight to the reader
    if (!ReadRow(buffer + done, previous)) break;
    previous = buffer + done;
    done += m_rowSize;
  }
  if (previous != m_row.data()) std::memcpy(m_row.data(), previous, m_rowSize);
  if (!m_endOfData && done < count) {
    if (ReadRow(m_previous.data(), m_row.data())) {
      m_row.swap(m_previous);
      uint64_t part = count - done;
      std::memcpy(buffer + done, m_row.data(), part);
      m_pending = m_rowSize - part;
      done = count;
    }
  }
  m_position += static_cast<int64_t>(done);
  return done;
}

}  // namespace BSE
