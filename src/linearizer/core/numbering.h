// The numbers of a file that is being written. They are handed out from PDOutputBase on and printed without it, which
// tells them from the numbers of input files. Those are mapped to output numbers, in a section for each input.
#pragma once

#include "linearizer/core/arrays.h"

inline constexpr int64_t PDOutputBase = 10'000'000;

class PDNumbering {
public:
  int64_t NewNumber();  // released ones first
  void Release(int64_t number) { m_released.push_back(number); }
  int64_t GetNext() const { return m_next; }  // as it will be printed

  // Output numbers stay as they are; what can be no object's number gives 0.
  int64_t Map(int64_t number, int section);
  int64_t Find(int64_t number, int section) const;  // the same, but 0 in place of a new number
  void Forget(int64_t number, int section);

  int NewSection();
  void FreeSection(int section);

private:
  bool HasSection(int section) const { return section >= 0 && section < std::ssize(m_sections); }

  int64_t m_next = 1;
  std::vector<int64_t> m_released;
  std::vector<PDNumberTable<int64_t>> m_sections = std::vector<PDNumberTable<int64_t>>(1);
};
