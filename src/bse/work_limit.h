// Bounds the work that a file can ask for. Forms that call each other, data packed a million times smaller and shapes
// painted over and over let a few bytes ask for more time than there is in the world.
//
// Whatever can go on for long spends work as it goes, and ends early once there is none left. Work is counted in about
// the nanoseconds that it takes; no clock is asked, so a page does not depend on how busy the machine is.
#pragma once

#include <cstdint>

namespace BSE {

// Limits the work of its thread while it lives. Without one there is no limit.
class CWorkLimit {
public:
  // Allows some seconds, and more for larger files and rasters: many times what honest pages need.
  explicit CWorkLimit(int64_t fileBytes, int64_t pixels = 0);
  ~CWorkLimit();
  CWorkLimit(const CWorkLimit&) = delete;
  CWorkLimit& operator=(const CWorkLimit&) = delete;

  // Whether something has been left out.
  bool WasReached() const;

  // False when the work is used up.
  static bool Spend(int64_t work) { return (s_left -= work) >= 0; }
  static bool IsUsedUp() { return s_left < 0; }
  // Grants a little more, once: the element that has used up the work should not take the rest of the page with it.
  static bool UseReserve();

private:
  static constinit inline thread_local int64_t s_left = INT64_MAX;
  static constinit inline thread_local int64_t s_reserve = 0;

  const int64_t m_outerLeft = s_left, m_outerReserve = s_reserve;
};

}  // namespace BSE
