// The bytes of PDF names and strings: CString (any bytes), CName (the text of a name), CTextString (text in one of the
// encodings of PDF text strings, read and written as Unicode).
#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "bse/text/string.h"

namespace PDF {

// Bytes without a terminator. An empty string has no data.
class CString {
public:
  CString() = default;
  CString(const char* text);  // without its terminator; null gives the empty string
  CString(const unsigned char* data, int length) { Set(data, length); }
  CString(std::string_view bytes) { Set(bytes.data(), static_cast<int>(bytes.size())); }
  CString(const CString& other) { Set(other.m_data, other.GetLength()); }
  CString(CString&& other) noexcept;
  ~CString() { Clear(); }
  CString& operator=(const CString& other);
  CString& operator=(CString&& other) noexcept;
  CString& operator=(const char* text);

  void Set(const void* data, int length);
  void SetLength(unsigned length);  // new bytes are 0
  void Clear();
  void Append(const unsigned char* data, int length);
  void Append(const char* text);
  void Append(const CString& other) { Append(other.m_data, other.GetLength()); }
  void Append(unsigned char byte) { Append(&byte, 1); }

  int GetLength() const { return static_cast<int>(m_length); }
  unsigned GetCapacity() const { return m_capacity; }
  bool IsEmpty() const { return m_length == 0; }
  const unsigned char* GetData() const { return m_data; }  // null when empty
  unsigned char* GetData() { return m_data; }
  std::string_view GetView() const { return {reinterpret_cast<const char*>(m_data), m_length}; }
  // Bytes outside the string read as 0, and what is written there is lost.
  unsigned char& operator[](int index);
  unsigned char operator[](int index) const { return unsigned(index) < m_length ? m_data[index] : 0; }

  // By unsigned bytes, shorter ones first.
  int Compare(const CString& other) const { return GetView().compare(other.GetView()); }
  bool operator==(const CString& other) const { return GetView() == other.GetView(); }
  std::strong_ordering operator<=>(const CString& other) const { return Compare(other) <=> 0; }

private:
  unsigned char* m_data = nullptr;
  unsigned m_length = 0;
  unsigned m_capacity = 0;
};

// The decoded text of a name, without "/". Short ones need no memory of their own.
class CName {
public:
  CName() = default;
  CName(const char* text) : m_text(text ? text : "") {}
  CName& operator=(const char* text) {
    m_text = text ? text : "";
    return *this;
  }

  const char* GetText() const { return m_text.c_str(); }
  int GetLength() const { return static_cast<int>(m_text.size()) + 1; }  // with the terminator

  bool operator==(const CName& other) const { return m_text == other.m_text; }
  bool operator==(const char* text) const { return text && m_text == text; }
  bool operator<(const CName& other) const { return m_text < other.m_text; }
  bool operator<(const char* text) const { return text && m_text < text; }
  bool operator>(const char* text) const { return text && m_text > text; }
  bool operator<=(const char* text) const { return text && m_text <= text; }
  bool operator>=(const char* text) const { return text && m_text >= text; }

  // Writes a name in file syntax: "/" and the text with #xx escapes. Returns the bytes written with the terminator;
  // with a null buffer those of the whole name. Output that does not fit is cut before an escape.
  static int Escape(char* buffer, int size, const char* text);
  static bool IsPlain(unsigned char byte);  // whether it stands in a name without an escape

private:
  std::string m_text;
};

// A text string: UTF-16 or UTF-8 with a byte-order mark, else one byte a character in PDFDocEncoding.
class CTextString : public CString {
public:
  CTextString() = default;
  CTextString(const CString& bytes) : CString(bytes) {}
  explicit CTextString(const BSE::WChar* text) { Set(text); }
  explicit CTextString(const char* utf8);
  CTextString& operator=(const CString& bytes) { return static_cast<CTextString&>(CString::operator=(bytes)); }

  // Stores PDFDocEncoding where it has all characters, else UTF-16. Null clears.
  void Set(const BSE::WChar* text);
  using CString::Set;
  void Append(const BSE::WChar* text);
  void Append(const char* utf8);

  // Terminated texts that live until the string changes; null for an empty string.
  const BSE::WChar* GetUnicode() const;
  const char* GetUtf8() const;
  CString ToPdfDocEncoding() const;  // "?" where the encoding has no code
  bool HasByteOrderMark() const;

  // Equal texts are equal in whatever encoding.
  bool operator==(const CTextString& other) const;
  bool operator==(const CString& other) const;
  bool operator==(const BSE::WChar* text) const;
  bool operator==(const char* utf8) const;

private:
  void DropStaleCaches() const;

  mutable CString m_cachedBytes;    // what the two stand for: the base class knows nothing of them
  mutable BSE::CWString m_unicode;  // empty until they are asked for
  mutable BSE::CString m_utf8;
};

// Converts a narrow text: UTF-8 when it is valid, else WinAnsiEncoding, else the locale's encoding. The output is
// always terminated. Returns 0 for valid UTF-8, else 1.
int NarrowToUtf16(BSE::WChar* output, size_t capacity, const char* text);
// Converts a narrow text as above, but into UTF-8; `output` may be the text itself.
int NarrowToUtf8(char* output, size_t size, const char* text);

}  // namespace PDF
