/*
 * Turns length-prefixed runs into plain bytes and back. The decoder keeps an unfinished run in
 * m_left, m_literal and m_byte, so a read may stop inside a run and the next one resumes there.
 * The encoder gathers bytes in m_run until the kind of run changes or the array is full, and
 * OnFinish writes what is left before the end mark.
 */
#include "bse/filters/run_length_filter.h"

#include <algorithm>
#include <cstring>

#include "bse/filters/byte_cursor.h"

namespace BSE {

namespace {
constexpr int EndMark = 128;
// Length byte 255 means 257 - 255 = 2 copies, and 129 means 128 copies.
constexpr int RepeatBase = 257;  // a length byte above the end mark counts down from here
}  // namespace

bool CRunLengthDecodeFilter::Rewind() {
  m_left = 0;
  return CBufferedDecodeFilter::Rewind();
}

size_t CRunLengthDecodeFilter::Read(unsigned char* buffer, size_t count) {
  if (!count || !buffer || !m_input) return 0;
  unsigned char* out = buffer;
  unsigned char* const end = buffer + count;
  CByteCursor in(*m_input);
  while (out < end && !m_endOfData) {
    if (!m_left) {
      int length = in.Next();
      m_literal = length < EndMark;
      if (length < 0 || length == EndMark) {
        m_endOfData = true;
      } else if (m_literal) {
        m_left = static_cast<size_t>(length) + 1;
      } else {
        int byte = in.Next();
        m_endOfData = byte < 0;
        m_byte = static_cast<unsigned char>(byte);
        // Without a byte to repeat nothing may be delivered, so the run stays empty.
        m_left = m_endOfData ? 0 : static_cast<size_t>(RepeatBase - length);
      }
      continue;
    }
    size_t part = std::min<size_t>(m_left, end - out);
    if (m_literal) {
      // A literal run can span several fills of the input; the loop comes back for the remainder.
      part = std::min(part, in.Available());
      if (!part) {
        m_endOfData = true;
        break;
      }
      std::memcpy(out, in.Data(), part);
      in.Take(part);
    } else {
      std::memset(out, m_byte, part);
    }
    out += part;
    m_left -= part;
  }
  return Deliver(out - buffer);
}

bool CRunLengthDecodeFilter::SkipToEnd() {
  if (m_endOfData) return true;
  m_endOfData = true;
  if (!m_input) return false;
  CByteCursor in(*m_input);
  // The byte of a repeated run has already been read, so only a literal run leaves input to skip.
  size_t skip = m_literal ? m_left : 0;
  m_left = 0;
  while (true) {
    for (; skip; --skip)
      if (in.Next() < 0) return false;
    int length = in.Next();
    if (length < 0) return false;
    if (length == EndMark) return true;
    skip = length < EndMark ? static_cast<size_t>(length) + 1 : 1;
  }
}

bool CRunLengthEncodeFilter::PutLiteral(int count) {
  return m_output->PutByte(static_cast<unsigned char>(count - 1)) &&
         m_output->Write(m_run.data(), static_cast<size_t>(count)) == static_cast<size_t>(count);
}

bool CRunLengthEncodeFilter::PutRepeat(int count) {
  return m_output->PutByte(static_cast<unsigned char>(RepeatBase - count)) && m_output->PutByte(m_run[0]);
}

// A run is written only once the next byte shows where it ends. For A B B, the third byte writes
// the literal A and keeps B B as a repetition; for A A B, it writes two As and B starts afresh.
bool CRunLengthEncodeFilter::Add(unsigned char byte) {
  m_run[m_count++] = byte;
  if (m_count == 1) return true;
  const bool same = m_run[m_count - 2] == byte;
  if (m_count == 2) {
    m_literal = !same;
    return true;
  }
  if (m_literal && same) {  // the last two bytes begin a repetition
    if (!PutLiteral(m_count - 2)) return false;
    m_run[0] = m_run[1] = byte;
    m_count = 2;
    m_literal = false;
  } else if (!m_literal && !same) {
    if (!PutRepeat(m_count - 1)) return false;
    m_run[0] = byte;
    m_count = 1;
  } else if (m_count == LongestRun) {
    if (!PutRun()) return false;
    m_count = 0;
  }
  return true;
}

size_t CRunLengthEncodeFilter::Write(const unsigned char* buffer, size_t count) {
  if (!count || !buffer || !m_output) return 0;
  size_t i = 0;
  while (i < count && Add(buffer[i])) ++i;
  m_position += static_cast<int64_t>(i);
  return i;
}

bool CRunLengthEncodeFilter::OnFinish() {
  if (!m_output) return false;
  if (m_count && !PutRun()) return false;
  m_output->PutByte(EndMark);
  return CBufferedEncodeFilter::OnFinish();
}

}  // namespace BSE
