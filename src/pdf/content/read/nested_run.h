// Forms, patterns, soft masks and glyphs are interpreted within each other; this keeps that within the stack.
#pragma once

#include "bse/system/trace.h"
#include "bse/work_limit.h"

namespace PDF {

// Lives while one content stream is interpreted. False: the content is to be left out.
class CNestedRun {
public:
  CNestedRun() : m_mayRun(++s_depth <= MaxDepth && Spend(GetStartWork())) {
    if (s_depth <= MaxDepth) return;
    BSE::Trace("E", "PDF Content Parser", "Content is nested too deeply.");
    BSE::CWorkLimit::NoteLoss();
  }
  ~CNestedRun() { --s_depth; }
  CNestedRun(const CNestedRun&) = delete;
  CNestedRun& operator=(const CNestedRun&) = delete;

  explicit operator bool() const { return m_mayRun; }

  // False when the present run is to end. The outermost one goes on after something within it has used up the work.
  static bool Spend(int64_t work) {
    return BSE::CWorkLimit::Spend(work) || (s_depth == 1 && BSE::CWorkLimit::UseReserve());
  }

private:
  static constexpr int MaxDepth = 50;

  // Honest pages have many runs only near the top; forms that each show the next one twice have them at the bottom.
  static int GetStartWork() {
    constexpr int ShallowWork = 2500;
    return ShallowWork + s_depth * s_depth * s_depth;
  }

  static inline thread_local int s_depth = 0;
  const bool m_mayRun;
};

}  // namespace PDF
