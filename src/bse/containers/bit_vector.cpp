#include "bse/containers/bit_vector.h"

#include <algorithm>

namespace BSE {

namespace {

constexpr char Digits[] = "0123456789ABCDEFGHJKLMNPQRSTUVWX";
constexpr char Base32[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZ234567";

}  // namespace

int DigitValue(unsigned char digit) {
  if (digit >= 'a' && digit <= 'z') digit -= 32;
  if (digit == 'I') return 1;
  if (digit == 'O') return 0;
  const char* found = digit ? StrChr(Digits, digit) : nullptr;
  return found ? int(found - Digits) : -1;
}

CBitVector::CBitVector(const unsigned char* bytes, size_t count)
    : m_bytes(bytes, bytes + (count + 7) / 8), m_size(count) {}

void CBitVector::SetSize(size_t count) {
  if (count > m_size && m_size % 8)
    m_bytes.back() &= 0xFF00 >> m_size % 8;  // what an earlier, longer vector left there
  m_bytes.resize((count + 7) / 8);
  m_size = count;
}

void CBitVector::SetBit(size_t index, bool value) {
  if (index >= m_size) return;
  unsigned char mask = 0x80 >> index % 8;
  m_bytes[index / 8] = value ? m_bytes[index / 8] | mask : m_bytes[index / 8] & ~mask;
}

uint64_t CBitVector::GetBits(size_t position, int count) const {
  uint64_t value = 0;
  for (int i = 0; i < count; ++i) value = value << 1 | GetBit(position + i);
  return value;
}

void CBitVector::SetBits(size_t position, int count, uint32_t value) {
  for (int i = 0; i < count; ++i) SetBit(position + i, count - 1 - i < 32 && value >> (count - 1 - i) & 1);
}

void CBitVector::AppendBits(uint32_t value, int count) {
  SetSize(m_size + count);
  SetBits(m_size - count, count, value);
}

void CBitVector::AppendHexDigits(const char* text) {
  for (; *text; ++text)
    if (int value = DigitValue(*text); value >= 0) AppendBits(value, 4);
}

void CBitVector::AppendBase32(const WChar* text) {
  for (; *text; ++text) {
    char unit = *text < 0x80 ? char(*text) : ' ';
    if (unit >= 'a' && unit <= 'z') unit -= 32;
    if (const char* found = StrChr(Base32, unit)) AppendBits(uint32_t(found - Base32), 5);
  }
}

CString CBitVector::ToText(int bitsPerDigit, const char* alphabet) const {
  CString text;
  for (size_t position = 0; position + bitsPerDigit <= m_size; position += bitsPerDigit)
    text += alphabet[GetBits(position, bitsPerDigit)];
  return text;
}

CString CBitVector::ToText(int bitsPerDigit) const { return ToText(bitsPerDigit, Digits); }
CString CBitVector::ToBase32() const { return ToText(5, Base32); }

}  // namespace BSE
