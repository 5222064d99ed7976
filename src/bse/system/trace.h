// Diagnostic records in a comma-separated file, off unless PDF_TRACE_OUTPUT names one.
//
//   BSE::Trace("E", "HTTP", "Status %d of %s", status, name);
//
// Levels are "D" (debug), "I" (information) and "E" (error). The format is printf's with two differences: %S takes a
// UTF-16 text, and a backslash in the format starts an escape, so paths belong into the arguments. A "%s" in the name
// of the file becomes the date. Several processes may write into one file.
#pragma once

#include <atomic>
#include <type_traits>

namespace BSE {

class CTracer {
public:
  // One load when tracing is off. Test it before you build arguments that cost something.
  static bool IsEnabled() { return s_state.load(std::memory_order_relaxed) != Off && Start(); }

  // Writes a record. True also when tracing is off; never throws.
  static bool Trace(const char* level, const char* component, const char* format, ...);

  static void Open(const char* pattern);  // begins to write; null or empty does nothing
  static void Close();
  static void SetProduct(const char* name);  // the text of the column "Product", at most 255 bytes

private:
  enum EState { Unknown, Off, On };
  static bool Start();  // reads the environment on the first call

  static constinit std::atomic<int> s_state;
};

template <class... Args>
inline void Trace(const char* level, const char* component, const char* format, Args... args) {
  static_assert((std::is_scalar_v<Args> && ...), "a format takes numbers and pointers, no objects");
  if (CTracer::IsEnabled()) [[unlikely]]
    CTracer::Trace(level, component, format, args...);
}

// Traces "Begin ..." now and "End ..." when it goes out of scope. The format is that of the C library.
class CTraceBlock {
public:
  [[gnu::format(printf, 3, 4)]] CTraceBlock(const char* component, const char* format, ...);
  ~CTraceBlock();
  CTraceBlock(const CTraceBlock&) = delete;
  CTraceBlock& operator=(const CTraceBlock&) = delete;

private:
  const char* m_component;
  char* m_message = nullptr;
};

}  // namespace BSE
