// Arrays of plain values, of texts and of counted objects. Positions outside an array are harmless: they read as 0 or
// null, and what is written there is lost.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstring>
#include <type_traits>

#include "bse/containers/inline_array.h"
#include "bse/object.h"
#include "bse/text/cstring.h"

namespace BSE {

// Values of a plain type, the first few of them within the object.
template <class T>
class CArray {
  static_assert(std::is_trivially_copyable_v<T>);

public:
  CArray() = default;
  CArray(CArray&& other) noexcept : m_storage(std::move(other.m_storage)), m_count(std::exchange(other.m_count, 0)) {}
  CArray(const CArray& other) { *this = other; }
  CArray& operator=(const CArray& other) {
    if (this == &other) return *this;
    m_storage.Reserve(other.m_count * sizeof(T));
    memcpy(static_cast<void*>(GetData()), other.GetData(), other.m_count * sizeof(T));
    m_count = other.m_count;
    return *this;
  }
  CArray& operator=(CArray&& other) noexcept {
    m_storage = std::move(other.m_storage);
    m_count = std::exchange(other.m_count, 0);
    return *this;
  }

  int GetCount() const { return static_cast<int>(m_count); }
  size_t GetSize() const { return m_count; }  // the same for arrays of bytes that may be large
  bool IsEmpty() const { return m_count == 0; }
  T* GetData() { return reinterpret_cast<T*>(m_storage.GetData()); }
  const T* GetData() const { return reinterpret_cast<const T*>(m_storage.GetData()); }
  T* begin() { return GetData(); }
  T* end() { return GetData() + m_count; }
  const T* begin() const { return GetData(); }
  const T* end() const { return GetData() + m_count; }

  T& GetAt(int64_t index) { return size_t(index) < m_count ? GetData()[index] : Nothing(); }
  const T& GetAt(int64_t index) const { return size_t(index) < m_count ? GetData()[index] : Nothing(); }
  T& operator[](int64_t index) { return GetAt(index); }
  const T& operator[](int64_t index) const { return GetAt(index); }

  // Appends and returns the position of the new element.
  int Add(T value) {
    *Append() = value;
    return GetCount() - 1;
  }
  // One more element, not yet set.
  T* Append() {
    m_storage.Reserve((m_count + 1) * sizeof(T));
    return GetData() + m_count++;
  }
  // The values may be elements of this array.
  void Append(const T* values, size_t count) {
    if (count == 0) return;
    const size_t offset = reinterpret_cast<uintptr_t>(values) - reinterpret_cast<uintptr_t>(GetData());
    Reserve(count > SIZE_MAX - m_count ? SIZE_MAX : m_count + count);
    if (offset < m_count * sizeof(T)) values = GetData() + offset / sizeof(T);
    memcpy(static_cast<void*>(end()), values, count * sizeof(T));
    m_count += count;
  }
  // Opens a zero element at `index` (0 to the count).
  void InsertAt(int index) {
    if (size_t(index) > m_count) return;
    Append();
    memmove(static_cast<void*>(GetData() + index + 1), GetData() + index, (m_count - 1 - index) * sizeof(T));
    memset(static_cast<void*>(GetData() + index), 0, sizeof(T));
  }
  void RemoveAt(int index) {
    if (size_t(index) >= m_count) return;
    memmove(static_cast<void*>(GetData() + index), GetData() + index + 1, (m_count - index - 1) * sizeof(T));
    --m_count;
    GiveBack();
  }
  // New elements are 0.
  void SetSize(size_t count) {
    const bool shrinks = count < m_count;
    if (count > m_count) {
      Reserve(count);
      memset(static_cast<void*>(end()), 0, (count - m_count) * sizeof(T));
    }
    m_count = count;
    if (shrinks) GiveBack();
  }
  // Makes room without changing the count.
  void Reserve(size_t count) { m_storage.Reserve(BytesFor<T>(count)); }
  void RemoveAll() {
    m_count = 0;
    m_storage.Compact();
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
  // Only large blocks shrink, and only when three quarters are unused: a stack that hovers at a border would
  // reallocate at every step.
  void GiveBack() {
    constexpr size_t SmallBlock = 256;
    const size_t needed = std::max(m_count * sizeof(T), SmallBlock);
    if (needed * 4 <= m_storage.GetCapacity()) m_storage.Reserve(needed, true);
  }
  // What a position outside the array stands for: one for each thread, and 0 whenever it is asked for.
  static T& Nothing() {
    static thread_local T nothing;
    memset(static_cast<void*>(&nothing), 0, sizeof nothing);
    return nothing;
  }

  CInlineArray<char> m_storage;
  size_t m_count = 0;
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
    for (T* text : other.m_texts) Add(text);
    return *this;
  }
  CStringArray& operator=(CStringArray&& other) noexcept {
    if (this != &other) {
      RemoveAll();
      m_texts = std::move(other.m_texts);
    }
    return *this;
  }

  int GetCount() const { return m_texts.GetCount(); }
  const T* GetAt(int index) const { return m_texts.GetAt(index); }
  const T* operator[](int index) const { return m_texts.GetAt(index); }
  const T* Add(const T* text) {
    m_texts.Reserve(m_texts.GetSize() + 1);  // first, so that the copy cannot be lost
    return *m_texts.Append() = CopyText(text);
  }
  void InsertAt(int index) { m_texts.InsertAt(index); }
  void SetAt(int index, const T* text) {
    if (index < 0 || index >= GetCount()) return;
    Free(std::exchange(m_texts[index], CopyText(text)));
  }
  void RemoveAt(int index) {
    Free(m_texts.GetAt(index));
    m_texts.RemoveAt(index);
  }
  // Position of the first equal text, else the count.
  int Find(const T* text) const {
    int index = 0;
    while (index < GetCount() && !(m_texts[index] && StrCmp(m_texts[index], text) == 0)) ++index;
    return index;
  }
  void SetSize(int count) {
    count = std::max(count, 0);
    for (int i = count; i < GetCount(); ++i) Free(m_texts[i]);
    m_texts.SetSize(count);
  }
  void RemoveAll() {
    SetSize(0);
    m_texts.RemoveAll();
  }
  // By code unit; nulls first.
  void Sort() {
    m_texts.Sort([](const T* a, const T* b) { return a && b ? StrCmp(a, b) < 0 : !a && b; });
  }

private:
  CArray<T*> m_texts;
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
    CArray<T*> copy = other.m_objects;
    for (T* object : copy) Take(object);
    RemoveAll();
    m_objects = std::move(copy);
    return *this;
  }
  CIObjectArray& operator=(CIObjectArray&& other) noexcept {
    std::swap(m_objects, other.m_objects);
    return *this;
  }

  int GetCount() const { return m_objects.GetCount(); }
  T* GetAt(int index) const { return m_objects.GetAt(index); }
  T* operator[](int index) const { return m_objects.GetAt(index); }
  T* const* begin() const { return m_objects.begin(); }
  T* const* end() const { return m_objects.end(); }
  int Add(T* object) {
    int index = m_objects.Add(object);
    Take(object);
    return index;
  }
  void SetAt(int index, T* object) {
    if (index < 0 || index >= GetCount()) return;
    Take(object);
    Drop(std::exchange(m_objects[index], object));
  }
  void InsertEmpty(int index) { m_objects.InsertAt(index); }
  void RemoveAt(int index) {
    T* object = m_objects.GetAt(index);
    m_objects.RemoveAt(index);
    Drop(object);
  }
  void SetSize(int count) {
    count = std::max(count, 0);
    while (GetCount() > count) RemoveAt(GetCount() - 1);
    m_objects.SetSize(count);
  }
  void RemoveAll() {
    SetSize(0);
    m_objects.RemoveAll();
  }

private:
  static void Take(T* object) {
    if (!IsNull(object)) object->AddRef();
  }
  static void Drop(T* object) {
    if (!IsNull(object)) object->Release();
  }

  CArray<T*> m_objects;
};

// An array of counted objects, named by the type of its elements, a pointer: CObjectArray<CNode*>.
template <class Pointer>
using CObjectArray = CIObjectArray<std::remove_pointer_t<Pointer>>;

}  // namespace BSE
