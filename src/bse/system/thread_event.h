// A flag that one thread sets and others wait for.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>

namespace BSE {

class CEvent {
public:
  static constexpr uint32_t Forever = 0xFFFFFFFF;

  // With manual reset the flag stays set for all who wait; otherwise the first of them clears it.
  explicit CEvent(bool manualReset) : m_isManual(manualReset) {}

  bool Set() {
    std::lock_guard lock(m_mutex);
    m_isSet = true;
    m_changed.notify_all();
    return true;
  }
  bool Reset() {
    std::lock_guard lock(m_mutex);
    m_isSet = false;
    return true;
  }

  // False when the time has run out.
  bool Wait(uint32_t milliseconds = Forever) {
    std::unique_lock lock(m_mutex);
    auto isSet = [this] { return m_isSet; };
    if (milliseconds == Forever)
      m_changed.wait(lock, isSet);
    else if (!m_changed.wait_for(lock, std::chrono::milliseconds(milliseconds), isSet))
      return false;
    m_isSet = m_isManual;
    return true;
  }

private:
  const bool m_isManual;
  bool m_isSet = false;
  std::mutex m_mutex;
  std::condition_variable m_changed;
};

}  // namespace BSE
