/*
 * Formats messages and appends them as records to a file that processes can share. While the state
 * is unknown, a query goes to Start, which reads the environment and lets Open choose between on
 * and off. CTracer::Trace formats first and takes the lock of the one SOutput only for
 * WriteRecord, which opens, locks, extends and closes the file. CTraceBlock formats its text once
 * and traces it at both ends of a scope.
 */
#include "bse/system/trace.h"

#include "bse/system/lock.h"
#include "bse/system/system_call.h"
#include "bse/text/date.h"
#include "bse/text/print_directive.h"
#include "bse/text/string.h"

#include <fcntl.h>
#include <pthread.h>
#include <sys/time.h>
#include <unistd.h>
#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <string>

namespace BSE {
namespace {

constexpr size_t LongestMessage = 1023, LongestProduct = 255;
constexpr char Header[] = "Time,Process,Thread,Severity,Product,Component,Message\n";

// Guarded by its lock. Never destroyed, so that the last objects of a process can still trace.
struct SOutput {
  // Must allow a second lock by the same thread: Start holds it while Open takes it again.
  CCriticalSection lock;
  std::string pattern;  // empty once the file could not be opened
  std::string product;
};

SOutput& GetOutput() {
  static SOutput* output = new SOutput;
  return *output;
}

// "YYYY-MM-DD HH:mm:SS.mmm+HH:mm", in local time.
std::string FormatNow() {
  timeval now;
  gettimeofday(&now, nullptr);
  const int64_t seconds = now.tv_sec;
  CDate date;
  date.SetFromTime(&seconds);
  date.millisecond = static_cast<int16_t>(now.tv_usec / 1000);
  date.flags |= CDate::Millisecond;
  char text[64];
  date.Format(text, sizeof text, eDateFormatLog);
  return text;
}

// Only the first "%s" is replaced, by the part of the time before the space: "t-%s.csv" becomes
// "t-YYYY-MM-DD.csv". Other directives stay as they are.
std::string GetFileName(std::string pattern, const std::string& time) {
  const size_t place = pattern.find("%s");
  return place == std::string::npos ? pattern : pattern.replace(place, 2, time.substr(0, time.find(' ')));
}

std::string ToUtf8(const WChar* text) { return WideToUtf8({text, StrLen(text)}).GetData(); }

// What is not valid in the locale's encoding stays as it is.
std::string ToUtf8(const char* text) {
  // A failed conversion shows as an empty result for a text that is there. Testing the pointer too
  // keeps a null from being made into a std::string.
  const CWString wide = ToWide(text);
  return text && wide.IsEmpty() ? text : ToUtf8(wide.GetData());
}

std::string FormatMessage(const char* format, va_list list) {
  std::string message;
  WriteFormatted(
      format, list, EBackslash::Escapes, [&message](char c) { message += c; },
      [&message](const SDirective& directive, CFormatArguments& arguments) {
        // A char passed through an ellipsis arrives as an int and must be read as one.
        if (directive.IsCharacter())
          message += static_cast<char>(va_arg(arguments.list, int));
        else if (directive.letter == 'S')
          message += ToUtf8(va_arg(arguments.list, const WChar*));
        else
          message += ToUtf8(va_arg(arguments.list, const char*));
      });
  // The limit counts bytes before Quote doubles the quotation marks, so the column can reach 2 *
  // 1023 + 2 = 2048 bytes.
  if (message.size() > LongestMessage) message.resize(LongestMessage);
  return message;
}

// As the last column of a record: within quotes, on one line.
std::string Quote(const std::string& message) {
  // A quotation mark is doubled, as CSV wants it: a"b becomes "a""b". Line feeds are dropped.
  std::string quoted = "\"";
  for (char c : message) {
    if (c == '"') quoted += '"';
    if (c != '\n') quoted += c;
  }
  return quoted + '"';
}

// Locks the whole file against other processes.
bool LockFile(int descriptor, short type) {
  // The zeroed start and length cover the file from its first byte to its end, however far it
  // grows. Such locks belong to the process, so they don't keep its own threads apart; the lock of
  // SOutput does that.
  struct flock lock = {};
  lock.l_type = type;
  lock.l_whence = SEEK_SET;
  return Uninterrupted([&] { return fcntl(descriptor, F_SETLKW, &lock); }) != -1;
}

bool WriteAll(int descriptor, std::string_view text) {
  // write may take only a part of the text, so the rest is offered again.
  for (size_t done = 0; done < text.size();) {
    ssize_t written = Uninterrupted([&] { return write(descriptor, text.data() + done, text.size() - done); });
    if (written <= 0) return false;
    done += written;
  }
  return true;
}

// Appends a record. The file is opened anew each time: others may have moved or deleted it.
bool WriteRecord(SOutput& output, const char* level, const char* component, const std::string& message) {
  if (output.pattern.empty()) return false;
  const std::string time = FormatNow();
  const std::string record = time + ',' + std::to_string(getpid()) + ',' +
                             std::to_string(static_cast<int>(pthread_self())) + ',' + level + ',' + output.product +
                             ',' + component + ',' + Quote(message) + '\n';
  // With O_APPEND each write goes to the current end, also after another process has extended the
  // file. The mode lets only the owner read a new file.
  const int descriptor =
      open(GetFileName(output.pattern, time).c_str(), O_RDWR | O_CREAT | O_APPEND | O_SYNC | O_CLOEXEC, 0600);
  if (descriptor == -1) {
    fputs("Failed to open trace file.\n", stderr);
    // Stops further attempts, so the complaint appears once. The state stays On, and later records
    // fail at the test at the top.
    output.pattern.clear();
    return false;
  }
  // A failed lock is reported, but the record is still written.
  if (!LockFile(descriptor, F_WRLCK)) fputs("Failed to get lock on trace file.\n", stderr);
  // The size is read under the file lock, so that of several processes that find the file empty
  // only the first writes the header.
  const bool isNew = lseek(descriptor, 0, SEEK_END) < 1;
  if ((isNew && !WriteAll(descriptor, Header)) || !WriteAll(descriptor, record))
    fputs("Failed to write trace message.\n", stderr);
  if (!LockFile(descriptor, F_UNLCK)) fputs("Failed to free lock on trace file.\n", stderr);
  close(descriptor);
  return true;
}

}  // namespace

// Initialized at compile time, so constructors of static objects can trace already.
constinit std::atomic<int> CTracer::s_state = Unknown;

bool CTracer::Start() {
  if (s_state == Unknown) {
    CMonitor monitor(&GetOutput().lock);
    // Tested again under the lock, so that only one of several first callers reads the
    // environment.
    if (s_state == Unknown) {
      const char* pattern = getenv("PDF_TRACE_OUTPUT");
      if (pattern) fputs("Environment variable PDF_TRACE_OUTPUT is set.\n", stderr);
      Open(pattern);
    }
  }
  return s_state == On;
}

// Only stores the pattern; the file is opened by the first record. A null or empty pattern leaves
// the state Off.
void CTracer::Open(const char* pattern) {
  SOutput& output = GetOutput();
  CMonitor monitor(&output.lock);
  output.pattern = pattern ? pattern : "";
  if (!output.pattern.empty()) fprintf(stderr, "Writing tracing messages to file %s.\n", pattern);
  s_state = output.pattern.empty() ? Off : On;
}

void CTracer::Close() {
  SOutput& output = GetOutput();
  CMonitor monitor(&output.lock);
  output.pattern.clear();
  s_state = Off;
}

void CTracer::SetProduct(const char* name) {
  SOutput& output = GetOutput();
  CMonitor monitor(&output.lock);
  // strnlen reads no further than the limit, so a longer name is cut to 255 bytes.
  output.product.assign(name ? name : "", strnlen(name ? name : "", LongestProduct));
}

bool CTracer::Trace(const char* level, const char* component, const char* format, ...) {
  if (!IsEnabled()) return true;
  // Saved before formatting and file access, which may change errno, since callers often trace a
  // failure before they look at its number.
  const int callersErrno = errno;
  bool isDone = true;
  std::string message;
  va_list arguments;
  va_start(arguments, format);
  try {
    message = FormatMessage(format, arguments);
  } catch (...) {
    isDone = false;
  }
  va_end(arguments);
  try {
    SOutput& output = GetOutput();
    CMonitor monitor(&output.lock);
    // When formatting has thrown, a fixed text is recorded instead, and the result stays false
    // even if that is written.
    isDone &= WriteRecord(output, level, component, isDone ? message : "Exception while formatting trace message.");
  } catch (...) {
    fputs("Failed to write trace message.\n", stderr);
    isDone = false;
  }
  errno = callersErrno;
  return isDone;
}

// The component is kept as a pointer and must outlive the block. The message stays null when
// tracing is off now, so the destructor then writes no "End" even if tracing has begun meanwhile.
CTraceBlock::CTraceBlock(const char* component, const char* format, ...) : m_component(component) {
  if (!CTracer::IsEnabled()) return;
  va_list arguments;
  va_start(arguments, format);
  // vasprintf leaves the pointer undefined when it fails, and the destructor frees it.
  if (vasprintf(&m_message, format, arguments) < 0) m_message = nullptr;
  va_end(arguments);
  // The message goes in as an argument, so its backslashes and percent signs aren't interpreted
  // again.
  if (m_message && *m_message) Trace("I", m_component, "Begin %s", m_message);
}

CTraceBlock::~CTraceBlock() {
  if (m_message && *m_message) Trace("I", m_component, "End %s", m_message);
  free(m_message);
}

}  // namespace BSE
