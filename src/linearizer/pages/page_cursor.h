// Finds the pages of a PDFInput by their index. It remembers its way down the tree, so the next page is a single step.
#pragma once

#include <unordered_set>
#include <vector>

#include "linearizer/pages/page.h"

class PDPageCursor {
public:
  explicit PDPageCursor(PDFInput& input) : m_input(input) {}

  // Null when there is no such page. Where that is the fault of the file, the input has an error.
  PDPage* MoveTo(int64_t index);
  void Reset();

private:
  struct Level {
    int64_t node;
    std::vector<int64_t> kids;
    size_t next = 0;
  };

  bool Restart(int64_t index);
  void Enter(PDPage& node);
  PDPage* Advance(int64_t index, bool trustsCounts);

  PDFInput& m_input;
  std::vector<Level> m_path;
  std::unordered_set<int64_t> m_entered;
  int64_t m_passed = 0;  // pages, the one found last included
};
