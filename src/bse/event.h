// Senders and receivers of events that know each other, so that either may be destroyed first.
#pragma once

#include <algorithm>
#include <vector>

namespace BSE {

template <class Listener>
class CEventListener;

// Base of the sender. Listener derives from CEventListener<Listener>.
template <class Listener>
class CEventCaller {
public:
  CEventCaller() = default;
  CEventCaller(const CEventCaller&) = delete;
  CEventCaller& operator=(const CEventCaller&) = delete;
  ~CEventCaller() { RemoveAllListeners(); }

  void AddListener(Listener* listener) {
    if (std::find(m_listeners.begin(), m_listeners.end(), listener) != m_listeners.end()) return;
    m_listeners.push_back(listener);
    listener->AddCaller(this);
  }
  void RemoveListener(CEventListener<Listener>* listener) {
    auto found = std::find(m_listeners.begin(), m_listeners.end(), listener);
    if (found == m_listeners.end()) return;
    listener->RemoveCaller(this);
    m_listeners.erase(found);
  }
  void RemoveAllListeners() {
    while (!m_listeners.empty()) RemoveListener(m_listeners.front());
  }

protected:
  // Calls event(listener) for each, in the order in which they were added. Listeners may leave meanwhile.
  template <class Event>
  void Notify(Event&& event) {
    for (size_t i = 0; i < m_listeners.size();) {
      CEventListener<Listener>* listener = m_listeners[i];
      event(static_cast<Listener*>(listener));
      if (i < m_listeners.size() && m_listeners[i] == listener) ++i;  // else the next one has moved up
    }
  }

private:
  std::vector<CEventListener<Listener>*> m_listeners;  // one that is being destroyed is no more than this
};

template <class Listener>
class CEventListener {
public:
  using CCaller = CEventCaller<Listener>;

  CEventListener() = default;
  CEventListener(const CEventListener&) = delete;
  CEventListener& operator=(const CEventListener&) = delete;
  virtual ~CEventListener() {
    while (!m_callers.empty()) m_callers.front()->RemoveListener(this);
  }

  // Called by the sender only.
  virtual void AddCaller(CCaller* caller) {
    if (std::find(m_callers.begin(), m_callers.end(), caller) == m_callers.end()) m_callers.push_back(caller);
  }
  virtual void RemoveCaller(CCaller* caller) { std::erase(m_callers, caller); }
  const std::vector<CCaller*>& GetCallers() const { return m_callers; }

private:
  std::vector<CCaller*> m_callers;
};

}  // namespace BSE
