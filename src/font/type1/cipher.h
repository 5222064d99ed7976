// The cipher of Type 1 fonts: once over the whole private part (eexec), and inside it over each glyph program.
#pragma once

#include <cstddef>
#include <cstdint>

#include "font/base/font_data.h"

namespace PFB {

class CCipher {
public:
  static constexpr uint16_t EexecKey = 55665;
  static constexpr uint16_t ProgramKey = 4330;

  static constexpr int EexecLead = 4;              // bytes without meaning before the private part
  static constexpr unsigned char LeadByte = 0x80;  // what is written for such bytes

  constexpr explicit CCipher(uint16_t key) : m_key(key) {}

  unsigned char Decrypt(unsigned char c) {
    const unsigned char p = c ^ (m_key >> 8);
    Advance(c);
    return p;
  }
  unsigned char Encrypt(unsigned char p) {
    const unsigned char c = p ^ (m_key >> 8);
    Advance(c);
    return c;
  }
  // Whole blocks; source and target may be the same.
  void Decrypt(const unsigned char* source, size_t size, unsigned char* target) {
    // Two bytes at a time: the key after both does not have to wait for the key between them.
    uint32_t key = m_key;
    size_t i = 0;
    for (; i + 1 < size; i += 2) {
      const uint32_t first = source[i], second = source[i + 1], step = first * Factor + Addend;
      target[i] = static_cast<unsigned char>(first ^ key >> 8);
      target[i + 1] = static_cast<unsigned char>(second ^ (key * Factor + step) >> 8);
      key = key * (Factor * Factor) + ((step + second) * Factor + Addend);
    }
    m_key = uint16_t(key);
    if (i < size) target[i] = Decrypt(source[i]);
  }

private:
  static constexpr uint32_t Factor = 52845, Addend = 22719;

  void Advance(unsigned char c) { m_key = uint16_t((c + m_key) * Factor + Addend); }

  uint16_t m_key;
};

}  // namespace PFB

namespace CFF {

// Single steps of the cipher, on one key that both share. Each thread has its own, 0 at first.
unsigned char Encrypt(unsigned char plain);
unsigned char Decrypt(unsigned char cipher);

}  // namespace CFF
