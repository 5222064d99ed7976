#include "pdf/color/sample_tables.h"

#include <cstring>
#include <numeric>

namespace PDF {
namespace {

// Pixels of three or six bytes are copied as four or eight; the next pixel overwrites what is too much.
template <int Size, int Word>
void LookUp(const unsigned char* table, const unsigned char* source, unsigned char* target, int count) {
  for (; count > 1; --count, target += Size) std::memcpy(target, table + Size * *source++, Word);
  if (count > 0) std::memcpy(target, table + Size * *source, Size);
}

}  // namespace

bool CSampleTables::Convert(const unsigned char* source, unsigned char* target, int count, DOC::ESampleFormat format,
                            const CFill& fill) {
  const int size = DOC::GetPixelSize(format);
  std::vector<unsigned char>& table = m_tables[format];
  if (table.empty()) {
    unsigned char samples[Entries];
    std::iota(samples, samples + Entries, 0);
    std::vector<unsigned char> filled((Entries + 1) * size);
    if (!fill(samples, filled.data())) return false;
    table = std::move(filled);
  }
  const auto lookUp = size == 1 ? LookUp<1, 1> : size == 3 ? LookUp<3, 4> : size == 4 ? LookUp<4, 4> : LookUp<6, 8>;
  lookUp(table.data(), source, target, count);
  return true;
}

}  // namespace PDF
