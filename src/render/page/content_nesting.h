// Keeps content that calls other content (forms, patterns, soft masks, Type 3 glyphs) from calling itself.
#pragma once

#include <algorithm>
#include <utility>
#include <vector>

namespace PDF {

class CContentNesting {
public:
  // Marks something (or one of its parts) as being drawn. False when it was so already: it is part of itself.
  class CInProgress {
  public:
    CInProgress(CContentNesting& nesting, const void* thing, unsigned part = 0)
        : m_marks(nesting.m_inProgress), m_isFirst(std::ranges::find(m_marks, SMark(thing, part)) == m_marks.end()) {
      m_marks.emplace_back(thing, part);
    }
    ~CInProgress() { m_marks.pop_back(); }
    CInProgress(const CInProgress&) = delete;
    CInProgress& operator=(const CInProgress&) = delete;

    explicit operator bool() const { return m_isFirst; }

  private:
    using SMark = std::pair<const void*, unsigned>;
    std::vector<SMark>& m_marks;
    bool m_isFirst;
  };

private:
  std::vector<std::pair<const void*, unsigned>> m_inProgress;
};

}  // namespace PDF
