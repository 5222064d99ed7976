// Bounded queues of plain values, such as numbers and pointers. 0 stands for "no value" and is never stored.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

namespace BSE {

// First in, first out.
template <class T>
class CQueue {
  struct SNode {
    T value;
    SNode* next;
  };

public:
  using CPosition = const SNode*;  // null behind the tail

  explicit CQueue(size_t maxCount = SIZE_MAX) : m_maxCount(maxCount) {}
  virtual ~CQueue() {
    while (!IsEmpty()) RemoveHead();
  }
  CQueue(const CQueue&) = delete;
  CQueue& operator=(const CQueue&) = delete;

  // False when the queue is full, and for 0.
  bool AddTail(T value) { return Insert(m_tail ? m_tail->next : m_head, value); }
  bool AddHead(T value) { return Insert(m_head, value); }

  T GetHead() const { return GetAt(m_head); }
  T RemoveHead() {
    if (IsEmpty()) return T();
    const std::unique_ptr<SNode> node(std::exchange(m_head, m_head->next));
    if (--m_count == 0) m_tail = nullptr;
    return node->value;
  }

  bool IsEmpty() const { return !m_head; }
  size_t GetCount() const { return m_count; }
  void SetMaxCount(size_t count) { m_maxCount = count; }  // values beyond it stay

  CPosition GetHeadPosition() const { return m_head; }
  CPosition GetNext(CPosition position) const { return position ? position->next : nullptr; }
  T GetAt(CPosition position) const { return position ? position->value : T(); }

private:
  bool Insert(SNode*& link, T value) {
    if (value == T() || m_count >= m_maxCount) return false;
    link = new SNode{value, link};
    if (!link->next) m_tail = link;
    ++m_count;
    return true;
  }

  SNode* m_head = nullptr;
  SNode* m_tail = nullptr;
  size_t m_maxCount;
  size_t m_count = 0;
};

// The highest priority comes first, and within one the oldest value. Priorities are small numbers from 0 on.
template <class T>
class CPriorityQueue {
public:
  explicit CPriorityQueue(size_t maxCount = SIZE_MAX) : m_maxCount(maxCount) {}

  // False when the queue is full, for a negative priority, and for 0.
  bool Add(T value, int priority) {
    if (value == T() || priority < 0 || m_count >= m_maxCount) return false;
    if (size_t(priority) >= m_levels.size()) m_levels.resize(size_t(priority) + 1);
    auto& level = m_levels[priority];
    if (!level) level = std::make_unique<CQueue<T>>();
    level->AddTail(value);
    ++m_count;
    return true;
  }

  T GetHead() const { return IsEmpty() ? T() : m_levels[FindHighest()]->GetHead(); }
  T RemoveHead() {
    if (IsEmpty()) return T();
    m_levels.resize(FindHighest() + 1);
    const T value = m_levels.back()->RemoveHead();
    if (m_levels.back()->IsEmpty()) m_levels.back() = nullptr;
    --m_count;
    return value;
  }
  void RemoveAll() {
    m_levels.clear();
    m_count = 0;
  }

  bool IsEmpty() const { return m_count == 0; }
  size_t GetCount() const { return m_count; }
  size_t GetCountAt(int priority) const {
    return size_t(priority) < m_levels.size() && m_levels[priority] ? m_levels[priority]->GetCount() : 0;
  }
  void SetMaxCount(size_t count) { m_maxCount = count; }

private:
  // Of a queue that is not empty.
  int FindHighest() const {
    int priority = static_cast<int>(m_levels.size() - 1);
    while (GetCountAt(priority) == 0) --priority;
    return priority;
  }

  std::vector<std::unique_ptr<CQueue<T>>> m_levels;  // by priority; null without values
  size_t m_maxCount;
  size_t m_count = 0;
};

}  // namespace BSE
