// The bytes by which font programs and glyphs are told to be the same. Numbers are in the machine's byte order: a
// fingerprint is never stored.
#pragma once

#include <span>
#include <string>

#include "font/base/text_bytes.h"
#include "font/cff/numbers.h"

namespace PDF {

class CFingerprint {
public:
  template <class T>
  void Add(T number) {
    m_bytes.append(reinterpret_cast<const char*>(&number), sizeof(number));
  }
  // Behind their count, which has the given type.
  template <class Count>
  void AddBytes(FONT::CBytes bytes) {
    Add(Count(bytes.size()));
    m_bytes += FONT::ToText(bytes);
  }
  // Behind their count, as whole multiples of 1 / factor.
  void AddScaled(std::span<const double> values, double factor) {
    Add<uint64_t>(values.size());
    for (double value : values) Add(CFF::ToInt(value * factor + 0.5));
  }

  FONT::CBytes GetBytes() const { return FONT::ToBytes(m_bytes); }

private:
  std::string m_bytes;
};

}  // namespace PDF
