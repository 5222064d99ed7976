// Locks for the few things that threads share.
#pragma once

#include <mutex>
#include <shared_mutex>

namespace BSE {

// A thread may take it again while it holds it.
class CCriticalSection {
public:
  bool Lock() { return m_Mutex.lock(), true; }
  bool Unlock() { return m_Mutex.unlock(), true; }

private:
  std::recursive_mutex m_Mutex;
};

// Holds a section, or nothing for null, while it lives.
class CMonitor {
public:
  explicit CMonitor(CCriticalSection* section) : m_pSection(section) {
    if (m_pSection) m_pSection->Lock();
  }
  ~CMonitor() {
    if (m_pSection) m_pSection->Unlock();
  }
  CMonitor(const CMonitor&) = delete;
  CMonitor& operator=(const CMonitor&) = delete;

private:
  CCriticalSection* m_pSection;
};

// Many readers or one writer; not to be taken twice by one thread.
class CRWLock {
public:
  bool LockRead() { return m_Mutex.lock_shared(), true; }
  bool UnlockRead() { return m_Mutex.unlock_shared(), true; }
  bool LockWrite() { return m_Mutex.lock(), true; }
  bool UnlockWrite() { return m_Mutex.unlock(), true; }

private:
  std::shared_mutex m_Mutex;
};

}  // namespace BSE
