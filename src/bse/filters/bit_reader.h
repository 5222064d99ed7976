// Takes bits from the highest down, out of memory or, window by window, out of a stream.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>

#include "bse/filters/byte_cursor.h"

namespace BSE {

// The byte with its bits in the opposite order.
inline unsigned char MirrorBits(unsigned char byte) {
  return static_cast<unsigned char>((byte * 0x80200802ull & 0x884422110ull) * 0x101010101ull >> 32);
}

class CBitReader {
public:
  CBitReader(const unsigned char* data, size_t size) : m_next(data), m_end(data + size) {}
  virtual ~CBitReader() = default;
  CBitReader(const CBitReader&) = delete;
  CBitReader& operator=(const CBitReader&) = delete;

  // The next 1 to 32 bits without taking them; what lies behind the end reads as zeros.
  uint32_t Peek(int count) {
    if (m_count < count) Fill();
    return static_cast<uint32_t>(m_bits >> (64 - count));
  }
  // Whether so many bits, up to 32, are left.
  bool Has(int count) {
    if (m_count < count) Fill();
    return m_count >= count;
  }
  // Takes bits that were peeked at.
  void Skip(int count) {
    m_bits <<= count;
    m_count -= count;
    if (m_count >= 0) return;
    m_count = 0;
    m_bits = 0;
    m_overrun = true;
  }
  uint32_t Read(int count) {
    if (!count) return 0;
    uint32_t value = Peek(count);
    Skip(count);
    return value;
  }
  // Goes on at the next whole byte.
  void Align() { Skip(m_count & 7); }
  // Bytes that were taken into the reader and not used.
  int HeldBytes() const { return m_count / 8; }
  // More bits were taken than there are.
  bool IsOverrun() const { return m_overrun; }

protected:
  // Sets m_next and m_end to further data; false at the end.
  virtual bool Refill() { return false; }
  uint64_t GetValidBits() const { return m_count ? m_bits & ~uint64_t(0) << (64 - m_count) : 0; }

  const unsigned char* m_next;
  const unsigned char* m_end;
  uint64_t m_bits = 0;  // the highest m_count bits are valid; any below them agree with what follows
  int m_count = 0;

private:
  void Fill() {
    if (m_end - m_next >= 8) {
      uint64_t word;
      std::memcpy(&word, m_next, 8);
      m_bits |= __builtin_bswap64(word) >> m_count;
      int bytes = (64 - m_count) / 8;
      m_next += bytes;
      m_count += bytes * 8;
      return;
    }
    while (m_count <= 56) {
      if (m_next == m_end && !Refill()) {
        // Only valid bits may remain, since nothing follows.
        m_bits = GetValidBits();
        return;
      }
      m_bits |= uint64_t(*m_next++) << (56 - m_count);
      m_count += 8;
    }
  }

  bool m_overrun = false;
};

// Reads a stream's window in place. Nobody else may use the stream while this lives.
class CStreamBitReader : public CBitReader {
public:
  // Bits that were taken from the stream and not used yet.
  struct SHeld {
    uint64_t bits = 0;
    int count = 0;
  };

  // lowBitFirst: the bits of each byte come from the lowest up.
  CStreamBitReader(CBufferedInputStream& stream, const SHeld& held, bool lowBitFirst = false)
      : CBitReader(nullptr, 0), m_cursor(stream), m_lowBitFirst(lowBitFirst) {
    m_bits = held.bits;
    m_count = held.count;
    Load();
  }
  ~CStreamBitReader() override { m_cursor.Take(static_cast<size_t>(m_next - m_begin)); }

  // What the next reader of the same stream has to begin with.
  SHeld GetHeld() const { return {GetValidBits(), m_count}; }

protected:
  bool Refill() override {
    m_cursor.Take(static_cast<size_t>(m_next - m_begin));
    bool more = m_cursor.Available() != 0;
    Load();
    return more;
  }

private:
  void Load() {
    size_t size = m_cursor.AtHand();
    m_begin = m_cursor.Data();
    if (m_lowBitFirst) {
      size = std::min(size, m_mirrored.size());
      for (size_t i = 0; i < size; ++i) m_mirrored[i] = MirrorBits(m_begin[i]);
      m_begin = m_mirrored.data();
    }
    m_next = m_begin;
    m_end = m_begin + size;
  }

  CByteCursor m_cursor;
  const unsigned char* m_begin;
  bool m_lowBitFirst;
  std::array<unsigned char, 512> m_mirrored;
};

}  // namespace BSE
