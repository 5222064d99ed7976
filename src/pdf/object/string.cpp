/*
 * Keeps byte strings in one reallocated block and turns names into file syntax. New content goes
 * through SetLength, which alone sizes the block and zeroes what is new; Clear frees it, and moves
 * pass it on. An empty string has a null pointer, so pointer, length and capacity change together.
 * The escaping of names works on a buffer of the caller and shares no state with this.
 */
#include "pdf/object/string.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

#include "bse/memory.h"
#include "pdf/object/characters.h"

namespace PDF {

// Bytes.

CString::CString(const char* text) {
  if (text) Set(text, static_cast<int>(strlen(text)));
}

CString::CString(CString&& other) noexcept
    : m_data(std::exchange(other.m_data, nullptr)),
      m_length(std::exchange(other.m_length, 0)),
      m_capacity(std::exchange(other.m_capacity, 0)) {}

CString& CString::operator=(const CString& other) {
  if (this != &other) Set(other.m_data, other.GetLength());
  return *this;
}

// Swaps, so the old bytes live on in `other` until it is changed or destroyed.
CString& CString::operator=(CString&& other) noexcept {
  std::swap(m_data, other.m_data);
  std::swap(m_length, other.m_length);
  std::swap(m_capacity, other.m_capacity);
  return *this;
}

CString& CString::operator=(const char* text) {
  Set(text, text ? static_cast<int>(strlen(text)) : 0);
  return *this;
}

void CString::Set(const void* data, int length) {
  length = data ? std::max(length, 0) : 0;
  SetLength(length);
  if (length) memmove(m_data, data, length);
}

// Powers of two for short strings, whole pages for long ones; memory is given back when a string shrinks.
void CString::SetLength(unsigned length) {
  if (length == 0) return Clear();
  constexpr unsigned Page = 4096;
  // A length of 1 takes 2 bytes, 5 takes 8, and 5000 takes two pages, 8192 bytes. A change within
  // the capacity leaves the block where it is.
  const unsigned capacity = length < Page ? std::max(2u, std::bit_ceil(length)) : (length + Page - 1) / Page * Page;
  if (capacity != m_capacity) {
    m_data = static_cast<unsigned char*>(BSE::ReallocOrThrow(m_data, capacity));
    m_capacity = capacity;
  }
  if (length > m_length) memset(m_data + m_length, 0, length - m_length);
  m_length = length;
}

void CString::Clear() {
  BSE::Free(m_data);
  m_data = nullptr;
  m_length = m_capacity = 0;
}

void CString::Append(const unsigned char* data, int length) {
  if (!data || length <= 0) return;
  unsigned old = m_length;
  // SetLength may move the block that `data` points into, so such bytes are copied first. The copy
  // lies elsewhere, and the second call goes straight on.
  if (data >= m_data && data < m_data + old) {
    std::string copy(reinterpret_cast<const char*>(data), length);
    return Append(reinterpret_cast<const unsigned char*>(copy.data()), length);
  }
  SetLength(old + length);
  memcpy(m_data + old, data, length);
}

void CString::Append(const char* text) {
  if (text) Append(reinterpret_cast<const unsigned char*>(text), static_cast<int>(strlen(text)));
}

unsigned char& CString::operator[](int index) {
  static thread_local unsigned char outside;
  outside = 0;
  return unsigned(index) < m_length ? m_data[index] : outside;
}

// Names.

bool CName::IsPlain(unsigned char byte) { return byte > ' ' && byte < 0x80 && byte != '#' && IsRegular(byte); }

int CName::Escape(char* buffer, int size, const char* text) {
  if (!text) text = "";
  if (!buffer) {
    // The 2 are the slash and the terminator: "A B" needs 2 + 1 + 3 + 1 = 7 bytes, for "/A#20B"
    // and its NUL.
    int length = 2;
    for (; *text; ++text) length += IsPlain(*text) ? 1 : 3;
    return length;
  }
  if (size < 2) return 0;
  int length = 0;
  buffer[length++] = '/';
  for (; *text; ++text) {
    unsigned char c = *text;
    if (length >= size - (IsPlain(c) ? 2 : 4)) break;
    if (IsPlain(c)) {
      buffer[length++] = static_cast<char>(c);
    } else {
      buffer[length++] = '#';
      buffer[length++] = BSE::HexDigits[c >> 4];
      buffer[length++] = BSE::HexDigits[c & 15];
    }
  }
  buffer[length++] = 0;
  return length;
}

}  // namespace PDF
