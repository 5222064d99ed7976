/*
 * Appends trace messages as CSV records to a file that several processes may share. A call of
 * Trace formats its message, then WriteRecord opens the file, locks it, writes one line and closes
 * it again, all while the process holds the lock of the one SOutput. Whether anything is written
 * depends on s_state, which leaves Unknown through Start, Open or Close. CTraceBlock builds on
 * Trace and writes a pair of records around a scope.
 */
#include "bse/trace.h"

#include "bse/convert.h"
#include "bse/lock.h"
#include "bse/print_directive.h"
#include "bse/string.h"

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

// Guarded by Lock. Never destroyed, so that the last objects of a process can still trace.
struct SOutput {
  CCriticalSection lock;
  std::string pattern;  // empty once the file could not be opened
  std::string product;
};

SOutput& GetOutput() {
  static SOutput* output = new SOutput;
  return *output;
}

tm GetLocalTime(timeval& now) {
  gettimeofday(&now, nullptr);
  tm parts;
  localtime_r(&now.tv_sec, &parts);
  return parts;
}

std::string FormatTime() {
  timeval now;
  tm parts = GetLocalTime(now);
  char text[64];
  size_t length = strftime(text, sizeof text, "%Y-%m-%d %H:%M:%S", &parts);
  // The offset from UTC is split in minutes without its sign, as division would otherwise give
  // both parts one: -12600 seconds are -210 minutes, written as -03:30.
  long zone = parts.tm_gmtoff / 60, distance = labs(zone);
  length += snprintf(text + length, sizeof text - length, ".%03ld", now.tv_usec / 1000);
  if (zone == 0)
    snprintf(text + length, sizeof text - length, "Z");
  else
    snprintf(text + length, sizeof text - length, "%c%02ld:%02ld", zone < 0 ? '-' : '+', distance / 60, distance % 60);
  return text;
}

// Puts today's local date in place of the first "%s", so that a new file begins with each day. The
// pattern is searched, not used as a format, and other percent signs stay as they are.
std::string GetFileName(const std::string& pattern) {
  std::string name = pattern;
  size_t place = name.find("%s");
  if (place == std::string::npos) return name;
  timeval now;
  tm parts = GetLocalTime(now);
  char date[32];
  strftime(date, sizeof date, "%Y-%m-%d", &parts);
  return name.replace(place, 2, date);
}

std::string FormatMessage(const char* format, va_list list) {
  std::string message;
  CFormatArguments arguments(list);
  auto appendWide = [&message](const WChar* text) {
    if (text) message += WideToUtf8({text, StrLen(text)}).GetData();
  };
  // Ends soon after the text has passed 1023 bytes. A single argument can still add far more, so
  // the rest is cut off after the loop.
  while (*format && message.size() <= LongestMessage) {
    if (*format == '\\') {
      message += static_cast<char>(ReadEscape(format));
    } else if (*format != '%') {
      message += *format++;
    } else {
      SDirective directive = ReadDirective(format);
      char number[NumberRoom];
      if (directive.letter == '%')
        message += '%';
      else if (directive.letter == 'c' || directive.letter == 'C')
        message += static_cast<char>(va_arg(arguments.list, int));
      else if (directive.letter == 'S')
        appendWide(va_arg(arguments.list, const WChar*));
      else if (directive.letter == 's') {
        const char* text = va_arg(arguments.list, const char*);
        // Narrow text is taken to be in the locale's encoding and goes through wide characters to
        // become UTF-8.
        CWString wide = text ? ToWide(text) : CWString();
        if (wide.IsEmpty())
          message += text ? text : "";  // not valid in the locale: the bytes
        else
          appendWide(wide);
      } else if (const char* text = FormatNumber(directive, arguments, number))
        message += text;
      else
        WriteUnknown(directive, arguments, [&message](char c) { message += c; });
    }
  }
  if (message.size() > LongestMessage) message.resize(LongestMessage);
  return message;
}

// Locks the whole file against other processes.
bool LockFile(int descriptor, short type) {
  // With start and length left at zero the lock reaches to the end of the file, however far it
  // grows.
  struct flock lock = {};
  lock.l_type = type;
  lock.l_whence = SEEK_SET;
  int result;
  do result = fcntl(descriptor, F_SETLKW, &lock);
  while (result == -1 && errno == EINTR);
  return result != -1;
}

bool WriteAll(int descriptor, const std::string& text) {
  for (size_t done = 0; done < text.size();) {
    ssize_t written = write(descriptor, text.data() + done, text.size() - done);
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    done += written;
  }
  return true;
}

// Appends a record. The file is opened anew each time: others may have moved or deleted it.
bool WriteRecord(SOutput& output, const char* level, const char* component, const std::string& message) {
  if (output.pattern.empty()) return false;
  int descriptor = open(GetFileName(output.pattern).c_str(), O_RDWR | O_CREAT | O_APPEND | O_SYNC | O_CLOEXEC, 0600);
  if (descriptor == -1) {
    fputs("Failed to open trace file.\n", stderr);
    // Without a pattern later records give up at once, so the message about the file appears once
    // and not for each record. Another call of Open sets a new one.
    output.pattern.clear();
    return false;
  }
  if (!LockFile(descriptor, F_WRLCK)) fputs("Failed to get lock on trace file.\n", stderr);

  char start[512];
  snprintf(start, sizeof start, "%s,%d,%d,%s,%s,%s,\"", FormatTime().c_str(), getpid(),
           static_cast<int>(pthread_self()), level, output.product.c_str(), component);
  // The header goes into an empty file only. The size must be asked under the lock, or two
  // processes could both find the file empty.
  std::string record = lseek(descriptor, 0, SEEK_END) < 1 ? Header : "";
  record += start;
  for (char c : message) {
    // Line feeds are left out to keep a record on one line, and quotes are doubled as CSV wants
    // it: say "x" becomes say ""x"".
    if (c == '\n') continue;
    if (c == '"') record += '"';
    record += c;
  }
  record += "\"\n";
  if (!WriteAll(descriptor, record)) fputs("Failed to write trace message.\n", stderr);
  if (!LockFile(descriptor, F_UNLCK)) fputs("Failed to free lock on trace file.\n", stderr);
  close(descriptor);
  return true;
}

}  // namespace

constinit std::atomic<int> CTracer::s_state = Unknown;

// Reads the environment once, on the first call that finds the state Unknown. The state is looked
// at again under the lock, since another thread may have settled it meanwhile. After an earlier
// Open or Close the variable is not consulted.
bool CTracer::Start() {
  if (s_state == Unknown) {
    CMonitor monitor(&GetOutput().lock);
    if (s_state == Unknown) {
      s_state = Off;
      if (const char* pattern = getenv("PDF_TRACE_OUTPUT")) {
        fputs("Environment variable PDF_TRACE_OUTPUT is set.\n", stderr);
        // Open takes the same lock again while it is held here, so the lock has to be one that its
        // thread can enter twice.
        Open(pattern);
      }
    }
  }
  return s_state == On;
}

// A null or empty pattern turns tracing off. The file itself is opened with the first record.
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
  output.product.assign(name ? name : "", strnlen(name ? name : "", LongestProduct));
}

// True when tracing is off, since nothing was to be done. Exceptions end here, so that tracing
// can't break its caller and va_end is reached in any case.
bool CTracer::Trace(const char* level, const char* component, const char* format, ...) {
  if (!IsEnabled()) return true;
  bool isDone = false;
  va_list arguments;
  va_start(arguments, format);
  try {
    SOutput& output = GetOutput();
    CMonitor monitor(&output.lock);
    isDone = WriteRecord(output, level, component, FormatMessage(format, arguments));
  } catch (...) {
    fputs("Failed to write trace message.\n", stderr);
  }
  va_end(arguments);
  return isDone;
}

CTraceBlock::CTraceBlock(const char* component, const char* format, ...) : m_component(component) {
  if (!CTracer::IsEnabled()) return;
  va_list arguments;
  va_start(arguments, format);
  // After a failure vasprintf leaves the pointer undefined, and the destructor would free it.
  if (vasprintf(&m_message, format, arguments) <= 0) m_message = nullptr;
  va_end(arguments);
  // The finished text is passed as an argument and not as the format, or percent signs in it would
  // be read as directives. It is kept for the record at the end, which therefore shows the same
  // values.
  if (m_message) Trace("I", m_component, "Begin %s", m_message);
}

CTraceBlock::~CTraceBlock() {
  if (m_message) Trace("I", m_component, "End %s", m_message);
  free(m_message);
}

}  // namespace BSE
