// Keeps content that calls other content (forms, patterns, soft masks, Type 3 glyphs) from going on for ever.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "bse/limits.h"

namespace PDF {

class CContentNesting {
public:
  void BeginPage() { m_work = 0; }

  // One run of a piece of content. False when it lies too deep, and once a page has had too many: a few forms that each
  // call the next one twice ask for more runs than there is time in the world. Deep runs weigh more, as honest pages
  // have millions of them only near the top.
  class CRun {
  public:
    explicit CRun(CContentNesting& nesting) : m_nesting(nesting), m_level(nesting.m_depth) {
      nesting.m_work += nesting.m_depth * nesting.m_depth;
    }
    explicit operator bool() const { return m_level && (m_nesting.m_work <= kMostWork || m_nesting.m_depth == 1); }

  private:
    CContentNesting& m_nesting;
    BSE::CNesting m_level;
  };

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
  static constexpr int64_t kMostWork = 30'000'000;

  int m_depth = 0;
  int64_t m_work = 0;
  std::vector<std::pair<const void*, unsigned>> m_inProgress;
};

}  // namespace PDF
