#include "bse/filters/jbig2/failure.h"

#include <algorithm>

namespace JBIG2 {

namespace {

constexpr int64_t BasicWork = int64_t(1) << 26;
constexpr int64_t BasicMemory = int64_t(32) << 20;
constexpr int64_t LargestBlock = int64_t(1) << 31;
constexpr int64_t Layers = 4;                    // how often the regions of a page may cover it
constexpr int64_t BlankPixelsPerByte = 1 << 18;  // the best that the arithmetic coder can do
constexpr int64_t SymbolPixelsPerByte = 256;
constexpr int64_t SymbolMemoryPerByte = 64;

}  // namespace

void Fail(const char* message) { BSE::Throw(new BSE::CJBIG2Error(BSE::CJBIG2Error::Error, message)); }

CBudget::CBudget(int64_t pagePixels, int64_t dataSize)
    : m_work(BasicWork + std::min(Layers * pagePixels, BlankPixelsPerByte * dataSize) + SymbolPixelsPerByte * dataSize),
      m_memory(BasicMemory + Layers * pagePixels / 8 + SymbolMemoryPerByte * dataSize) {}

void CBudget::Borrow(int64_t bytes) {
  if (bytes > std::min(m_memory, LargestBlock)) Fail(TooLarge);
  Work(bytes);
}

void CBudget::Keep(int64_t bytes) {
  Borrow(bytes);
  m_memory -= bytes;
}

}  // namespace JBIG2
