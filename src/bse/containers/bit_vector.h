// A growable string of bits, the most significant first: flags by number, packed fields, and texts of hexadecimal or
// base-32 digits.
#pragma once

#include <cstdint>
#include <vector>

#include "bse/text/string.h"

namespace BSE {

class CBitVector {
public:
  explicit CBitVector(size_t count = 0) { SetSize(count); }
  CBitVector(const unsigned char* bytes, size_t count);

  size_t GetSize() const { return m_size; }
  const unsigned char* GetBytes() const { return m_bytes.data(); }
  void SetSize(size_t count);  // new bits are 0

  // Bits beyond the end read as 0 and are not written.
  bool GetBit(size_t index) const { return index < m_size && (m_bytes[index / 8] & (0x80 >> index % 8)); }
  void SetBit(size_t index, bool value);
  // At most 57 bits as a number, and the low bits of a number.
  uint64_t GetBits(size_t position, int count) const;
  void SetBits(size_t position, int count, uint32_t value);
  void AppendBits(uint32_t value, int count);

  // Four bits for each digit; letters and digits of other alphabets give their low four bits, "I" and "O" count as 1
  // and 0, everything else is skipped.
  void AppendHexDigits(const char* text);
  // Five bits for each character of RFC 4648's alphabet; others are skipped.
  void AppendBase32(const WChar* text);
  // 4 bits a digit: hexadecimal; 5: digits and letters without I and O. Bits left over at the end are dropped.
  CString ToText(int bitsPerDigit) const;
  CString ToBase32() const;
  CWString ToWideBase32() const { return Utf8ToWide(ToBase32().GetView()); }

private:
  CString ToText(int bitsPerDigit, const char* alphabet) const;

  std::vector<unsigned char> m_bytes;
  size_t m_size = 0;
};

// The value of a digit in the alphabet of ToText, or -1: "I" and "O" count as 1 and 0.
int DigitValue(unsigned char digit);

}  // namespace BSE
