/*
 * Decodes and encodes bytes as runs that each follow a length byte. StartRun reads the start of a
 * run and Read delivers it, so one run may be spread over several calls; Rewind drops what is left
 * of it. On the way out Write takes whole rows only, and WriteRow ends its last run with the row.
 */
#include "image/tiff/pack_bits_filter.h"

#include <algorithm>

namespace TIFF {

namespace {

constexpr int NoRun = 128;  // length bytes below count literal bytes from 1 on, those above repetitions backwards
constexpr int RepeatBase = 257;
constexpr ptrdiff_t LongestRun = 128;

}  // namespace

bool CPackBitsDecodeFilter::Rewind() {
  m_left = 0;
  return CBufferedDecodeFilter::Rewind();
}

bool CPackBitsDecodeFilter::StartRun() {
  int header = NoRun;
  while (header == NoRun) header = m_input->GetByte();
  m_endOfData = header < 0;
  if (m_endOfData) return false;
  m_isLiteral = header < NoRun;
  // A length byte of 2 means 3 literal bytes, and 254 means 257 - 254 = 3 repetitions.
  m_left = m_isLiteral ? header + 1 : RepeatBase - header;
  // In a literal run this byte only fills what the input fails to deliver.
  m_repeated = m_isLiteral ? UINT8_MAX : m_input->GetByte();
  return true;
}

size_t CPackBitsDecodeFilter::Read(unsigned char* buffer, size_t count) {
  if (!buffer || !m_input) return 0;
  size_t done = 0;
  while (done < count && (m_left > 0 || StartRun())) {
    const size_t part = std::min(m_left, count - done);
    const size_t copied = m_isLiteral ? m_input->Read(buffer + done, part) : 0;
    std::fill_n(buffer + done + copied, part - copied, m_repeated);
    done += part;
    m_left -= part;
  }
  m_position += done;
  return done;
}

size_t CPackBitsEncodeFilter::Write(const unsigned char* buffer, size_t count) {
  if (!buffer || !IsValid()) return 0;
  size_t done = 0;
  while (count - done >= m_rowSize && WriteRow(buffer + done)) done += m_rowSize;
  m_position += done;
  return done;
}

bool CPackBitsEncodeFilter::WriteRow(const unsigned char* row) {
  for (const unsigned char* const end = row + m_rowSize; row < end;) {
    const unsigned char* limit = row + std::min(end - row, LongestRun);
    // Literals end before the first pair of equal bytes: 5 6 7 7 7 becomes 1 5 6, then 254 7. As
    // no run is longer than 128, the length byte is at most 127 or at least 129 and can't be
    // NoRun.
    const unsigned char* next = std::adjacent_find(row, limit);
    if (next > row) {
      if (!m_output->PutByte(next - row - 1) || !m_output->WriteAll(row, next - row)) return false;
    } else {
      next = std::find_if(row, limit, [first = *row](unsigned char byte) { return byte != first; });
      if (!m_output->PutByte(RepeatBase - (next - row)) || !m_output->PutByte(*row)) return false;
    }
    row = next;
  }
  return true;
}

}  // namespace TIFF
