// Arrays of plain values, of texts and of counted objects. Positions outside an array are harmless: they read as 0 or
// null, and what is written there is lost.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstring>
#include <type_traits>

#include "bse/cstring.h"
#include "bse/inline_array.h"
#include "bse/object.h"

namespace BSE {

// Values of a plain type, the first few of them within the object.
template <class T>
class CArray {
  static_assert(std::is_trivially_copyable_v<T>);

public:
  CArray() = default;
  CArray(CArray&& other) noexcept : m_Storage(std::move(other.m_Storage)), m_nCount(std::exchange(other.m_nCount, 0)) {}
  CArray(const CArray& other) { *this = other; }
  CArray& operator=(const CArray& other) {
    if (this == &other) return *this;
    m_Storage.Reserve(other.m_nCount * sizeof(T));
    memcpy(static_cast<void*>(GetData()), other.GetData(), other.m_nCount * sizeof(T));
    m_nCount = other.m_nCount;
    return *this;
  }
  CArray& operator=(CArray&& other) noexcept {
    m_Storage = std::move(other.m_Storage);
    m_nCount = std::exchange(other.m_nCount, 0);
    return *this;
  }

  int GetCount() const { return static_cast<int>(m_nCount); }
  size_t GetSize() const { return m_nCount; }  // the same for arrays of bytes that may be large
  bool IsEmpty() const { return m_nCount == 0; }
  T* GetData() { return reinterpret_cast<T*>(m_Storage.GetData()); }
  const T* GetData() const { return reinterpret_cast<const T*>(m_Storage.GetData()); }
  T* begin() { return GetData(); }
  T* end() { return GetData() + m_nCount; }
  const T* begin() const { return GetData(); }
  const T* end() const { return GetData() + m_nCount; }

  T& GetAt(int64_t index) { return size_t(index) < m_nCount ? GetData()[index] : Nothing(); }
  const T& GetAt(int64_t index) const { return size_t(index) < m_nCount ? GetData()[index] : Nothing(); }
  T& operator[](int64_t index) { return GetAt(index); }
  const T& operator[](int64_t index) const { return GetAt(index); }

  // Appends and returns the position of the new element.
  int Add(T value) {
    *Append() = value;
    return GetCount() - 1;
  }
  // One more element, not yet set.
  T* Append() {
    m_Storage.Reserve((m_nCount + 1) * sizeof(T));
    return GetData() + m_nCount++;
  }
  void Append(const T* values, size_t count) {
    m_Storage.Reserve((m_nCount + count) * sizeof(T));
    if (count) memcpy(static_cast<void*>(GetData() + m_nCount), values, count * sizeof(T));
    m_nCount += count;
  }
  // Opens a zero element at `index` (0 to the count).
  void InsertAt(int index) {
    if (size_t(index) > m_nCount) return;
    Append();
    memmove(static_cast<void*>(GetData() + index + 1), GetData() + index, (m_nCount - 1 - index) * sizeof(T));
    memset(static_cast<void*>(GetData() + index), 0, sizeof(T));
  }
  void RemoveAt(int index) {
    if (size_t(index) >= m_nCount) return;
    memmove(static_cast<void*>(GetData() + index), GetData() + index + 1, (m_nCount - index - 1) * sizeof(T));
    --m_nCount;
    GiveBack();
  }
  // New elements are 0.
  void SetSize(size_t count) {
    if (count > m_nCount) {
      m_Storage.Reserve(count * sizeof(T));
      memset(static_cast<void*>(GetData() + m_nCount), 0, (count - m_nCount) * sizeof(T));
    }
    m_nCount = count;
    GiveBack();
  }
  // Makes room without changing the count.
  void Reserve(size_t count) { m_Storage.Reserve(count * sizeof(T)); }
  void RemoveAll() {
    m_nCount = 0;
    m_Storage.Compact();
  }

  // Position of the first equal element, else the count.
  int Find(T value) const { return static_cast<int>(std::find(begin(), end(), value) - begin()); }
  // Ascending; reals that are not numbers come last.
  void Sort() {
    if constexpr (std::is_floating_point_v<T>)
      std::sort(begin(), end(), [](T a, T b) { return std::isnan(b) ? !std::isnan(a) : a < b; });
    else
      std::sort(begin(), end());
  }
  template <class Less>
  void Sort(Less less) {
    std::sort(begin(), end(), less);
  }

private:
  // Blocks shrink only when three quarters are unused: a stack that hovers at a border would reallocate at every step.
  void GiveBack() {
    if (m_nCount * sizeof(T) * 4 <= m_Storage.GetCapacity()) m_Storage.Reserve(m_nCount * sizeof(T), true);
  }
  // What a position outside the array stands for: one for each thread, and 0 whenever it is asked for.
  static T& Nothing() {
    static thread_local T nothing;
    memset(static_cast<void*>(&nothing), 0, sizeof nothing);
    return nothing;
  }

  CInlineArray<char> m_Storage;
  size_t m_nCount = 0;
};

using CByteArray = CArray<unsigned char>;
template <class T>
using CPtrArray = CArray<T*>;
template <class T>
using CBasicArray = CArray<T>;

// Copies of texts, or nulls. T is char or WChar.
template <class T>
class CStringArray {
public:
  CStringArray() = default;
  CStringArray(const CStringArray& other) { *this = other; }
  CStringArray(CStringArray&&) noexcept = default;
  ~CStringArray() { RemoveAll(); }
  CStringArray& operator=(const CStringArray& other) {
    if (this == &other) return *this;
    RemoveAll();
    for (T* text : other.m_Texts) Add(text);
    return *this;
  }
  CStringArray& operator=(CStringArray&& other) noexcept {
    if (this != &other) {
      RemoveAll();
      m_Texts = std::move(other.m_Texts);
    }
    return *this;
  }

  int GetCount() const { return m_Texts.GetCount(); }
  const T* GetAt(int index) const { return m_Texts.GetAt(index); }
  const T* operator[](int index) const { return m_Texts.GetAt(index); }
  const T* Add(const T* text) {
    T* copy = Copy(text);
    m_Texts.Add(copy);
    return copy;
  }
  void InsertAt(int index) { m_Texts.InsertAt(index); }
  void SetAt(int index, const T* text) {
    if (index < 0 || index >= GetCount()) return;
    T* copy = Copy(text);
    Free(std::exchange(m_Texts[index], copy));
  }
  void RemoveAt(int index) {
    Free(m_Texts.GetAt(index));
    m_Texts.RemoveAt(index);
  }
  // Position of the first equal text, else the count.
  int Find(const T* text) const {
    int index = 0;
    while (index < GetCount() && !(m_Texts[index] && StrCmp(m_Texts[index], text) == 0)) ++index;
    return index;
  }
  void SetSize(int count) {
    for (int i = count; i < GetCount(); ++i) Free(m_Texts[i]);
    m_Texts.SetSize(count);
  }
  void RemoveAll() { SetSize(0); }
  // By code unit; nulls first.
  void Sort() {
    m_Texts.Sort([](const T* a, const T* b) { return a && b ? StrCmp(a, b) < 0 : !a && b; });
  }

private:
  static T* Copy(const T* text) {
    if (!text) return nullptr;
    size_t bytes = (StrLen(text) + 1) * sizeof(T);
    return static_cast<T*>(memcpy(MallocOrThrow(bytes), text, bytes));
  }

  CArray<T*> m_Texts;
};

// Counted references to objects, or nulls.
template <class T = IObject>
class CIObjectArray {
public:
  CIObjectArray() = default;
  CIObjectArray(CIObjectArray&&) noexcept = default;
  CIObjectArray(const CIObjectArray& other) { *this = other; }
  ~CIObjectArray() { RemoveAll(); }
  CIObjectArray& operator=(const CIObjectArray& other) {
    for (T* object : other.m_Objects) Take(object);
    CArray<T*> copy = other.m_Objects;
    RemoveAll();
    m_Objects = std::move(copy);
    return *this;
  }
  CIObjectArray& operator=(CIObjectArray&& other) noexcept {
    std::swap(m_Objects, other.m_Objects);
    return *this;
  }

  int GetCount() const { return m_Objects.GetCount(); }
  T* GetAt(int index) const { return m_Objects.GetAt(index); }
  T* operator[](int index) const { return m_Objects.GetAt(index); }
  T* const* begin() const { return m_Objects.begin(); }
  T* const* end() const { return m_Objects.end(); }
  int Add(T* object) {
    int index = m_Objects.Add(object);
    Take(object);
    return index;
  }
  void SetAt(int index, T* object) {
    if (index < 0 || index >= GetCount()) return;
    Take(object);
    Drop(std::exchange(m_Objects[index], object));
  }
  void InsertEmpty(int index) { m_Objects.InsertAt(index); }
  void RemoveAt(int index) {
    T* object = m_Objects.GetAt(index);
    m_Objects.RemoveAt(index);
    Drop(object);
  }
  void SetSize(int count) {
    while (GetCount() > count) RemoveAt(GetCount() - 1);
    m_Objects.SetSize(count);
  }
  void RemoveAll() { SetSize(0); }

private:
  static void Take(T* object) {
    if (!IsNull(object)) object->AddRef();
  }
  static void Drop(T* object) {
    if (!IsNull(object)) object->Release();
  }

  CArray<T*> m_Objects;
};

}  // namespace BSE
