/*
 * Expands LZW codes into bytes. Read() first delivers what the last call had no room for, then
 * takes codes through ReadString(), which handles clear and end codes and has Learn() extend the
 * table before a string is expanded. Strings are stored as links to their prefixes, and the bit
 * buffer, table and rest carry over between calls. An end code, an invalid code or the end of the
 * source stops decoding for good until a rewind.
 */
#include "bse/filters/lzw_filter.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "bse/filters/byte_cursor.h"

namespace BSE {

void InitLZWParameters(SLZWParameters* parameters) { *parameters = {}; }

CLZWDecodeFilter::CLZWDecodeFilter(IStream* source, SLZWParameters* parameters, IErrorContext* errorContext)
    : CBufferedDecodeFilter(source, errorContext) {
  if (parameters) m_parameters = *parameters;
  m_parameters.codeSize = std::clamp(m_parameters.codeSize, 1, 8);
  m_clear = 1 << m_parameters.codeSize;
  if (m_input && m_clear == 256) {
    int first = m_input->GetByte();
    int second = m_input->GetByte();
    // A leading clear code 256 packed from the lowest bit gives a byte 0 and then a byte with its
    // lowest bit set. The test for second >= 0 keeps the end of the source, a negative value, from
    // passing as odd.
    m_parameters.lowBitFirst = first == 0 && second >= 0 && (second & 1);
    m_input->Rewind();
  }
  if (m_parameters.lowBitFirst) m_parameters.earlyChange = 0;
  if (parameters) *parameters = m_parameters;
  for (int i = 0; i < m_clear; ++i) {
    m_first[i] = m_last[i] = static_cast<unsigned char>(i);
    m_lengths[i] = 1;
  }
  Clear();
}

// Old table entries may stay, since Learn() refuses codes that are not yet assigned again. Unread
// bits must stay: they belong to the codes behind the clear code.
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
  unsigned char* end = out + m_lengths[code];
  // Prefixes lead from the last byte to the first, so the string is filled in backwards. The
  // caller must provide room for m_lengths[code] bytes.
  for (unsigned char* p = end; p > out; code = m_prefix[code]) *--p = m_last[code];
  return end;
}

int CLZWDecodeFilter::ReadCode(CByteCursor& in) {
  while (m_bitCount < m_width) {
    const int byte = in.Next();
    if (byte < 0) return NoCode;
    m_bits = m_parameters.lowBitFirst ? m_bits | uint32_t(byte) << m_bitCount : m_bits << 8 | uint32_t(byte);
    m_bitCount += 8;
  }
  m_bitCount -= m_width;
  const uint32_t bits = m_parameters.lowBitFirst ? std::exchange(m_bits, m_bits >> m_width) : m_bits >> m_bitCount;
  return static_cast<int>(bits & ((1u << m_width) - 1));
}

bool CLZWDecodeFilter::Learn(int code) {
  // The string of the next free code is known as soon as it is used: the previous string and its own first byte.
  const bool hasRoom = m_previous != NoCode && m_nextFree < TableSize;
  if (code >= m_nextFree + hasRoom) return false;
  if (hasRoom) {
    m_prefix[m_nextFree] = static_cast<uint16_t>(m_previous);
    // Must precede the line for m_last, because code may be m_nextFree itself. After 'a', code 258
    // as the next free one thus becomes "aa".
    m_first[m_nextFree] = m_first[m_previous];
    m_last[m_nextFree] = m_first[code];
    m_lengths[m_nextFree] = static_cast<uint16_t>(m_lengths[m_previous] + 1);
    if (++m_nextFree >= (1 << m_width) - m_parameters.earlyChange && m_width < WidestLZWCode) ++m_width;
  }
  m_previous = code;
  return true;
}

int CLZWDecodeFilter::ReadString(CByteCursor& in) {
  int code;
  while ((code = ReadCode(in)) == m_clear) Clear();
  const bool isEnd = code == m_clear + 1;
  if (code != NoCode && !isEnd && Learn(code)) return code;
  if (!isEnd) ReportError(m_errorContext, new CError(code == NoCode ? Code::LZWMissingEnd : Code::LZWInvalidCode));
  m_endOfData = true;
  return NoCode;
}

unsigned char* CLZWDecodeFilter::DeliverRest(unsigned char* out, unsigned char* end) {
  const auto part = static_cast<int>(std::min<ptrdiff_t>(end - out, m_restEnd - m_restBegin));
  return std::copy_n(m_rest.begin() + std::exchange(m_restBegin, m_restBegin + part), part, out);
}

[[gnu::flatten]] size_t CLZWDecodeFilter::Read(unsigned char* buffer, size_t count) {
  if (!count || !buffer || !m_input) return 0;
  unsigned char* const end = buffer + count;
  unsigned char* out = DeliverRest(buffer, end);
  CByteCursor in(*m_input);
  // The room is checked before a code is read, as a string read with no room left would be lost.
  for (int code; out < end && !m_endOfData && (code = ReadString(in)) != NoCode;) {
    if (end - out >= m_lengths[code]) {
      out = Expand(code, out);
    } else {
      // The old rest has been delivered in full here, or out would equal end. Of 5 bytes with room
      // for 3, the last 2 wait for the next call.
      Expand(code, m_rest.data());
      m_restBegin = 0;
      m_restEnd = m_lengths[code];
      out = DeliverRest(out, end);
    }
  }
  return Deliver(out - buffer);
}

bool CLZWDecodeFilter::SkipToEnd() {
  if (!m_input) return false;
  CByteCursor in(*m_input);
  while (!m_endOfData) ReadString(in);
  m_restBegin = m_restEnd;
  return true;
}

}  // namespace BSE
