/*
 * Meters the work and memory that the segments of one page may use, with allowances that grow with
 * the page and its data. Work is passed on to the thread's BSE::CWorkLimit in portions: GoOn
 * settles one when m_work falls below m_nextCharge, and the destructor settles what is left.
 * Running out of either allowance ends in Fail, which throws.
 */
#include "bse/filters/jbig2/failure.h"

#include <algorithm>
#include <utility>

#include "bse/work_limit.h"

namespace JBIG2 {

namespace {

constexpr int64_t BasicWork = int64_t(1) << 26;
constexpr int64_t BasicMemory = int64_t(32) << 20;
constexpr int64_t LargestBlock = int64_t(1) << 31;
constexpr int64_t Layers = 4;                    // how often the regions of a page may cover it
constexpr int64_t BlankPixelsPerByte = 1 << 18;  // the best that the arithmetic coder can do
constexpr int64_t SymbolPixelsPerByte = 256;
constexpr int64_t SymbolMemoryPerByte = 64;
constexpr int64_t ChargedAtOnce = 1 << 20;
constexpr int64_t WorkForEachUnit = 12;  // in units of BSE::CWorkLimit

}  // namespace

void Fail(const char* message) { BSE::Throw(new BSE::CJBIG2Error(BSE::CJBIG2Error::Error, message)); }

CBudget::CBudget(int64_t pagePixels, int64_t dataSize, bool isPaid)
    : m_work(BasicWork + std::min(Layers * pagePixels, BlankPixelsPerByte * dataSize) + SymbolPixelsPerByte * dataSize),
      m_charged(isPaid ? 0 : m_work),
      m_nextCharge(std::max<int64_t>(m_charged - ChargedAtOnce, 0)),
      m_memory(BasicMemory + Layers * pagePixels / 8 + SymbolMemoryPerByte * dataSize) {}

// The clamp keeps m_charged from rising or going below zero, so a budget built as paid, where it
// starts at 0, spends nothing here.
bool CBudget::Charge(int64_t workLeft) {
  const int64_t before = std::exchange(m_charged, std::clamp<int64_t>(workLeft, 0, m_charged));
  return BSE::CWorkLimit::Spend((before - m_charged) * WorkForEachUnit);
}

void CBudget::GoOn() {
  if (!Charge(m_work) || m_work < 0) Fail("The data asks for too much work.");
  m_nextCharge = std::max<int64_t>(m_work - ChargedAtOnce, 0);
}

void CBudget::Borrow(int64_t bytes) {
  if (bytes > std::min(m_memory, LargestBlock)) Fail(TooLarge);
  Work(bytes);
}

void CBudget::Keep(int64_t bytes) {
  Borrow(bytes);
  m_memory -= bytes;
}

}  // namespace JBIG2
