// The cipher of Type 1 fonts: once over the whole private part (eexec), and inside it over each glyph program.
#pragma once

#include <cstddef>
#include <cstdint>

#include "font/font_data.h"

namespace PFB {

class CCipher {
public:
  static constexpr uint16_t EexecKey = 55665;
  static constexpr uint16_t ProgramKey = 4330;

  explicit CCipher(uint16_t key) : m_key(key) {}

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
    for (size_t i = 0; i < size; ++i) target[i] = Decrypt(source[i]);
  }
  void Encrypt(const unsigned char* source, size_t size, unsigned char* target) {
    for (size_t i = 0; i < size; ++i) target[i] = Encrypt(source[i]);
  }

private:
  void Advance(unsigned char c) { m_key = uint16_t((c + m_key) * 52845u + 22719u); }

  uint16_t m_key;
};

}  // namespace PFB
