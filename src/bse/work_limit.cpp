#include "bse/work_limit.h"

#include <algorithm>
#include <utility>

namespace BSE {

namespace {

constexpr double LeastWork = 5e9, WorkForEachByte = 10000, MostWork = 1e18;
constexpr double UsualPixels = 2.2e6;  // A4 at 150 dpi
constexpr int ReserveShare = 8;

}  // namespace

CWorkLimit::CWorkLimit(int64_t fileBytes, int64_t pixels) {
  const double work = (LeastWork + WorkForEachByte * fileBytes) * std::max(pixels / UsualPixels, 1.0);
  s_left = static_cast<int64_t>(std::min(work, MostWork));
  s_reserve = s_left / ReserveShare;
}

CWorkLimit::~CWorkLimit() {
  s_left = m_outerLeft;
  s_reserve = m_outerReserve;
}

bool CWorkLimit::WasReached() const { return s_left < 0 || s_reserve == 0; }

bool CWorkLimit::UseReserve() {
  if (s_reserve == 0) return false;
  s_left = std::exchange(s_reserve, 0);
  return true;
}

}  // namespace BSE
