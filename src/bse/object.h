// Objects that are shared by counting their references, and the pointers that do the counting.
//
// A new object starts with no reference; the first CObjectPtr that takes it holds the first one, and the last one to
// let go destroys it. Counts are plain integers: an object that threads share derives from CThreadSafeObject.
#pragma once

#include <cassert>
#include <cstdint>
#include <type_traits>
#include <utility>

#include "bse/memory.h"

namespace BSE {

// Root of everything counted. Always a virtual base, so that a class can implement several interfaces.
class IObject {
public:
  IObject() = default;
  IObject(const IObject&) {}  // a copy has references of its own
  IObject& operator=(const IObject&) { return *this; }
  virtual ~IObject();

  IObject* AddRef() {
    if (m_bShared) [[unlikely]]
      __atomic_add_fetch(&m_nRefCount, 1, __ATOMIC_RELAXED);
    else
      ++m_nRefCount;
    return this;
  }
  void Release() {
    int count = m_bShared ? __atomic_sub_fetch(&m_nRefCount, 1, __ATOMIC_ACQ_REL) : --m_nRefCount;
    assert(count >= 0);
    if (count <= m_nNotifyCount) OnRelease(count);
  }
  int GetRefCount() const { return __atomic_load_n(&m_nRefCount, __ATOMIC_RELAXED); }

  // Whether the object can be used: streams, files and libraries answer whether they were opened.
  virtual bool IsValid() const;

protected:
  // Called by Release when `count` references are left and that is at most m_nNotifyCount. The base version destroys
  // the object at 0; an override that wants to know of earlier releases raises m_nNotifyCount and ends in the base
  // version.
  virtual void OnRelease(int count);

  int16_t m_nNotifyCount = 0;

private:
  friend class CThreadSafeObject;
  bool m_bShared = false;
  int32_t m_nRefCount = 0;
};

// Base of concrete counted classes.
class CObject : public virtual IObject {};

// Base of objects that several threads may hold: only the count is safe, not the content.
class CThreadSafeObject : public CObject {
public:
  CThreadSafeObject() { m_bShared = true; }
};

// Holds one counted reference, or null. T may be incomplete where the pointer is only declared.
template <class T>
class CObjectPtr {
public:
  CObjectPtr() = default;
  CObjectPtr(std::nullptr_t) {}
  CObjectPtr(T* object) : m_pObject(object) { Acquire(); }
  CObjectPtr(const CObjectPtr& other) : m_pObject(other.m_pObject) { Acquire(); }
  CObjectPtr(CObjectPtr&& other) noexcept : m_pObject(std::exchange(other.m_pObject, nullptr)) {}
  template <class U, class = std::enable_if_t<std::is_convertible_v<U*, T*>>>
  CObjectPtr(const CObjectPtr<U>& other) : m_pObject(other.Get()) {
    Acquire();
  }
  ~CObjectPtr() { Drop(m_pObject); }

  // The new object is taken before the old one is let go, so an object may be assigned to its own pointer.
  CObjectPtr& operator=(T* object) {
    CObjectPtr taken(object);
    std::swap(m_pObject, taken.m_pObject);
    return *this;
  }
  CObjectPtr& operator=(const CObjectPtr& other) { return *this = other.m_pObject; }
  CObjectPtr& operator=(CObjectPtr&& other) noexcept {
    if (this != &other) {
      T* old = std::exchange(m_pObject, std::exchange(other.m_pObject, nullptr));
      Drop(old);
    }
    return *this;
  }

  T* Get() const { return m_pObject; }
  T* operator->() const { return m_pObject; }
  T& operator*() const { return *m_pObject; }
  operator T*() const { return m_pObject; }

private:
  void Acquire() {
    if (!IsNull(m_pObject)) m_pObject->AddRef();
  }
  static void Drop(T* object) {
    if (!IsNull(object)) object->Release();
  }

  T* m_pObject = nullptr;
};

// A new object in a counted pointer: MakeObject<CFoo>(arguments).
template <class T, class... Args>
CObjectPtr<T> MakeObject(Args&&... args) {
  return CObjectPtr<T>(new T(std::forward<Args>(args)...));
}

// Owns one reference that somebody else counted; moving hands it on and leaves the source null.
template <class T>
class COwnerPtr {
public:
  explicit COwnerPtr(T* object = nullptr) : m_pObject(object) {}
  COwnerPtr(COwnerPtr&& other) noexcept : m_pObject(std::exchange(other.m_pObject, nullptr)) {}
  COwnerPtr& operator=(COwnerPtr&& other) noexcept {
    if (this != &other) {
      T* old = std::exchange(m_pObject, std::exchange(other.m_pObject, nullptr));
      if (!IsNull(old)) old->Release();
    }
    return *this;
  }
  ~COwnerPtr() {
    if (!IsNull(m_pObject)) m_pObject->Release();
  }
  T* Get() const { return m_pObject; }
  T* operator->() const { return m_pObject; }
  operator T*() const { return m_pObject; }

private:
  T* m_pObject;
};

}  // namespace BSE
