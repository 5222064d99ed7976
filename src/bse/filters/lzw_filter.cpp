#include "bse/filters/lzw_filter.h"

#include <algorithm>
#include <cstring>

#include "bse/error_context.h"
#include "bse/filters/byte_cursor.h"

namespace BSE {

namespace {

constexpr unsigned MissingEnd = 0x80300019;
constexpr unsigned InvalidCode = 0x8030001A;
constexpr int LargestWidth = 12;

}  // namespace

void InitLZWParameters(SLZWParameters* parameters) { *parameters = {}; }

CLZWDecodeFilter::CLZWDecodeFilter(IStream* source, SLZWParameters* parameters, IErrorContext* errorContext)
    : CBufferedDecodeFilter(source, errorContext) {
  if (parameters) m_parameters = *parameters;
  m_parameters.codeSize = std::clamp(m_parameters.codeSize, 1, 8);
  m_clear = 1 << m_parameters.codeSize;
  if (m_input && m_clear == 256) {
    int first = m_input->GetByte();
    int second = m_input->GetByte();
    m_parameters.lowBitFirst = first == 0 && second >= 0 && (second & 1);
    m_input->Rewind();
  }
  if (m_parameters.lowBitFirst) m_parameters.earlyChange = 0;
  if (parameters) *parameters = m_parameters;
  for (int i = 0; i < m_clear; ++i) m_first[i] = m_last[i] = static_cast<unsigned char>(i), m_length[i] = 1;
  Clear();
}

void CLZWDecodeFilter::Clear() {
  m_width = m_parameters.codeSize + 1;
  m_nextFree = m_clear + 2;
  m_previous = NoCode;
}

bool CLZWDecodeFilter::Rewind() {
  Clear();
  m_bits = 0;
  m_bitCount = 0;
  m_restBegin = m_restEnd = 0;
  return CBufferedDecodeFilter::Rewind();
}

unsigned char* CLZWDecodeFilter::Expand(int code, unsigned char* out) const {
  unsigned char* end = out + m_length[code];
  for (unsigned char* p = end; p > out; code = m_prefix[code]) *--p = m_last[code];
  return end;
}

size_t CLZWDecodeFilter::Read(unsigned char* buffer, size_t count) {
  if (!count || !buffer || !m_input) return 0;
  unsigned char* out = buffer;
  unsigned char* const end = buffer + count;
  CByteCursor in(*m_input);

  while (true) {
    if (m_restBegin < m_restEnd) {
      size_t part = std::min<size_t>(end - out, m_restEnd - m_restBegin);
      std::memcpy(out, m_rest.data() + m_restBegin, part);
      out += part;
      m_restBegin += static_cast<int>(part);
    }
    if (out == end || m_endOfData) break;

    while (m_bitCount < m_width) {
      int byte = in.Next();
      if (byte < 0) break;
      m_bits = m_parameters.lowBitFirst ? m_bits | uint32_t(byte) << m_bitCount : m_bits << 8 | uint32_t(byte);
      m_bitCount += 8;
    }
    if (m_bitCount < m_width) {
      ReportError(m_errorContext, new CError(MissingEnd));
      m_endOfData = true;
      break;
    }
    m_bitCount -= m_width;
    const uint32_t mask = (1u << m_width) - 1;
    int code;
    if (m_parameters.lowBitFirst) {
      code = static_cast<int>(m_bits & mask);
      m_bits >>= m_width;
    } else {
      code = static_cast<int>(m_bits >> m_bitCount & mask);
    }

    if (code == m_clear) {
      Clear();
      continue;
    }
    if (code == m_clear + 1) {
      m_endOfData = true;
      break;
    }
    // The string of the next free code is known as soon as it is used: the previous string and its own first byte.
    const bool room = m_previous != NoCode && m_nextFree < TableSize;
    if (code > m_nextFree || (code == m_nextFree && !room) || (m_previous == NoCode && code > m_clear)) {
      ReportError(m_errorContext, new CError(InvalidCode));
      m_endOfData = true;
      break;
    }
    if (room) {
      m_prefix[m_nextFree] = static_cast<uint16_t>(m_previous);
      m_first[m_nextFree] = m_first[m_previous];
      m_last[m_nextFree] = code == m_nextFree ? m_first[m_previous] : m_first[code];
      m_length[m_nextFree] = static_cast<uint16_t>(m_length[m_previous] + 1);
      ++m_nextFree;
      if (m_nextFree > static_cast<int>(mask) - m_parameters.earlyChange && m_width < LargestWidth) ++m_width;
    }
    m_previous = code;

    if (end - out >= m_length[code]) {
      out = Expand(code, out);
    } else {
      Expand(code, m_rest.data());
      m_restBegin = 0;
      m_restEnd = m_length[code];
    }
  }
  m_position += out - buffer;
  return static_cast<size_t>(out - buffer);
}

bool CLZWDecodeFilter::SkipToEnd() {
  unsigned char rest[8192];
  while (!m_endOfData) Read(rest, sizeof rest);
  return true;
}

}  // namespace BSE
