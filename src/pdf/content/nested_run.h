// Forms, patterns, soft masks and glyphs are interpreted within each other; this keeps that within bounds.
//
// The depth is limited for the sake of the stack. The work is limited because forms that draw the next form twice
// double it with each level: a run counts the more the deeper it lies, so that a map may place its symbols a million
// times.
#pragma once

#include <cstdint>

#include "bse/trace.h"

namespace PDF {

// Lives while one content stream is interpreted. False: the content is to be left out.
class CNestedRun {
public:
  CNestedRun() {
    s_work = s_depth == 0 ? 0 : s_work + int64_t(s_depth) * s_depth * s_depth;
    ++s_depth;
    if (!*this) BSE::Trace("E", "PDF Content Parser", "Content is nested too deeply.");
  }
  ~CNestedRun() { --s_depth; }
  CNestedRun(const CNestedRun&) = delete;
  CNestedRun& operator=(const CNestedRun&) = delete;

  // What the page itself draws goes on even when something deep inside it has used up the work.
  explicit operator bool() const { return s_depth <= MaxDepth && (s_work <= MaxWork || s_depth <= 2); }

private:
  static constexpr int MaxDepth = 50;
  static constexpr int64_t MaxWork = 100'000'000;

  static inline thread_local int s_depth = 0;
  static inline thread_local int64_t s_work = 0;  // since the outermost run began
};

}  // namespace PDF
