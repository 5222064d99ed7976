// Growable texts that end in 0: CString of bytes, CWString of UTF-16 units. Short ones need no heap block.
//
// A text argument may be part of the string itself. Positions and counts are in units; a count of -1 (all ones) means
// up to the terminator.
#pragma once

#include <string_view>

#include "bse/containers/inline_array.h"
#include "bse/text/convert.h"
#include "bse/text/cstring.h"

namespace BSE {

template <class T>
class CBasicString {
public:
  static constexpr size_t NotFound = ~size_t(0);

  CBasicString() { GetData()[0] = 0; }
  explicit CBasicString(size_t room) : CBasicString() { Reserve(room); }
  CBasicString(const T* text, size_t length = NotFound) : CBasicString() {
    if (text) Assign(text, length);
  }
  explicit CBasicString(std::basic_string_view<T> text) : CBasicString() { Assign(text.data(), text.size()); }
  CBasicString(const CBasicString& other) : CBasicString() { Assign(other.GetData(), other.m_length); }
  CBasicString(CBasicString&& other) noexcept : CBasicString() { *this = static_cast<CBasicString&&>(other); }
  CBasicString& operator=(const CBasicString& other) {
    return this == &other ? *this : Assign(other.GetData(), other.m_length);
  }
  CBasicString& operator=(CBasicString&& other) noexcept {
    if (this == &other) return *this;
    m_storage = static_cast<CInlineArray<char>&&>(other.m_storage);
    m_size = other.m_size;
    m_length = other.m_length;
    other.Empty();
    return *this;
  }
  CBasicString& operator=(const T* text) {
    if (text) return Assign(text);
    Empty();
    return *this;
  }

  const T* GetData() const { return reinterpret_cast<const T*>(m_storage.GetData()); }
  T* GetData() { return reinterpret_cast<T*>(m_storage.GetData()); }
  operator const T*() const { return GetData(); }
  size_t GetLength() const { return m_length; }
  bool IsEmpty() const { return m_length == 0; }
  std::basic_string_view<T> GetView() const { return {GetData(), m_length}; }

  // The unit at `index`, 0 outside the text.
  template <class I>
  T operator[](I index) const {
    return size_t(index) < m_length ? GetData()[index] : T(0);
  }
  void SetAt(size_t index, T unit) {
    if (index < m_length) GetData()[index] = unit;
  }

  CBasicString& Assign(const T* text, size_t length = NotFound) { return Splice(0, m_length, text, length); }
  CBasicString& Append(const T* text, size_t length = NotFound) { return Splice(m_length, 0, text, length); }
  CBasicString& Insert(size_t at, const T* text, size_t length = NotFound) { return Splice(at, 0, text, length); }
  CBasicString& Insert(size_t at, T unit) { return Splice(at, 0, &unit, 1); }
  CBasicString& Prepend(const T* text, size_t length = NotFound) { return Splice(0, 0, text, length); }
  CBasicString& Prepend(T unit) { return Splice(0, 0, &unit, 1); }
  CBasicString& Replace(size_t at, size_t count, const T* text) { return Splice(at, count, text, NotFound); }
  CBasicString& Delete(size_t at, size_t count) { return Splice(at, count, nullptr, 0); }
  CBasicString& operator+=(const CBasicString& other) { return Append(other.GetData(), other.m_length); }
  CBasicString& operator+=(const T* text) { return Append(text); }
  CBasicString& operator+=(T unit) {
    if (m_length + 2 > m_size) Grow(m_length + 2);
    GetData()[m_length++] = unit;
    GetData()[m_length] = 0;
    return *this;
  }

  // Keeps `count` units from `start` on.
  void SetMid(size_t start, size_t count = NotFound) {
    Delete(0, start);
    Truncate(count);
  }
  void Truncate(size_t length) {
    if (length >= m_length) return;
    m_length = length;
    GetData()[length] = 0;
  }
  // Removes space, tab and line ends on both sides.
  void Trim() {
    auto blank = [](T c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; };
    size_t start = 0, end = m_length;
    while (start < end && blank(GetData()[start])) ++start;
    while (end > start && blank(GetData()[end - 1])) --end;
    Truncate(end);
    Delete(0, start);
  }
  void MakeLower() { StrLwr(GetData()); }
  // Gives back the heap block.
  void Empty() {
    m_storage.Compact();
    m_length = 0;
    m_size = 1;
    GetData()[0] = 0;
  }

  // For callers that write into GetData() themselves: room for `length` units, then the length that came out (-1 or -2:
  // up to the first 0). SetLength writes no terminator.
  void Reserve(size_t length) {
    if (length >= m_size) Grow(length == NotFound ? length : length + 1);
  }
  size_t GetBufferLength() const { return m_size - 1; }
  void SetLength(size_t length = NotFound) { m_length = length >= NotFound - 1 ? StrLen(GetData()) : length; }

  // Units that were copied with the terminator, or that a null buffer would need; 0 when they do not fit.
  size_t CopyTo(T* buffer, size_t size) const {
    if (buffer && size <= m_length) return 0;
    if (buffer) memcpy(buffer, GetData(), (m_length + 1) * sizeof(T));
    return m_length + 1;
  }

  size_t Find(const T* text, size_t start = 0) const {
    if (start > m_length) return NotFound;
    const T* found = StrStr(GetData() + start, text);
    return found ? found - GetData() : NotFound;
  }
  size_t Find(T unit, size_t start = 0) const { return GetView().find(unit, start); }
  bool Contains(const T* text) const { return Find(text) != NotFound; }
  bool StartsWith(const T* text) const { return GetView().starts_with(View(text)); }
  bool EndsWith(const T* text) const { return GetView().ends_with(View(text)); }

  // Units compare as unsigned values; a string comes before those that it begins.
  int Compare(const CBasicString& other) const { return Compare(other.GetView()); }
  int Compare(const T* text) const { return Compare(View(text)); }
  friend bool operator==(const CBasicString& a, const CBasicString& b) { return a.GetView() == b.GetView(); }
  friend bool operator==(const CBasicString& a, const T* b) { return a.GetView() == View(b); }
  friend bool operator<(const CBasicString& a, const CBasicString& b) { return a.Compare(b) < 0; }
  friend bool operator<(const CBasicString& a, const T* b) { return a.Compare(b) < 0; }
  friend bool operator>(const CBasicString& a, const CBasicString& b) { return a.Compare(b) > 0; }
  friend bool operator>(const CBasicString& a, const T* b) { return a.Compare(b) > 0; }
  friend bool operator<=(const CBasicString& a, const CBasicString& b) { return a.Compare(b) <= 0; }
  friend bool operator<=(const CBasicString& a, const T* b) { return a.Compare(b) <= 0; }
  friend bool operator>=(const CBasicString& a, const CBasicString& b) { return a.Compare(b) >= 0; }
  friend bool operator>=(const CBasicString& a, const T* b) { return a.Compare(b) >= 0; }
  friend CBasicString operator+(CBasicString a, const CBasicString& b) { return a += b; }
  friend CBasicString operator+(CBasicString a, const T* b) { return a += b; }
  friend CBasicString operator+(CBasicString a, T b) { return a += b; }

private:
  static std::basic_string_view<T> View(const T* text) { return {text ? text : &Zero, StrLen(text)}; }

  int Compare(std::basic_string_view<T> other) const {
    const T *a = GetData(), *b = other.data();
    size_t common = std::min(m_length, other.size());
    for (size_t i = 0; i < common; ++i)
      if (a[i] != b[i]) return std::make_unsigned_t<T>(a[i]) < std::make_unsigned_t<T>(b[i]) ? -1 : 1;
    return m_length == other.size() ? 0 : m_length < other.size() ? -1 : 1;
  }

  void Grow(size_t size) {
    m_storage.Reserve(BytesFor<T>(size));
    m_size = size;
  }

  // Puts `length` units of text in place of `count` units at `position`.
  CBasicString& Splice(size_t position, size_t count, const T* text, size_t length) {
    if (length == NotFound) length = StrLen(text);
    position = std::min(position, m_length);
    count = std::min(count, m_length - position);
    if (length && text >= GetData() && text <= GetData() + m_length) {  // its own units would move under it
      CBasicString copy;
      copy.Grow(length + 1);
      memcpy(copy.GetData(), text, length * sizeof(T));
      return Splice(position, count, copy.GetData(), length);
    }
    size_t newLength = m_length - count + length;
    if (newLength + 1 > m_size) Grow(newLength + 1);
    T* at = GetData() + position;
    if (count != length) memmove(at + length, at + count, (m_length - position - count) * sizeof(T));
    if (length) memcpy(at, text, length * sizeof(T));
    m_length = newLength;
    GetData()[newLength] = 0;
    return *this;
  }

  static constexpr T Zero = 0;

  CInlineArray<char> m_storage;
  size_t m_size = 1;  // units the buffer is meant for, with the terminator
  size_t m_length = 0;
};

using CString = CBasicString<char>;
using CWString = CBasicString<WChar>;

// Between wide text and the locale's encoding (see convert.h); a text that cannot be converted gives the empty string.
CWString ToWide(const char* text);
CString ToNarrow(const WChar* text);
// Between wide text and UTF-8.
CWString Utf8ToWide(std::string_view text);
CString WideToUtf8(std::u16string_view text);

}  // namespace BSE
