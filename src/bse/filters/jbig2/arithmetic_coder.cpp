#include "bse/filters/jbig2/arithmetic_coder.h"

namespace JBIG2 {

void CArithmeticEncoder::Renormalize() {
  do {
    m_interval <<= 1;
    m_code <<= 1;
    if (--m_bitsLeft == 0) PutByte();
  } while (m_interval < SmallestInterval);
}

// After 0xFF come only seven bits, so that a carry never runs further than one byte.
void CArithmeticEncoder::PutByte() {
  constexpr uint32_t Carry = 1u << 27;
  if (m_bytes.back() != 0xFF && m_code >= Carry) {
    ++m_bytes.back();
    m_code -= Carry;
  }
  m_bitsLeft = m_bytes.back() == 0xFF ? 7 : 8;
  const int rest = 27 - m_bitsLeft;
  m_bytes.push_back(static_cast<uint8_t>(m_code >> rest));
  m_code &= (1u << rest) - 1;
}

std::vector<uint8_t> CArithmeticEncoder::Finish() {
  // The value within the interval that ends in the most 1 bits.
  const uint32_t limit = m_code + m_interval;
  m_code |= 0xFFFF;
  if (m_code >= limit) m_code -= SmallestInterval;
  for (int i = 0; i < 2; ++i) {
    m_code <<= m_bitsLeft;
    PutByte();
  }
  if (m_bytes.back() != 0xFF) m_bytes.push_back(0xFF);
  m_bytes.push_back(0xAC);
  m_bytes.erase(m_bytes.begin());
  return std::move(m_bytes);
}

}  // namespace JBIG2
