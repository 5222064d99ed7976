// How the JBIG2 decoder gives up on a segment, and how it keeps a small file from asking for endless work.
#pragma once

#include <cstdint>

#include "bse/error.h"

namespace BSE {

// A message of the decoder or the encoder, in the property "msg".
class CJBIG2Error : public CError {
public:
  static constexpr unsigned Warning = 0x0A038014;
  static constexpr unsigned Error = 0x8A030015;

  CJBIG2Error(unsigned code, const char* message) : CError(code, "msg", message) {}
  CJBIG2Error* Clone() const override { return new CJBIG2Error(*this); }
};

}  // namespace BSE

namespace JBIG2 {

inline constexpr const char* TooLarge = "Unable to allocate - size exceeds safety limit";
inline constexpr const char* CutOff = "A segment ends too early.";

// Throws a CJBIG2Error.
[[noreturn]] void Fail(const char* message);

// What the segments of one page may still use. Arithmetic codes never run dry, so nothing else would stop them.
class CBudget {
public:
  // isPaid: the thread's BSE::CWorkLimit has been charged for all that follows.
  CBudget(int64_t pagePixels, int64_t dataSize, bool isPaid = false);
  ~CBudget() { Charge(m_work); }

  // A unit is what decoding one pixel costs, or copying one byte. Fails when they are used up.
  void Work(int64_t units) {
    if ((m_work -= units) < m_nextCharge) GoOn();
  }
  // Fails unless so many bytes may be allocated for a short while.
  void Borrow(int64_t bytes);
  // Fails unless so many bytes may be allocated until the page is done.
  void Keep(int64_t bytes);

private:
  void GoOn();
  bool Charge(int64_t workLeft);  // for all work since the last time

  int64_t m_work;
  int64_t m_charged, m_nextCharge;  // as m_work was and will be then
  int64_t m_memory;
};

}  // namespace JBIG2
