/*
 * Holds a table's bytes in one of two states: a reference into the font file, with capacity 0, or
 * a buffer of its own. m_data points to whichever is in use. Growing or writing moves the table
 * from the first state to the second, and a length of 0 drops both, so pointers taken before such
 * a call may dangle.
 */
#include "font/truetype/table.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>

#include "bse/big_endian.h"
#include "bse/heap.h"
#include "bse/system/trace.h"

namespace TTF {

bool Reject(const char* message) {
  BSE::Trace("E", "TTF", "%s", message);
  return false;
}

void CTable::SFree::operator()(void* p) const { BSE::Free(p); }

void CTable::SetLength(uint32_t length) {
  if (length == m_length) return;
  if (!length) {
    m_own.reset();
    m_shared = {};
    m_data = nullptr;
    m_length = m_capacity = 0;
    return;
  }
  if (length < m_length && !m_own) {  // still the file's bytes
    m_length = length;
    return;
  }
  // Referred bytes have capacity 0, so growing them lands here too. From an empty table, length 10
  // gives 12; growing on to 13 gives max(16, 24) = 24.
  if (length > m_capacity) {
    // Twice as much as before, so that writing glyph after glyph does not copy the table each time.
    const uint64_t capacity = std::max(Align(length), uint64_t(m_own ? m_capacity : 0) * 2);
    if (capacity > UINT32_MAX) throw std::bad_alloc();
    auto* bytes = static_cast<unsigned char*>(BSE::Realloc(m_own.get(), capacity));
    if (!bytes) throw std::bad_alloc();
    if (m_own)
      (void)m_own.release();
    else if (m_length)
      memcpy(bytes, m_data, m_length);
    m_own.reset(bytes);
    // Only now may the file's bytes go, as m_data pointed into them during the copy.
    m_shared = {};
    m_data = bytes;
    m_capacity = uint32_t(capacity);
  }
  if (length > m_length) memset(m_own.get() + m_length, 0, length - m_length);
  m_length = length;
}

void CTable::Refer(const FONT::CFontData& bytes) {
  SetLength(0);
  if (!bytes) return;
  m_shared = bytes;
  m_data = bytes.GetData();
  m_length = uint32_t(std::min<size_t>(bytes.GetSize(), UINT32_MAX));
}

FONT::CFontData CTable::Share() const {
  return m_own ? FONT::CFontData::Copy(GetBytes()) : m_shared.GetPart(0, m_length);
}

unsigned char* CTable::GetWritableData() {
  if (m_length && !m_own) {
    // Keeps the file's bytes alive, since SetLength(0) lets go of m_shared before they are copied.
    const FONT::CFontData bytes = m_shared;
    const uint32_t length = m_length;
    SetLength(0);
    SetLength(length);
    memcpy(m_own.get(), bytes.GetData(), length);
  }
  return m_own.get();
}

uint8_t CTable::ReadPastEnd() {
  if (position != Spent) BSE::Trace("E", "TTF", "GetByte() beyond table length");
  position = Spent;
  return 0;
}

void CTable::PutByte(uint8_t byte) {
  if (position < m_length)
    GetWritableData()[position++] = byte;
  else
    BSE::Trace("E", "TTF", "PutByte() beyond table length");
}

uint32_t CTable::CalcChecksum() const {
  uint32_t sum = 0;
  const uint32_t whole = m_length & ~3u;
  for (uint32_t i = 0; i < whole; i += 4) sum += BSE::GetUInt32(m_data + i);
  uint32_t last = 0;
  // With 6 bytes, the last two are shifted by 24 and 16, as if two zeros followed.
  for (uint32_t i = whole; i < m_length; ++i) last |= uint32_t(m_data[i]) << (24 - 8 * (i - whole));
  return sum + last;
}

}  // namespace TTF
