// Locks for the few things that threads share.
#pragma once

#include <mutex>
#include <shared_mutex>

namespace BSE {

// A thread may take it again while it holds it.
class CCriticalSection {
public:
  bool Lock() { return m_mutex.lock(), true; }
  bool Unlock() { return m_mutex.unlock(), true; }

private:
  std::recursive_mutex m_mutex;
};

// Holds a section, or nothing for null, while it lives.
class CMonitor {
public:
  explicit CMonitor(CCriticalSection* section) : m_section(section) {
    if (m_section) m_section->Lock();
  }
  ~CMonitor() {
    if (m_section) m_section->Unlock();
  }
  CMonitor(const CMonitor&) = delete;
  CMonitor& operator=(const CMonitor&) = delete;

private:
  CCriticalSection* m_section;
};

// Many readers or one writer; not to be taken twice by one thread.
class CRWLock {
public:
  bool LockRead() { return m_mutex.lock_shared(), true; }
  bool UnlockRead() { return m_mutex.unlock_shared(), true; }
  bool LockWrite() { return m_mutex.lock(), true; }
  bool UnlockWrite() { return m_mutex.unlock(), true; }

private:
  std::shared_mutex m_mutex;
};

}  // namespace BSE
