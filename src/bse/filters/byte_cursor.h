// Reads single bytes from a buffered stream as fast as from an array.
#pragma once

#include "bse/stream/buffered_stream.h"

namespace BSE {

// Keeps the stream's place in registers while a decoder works and gives it back when it goes out of scope: nothing else
// may use the stream meanwhile.
class CByteCursor {
public:
  explicit CByteCursor(CBufferedInputStream& stream) : m_stream(stream) { Load(); }
  ~CByteCursor() { Store(); }
  CByteCursor(const CByteCursor&) = delete;
  CByteCursor& operator=(const CByteCursor&) = delete;

  // The next byte, or -1 at the end.
  int Next() {
    if (m_next == m_end && !Refill()) return -1;
    return *m_next++;
  }

  // The next byte without taking it, or -1 at the end.
  int Peek() {
    if (m_next == m_end && !Refill()) return -1;
    return *m_next;
  }

  // The bytes that can be taken without asking the source; at least one unless the data has ended.
  size_t Available() { return m_next == m_end && !Refill() ? 0 : static_cast<size_t>(m_end - m_next); }
  // The bytes that are there without asking the source, maybe none.
  size_t AtHand() const { return static_cast<size_t>(m_end - m_next); }
  const unsigned char* Data() const { return m_next; }
  void Take(size_t count) { m_next += count; }

private:
  bool Refill() {
    Store();
    bool more = m_stream.Refill();
    Load();
    return more && m_next != m_end;
  }
  void Load() {
    m_next = m_stream.m_cursor;
    m_end = m_stream.m_end;
  }
  void Store() { m_stream.m_cursor = m_next; }

  CBufferedInputStream& m_stream;
  const unsigned char* m_next;
  const unsigned char* m_end;
};

}  // namespace BSE
