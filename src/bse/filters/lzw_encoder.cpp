/*
 * Compresses bytes into LZW codes. Write() extends the current string while the table knows it,
 * first by whole runs of one byte, then byte by byte through the hash table; EndString() writes
 * its code, learns the longer string and starts again. The current string outlives a call of
 * Write(), so only OnFinish() writes the last one, followed by the end code. Code widths must grow
 * in step with the reader, which sees no sign of a change.
 */
#include <algorithm>
#include <bit>
#include <cstring>

#include "bse/filters/lzw_filter.h"
#include "bse/shield.h"

namespace BSE {

namespace {

constexpr int LastCode = 4094;  // not every reader takes 4095
constexpr uint32_t EmptyKey = ~0u;

// How many of the first `most` bytes have the value.
size_t MeasureRun(const unsigned char* bytes, size_t most, unsigned char value) {
  const uint64_t pattern = value * (UINT64_MAX / UINT8_MAX);
  size_t length = 0;
  for (uint64_t word; length + sizeof word <= most; length += sizeof word) {
    std::memcpy(&word, bytes + length, sizeof word);
    // The lowest differing bit gives the first differing byte, as the first byte in memory is the
    // lowest on little-endian machines. For a run of FF, the bytes FF FF 00 differ from bit 16 on,
    // so 2 match.
    if (word != pattern) return length + std::countr_zero(word ^ pattern) / 8;
  }
  while (length < most && bytes[length] == value) ++length;
  return length;
}

}  // namespace

CLZWEncodeFilter::CLZWEncodeFilter(IStream* target, const SLZWParameters* parameters)
    : CBufferedEncodeFilter(target, nullptr), m_codes(SlotCount) {
  if (parameters) m_parameters = *parameters;
  m_parameters.codeSize = std::clamp(m_parameters.codeSize, 1, 8);
  m_clear = 1 << m_parameters.codeSize;
  for (int byte = 0; byte <= UINT8_MAX; ++byte) m_codes.push_back(byte);
  Clear();
}

CLZWEncodeFilter::~CLZWEncodeFilter() {
  Shield([this] { (void)Finish(); });
}

void CLZWEncodeFilter::Clear() {
  m_keys.assign(SlotCount, EmptyKey);
  for (std::vector<uint16_t>& runs : m_runs) runs.clear();
  m_width = m_parameters.codeSize + 1;
  m_nextFree = m_clear + 2;
}

// Fewer than 32 bits wait between calls, so with a code of 12 bits at most 43 are held.
inline void CLZWEncodeFilter::PutCode(int code) {
  const bool lowBitFirst = m_parameters.lowBitFirst;
  uint64_t bits = lowBitFirst ? m_bits | uint64_t(code) << m_bitCount : m_bits << m_width | code;
  int count = m_bitCount + m_width;
  // Four bytes at a time: whether there are enough is hard to foretell.
  if (count >= 32) {
    for (int i = 0; i < 4; ++i, count -= 8) m_output->PutByte(lowBitFirst ? bits >> 8 * i : bits >> (count - 8));
    if (lowBitFirst) bits >>= 32;
  }
  m_bits = bits;
  m_bitCount = count;
}

void CLZWEncodeFilter::WidenCode() {
  // Compares before EndString() raises m_nextFree, when it equals the reader's count after
  // learning. With earlyChange 1, codes take 10 bits once it is 511; with 0, at 512.
  if (m_nextFree > (1 << m_width) - 1 - m_parameters.earlyChange && m_width < WidestLZWCode) ++m_width;
}

// Lengthens the current run as far as the data and the known runs go.
inline const unsigned char* CLZWEncodeFilter::FollowRun(const unsigned char* next, const unsigned char* end) {
  const std::vector<uint16_t>& runs = m_runs[m_runByte];
  // runs[i] is the slot of the run of length i + 2, so the longest known run has runs.size() + 1
  // bytes. With three slots and a current length of 1, up to 3 more bytes match, ending at
  // runs[2].
  const size_t more = MeasureRun(next, std::min<size_t>(end - next, runs.size() + 1 - m_runLength), m_runByte);
  m_runLength += more;
  if (more > 0) m_string = runs[m_runLength - 2];
  return next + more;
}

// The current string and the byte are not known together: writes the one, learns both and begins anew with the byte.
inline void CLZWEncodeFilter::EndString(unsigned char byte, uint32_t freeSlot) {
  PutCode(m_codes[m_string]);
  if (m_nextFree <= LastCode) {
    WidenCode();
    m_keys[freeSlot] = m_string << 8 | byte;
    m_codes[freeSlot] = m_nextFree++;
    if (m_runLength > 0 && byte == m_runByte) m_runs[byte].push_back(freeSlot);
  } else {
    PutCode(m_clear);
    Clear();
  }
  BeginString(byte);
}

void CLZWEncodeFilter::BeginString(unsigned char byte) {
  m_string = SlotCount + byte;
  m_runByte = byte;
  m_runLength = 1;
}

size_t CLZWEncodeFilter::Write(const unsigned char* buffer, size_t count) {
  constexpr uint32_t PrefixFactor = 5, ByteFactor = 0x9E37, Offset = 0x1235;  // spread the strings over the slots
  if (!count || !buffer || !m_output) return 0;
  const unsigned char *next = buffer, *const end = buffer + count;
  if (m_string == NoString) {
    PutCode(m_clear);
    BeginString(*next++);
  }
  // Stays valid when EndString() clears the table, as assigning the same size does not reallocate.
  const uint32_t* const keys = m_keys.data();
  while (next < end) {
    if (*next == m_runByte && m_runLength > 0) next = FollowRun(next, end);
    const unsigned char* const behindRun = next;
    uint32_t string = m_string, slot = 0;
    for (; next < end; ++next, string = slot) {
      const uint32_t key = string << 8 | *next;
      // The probing step is odd and SlotCount a power of two, so probing reaches every slot. Codes
      // end at 4094, so empty slots remain and the search ends.
      slot = (string * PrefixFactor + (*next * ByteFactor * 2 + Offset)) % SlotCount;
      while (keys[slot] != key && keys[slot] != EmptyKey) slot = (slot + Offset) % SlotCount;
      if (keys[slot] != key) break;
    }
    m_string = string;
    // Known runs were used up by FollowRun(), so bytes matched here differ from the run's.
    if (next != behindRun) m_runLength = 0;
    if (next < end) EndString(*next++, slot);
  }
  m_position += static_cast<int64_t>(count);
  return count;
}

bool CLZWEncodeFilter::OnFinish() {
  if (!m_output) return false;
  if (m_string != NoString) {
    PutCode(m_codes[m_string]);
    // The reader learns from the last string too, so the end code may already need the greater
    // width.
    WidenCode();
  }
  PutCode(m_clear + 1);
  const bool lowBitFirst = m_parameters.lowBitFirst;
  // Pads the last byte with zeros. With the high bit first and 12 bits left, the second byte holds
  // the last 4 bits on top.
  for (int done = 0; done < m_bitCount; done += 8)
    m_output->PutByte(lowBitFirst ? m_bits >> done : m_bits << 8 >> (m_bitCount - done));
  return CBufferedEncodeFilter::OnFinish();
}

}  // namespace BSE
