#include "bse/file/file_stream.h"

#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "bse/memory_watch.h"
#include "bse/system/system_call.h"
#include "bse/system/trace.h"
#include "bse/text/string.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <algorithm>
#include <cerrno>

namespace BSE {
namespace {

// Flags for open(2), -1 for modes that don't exist.
int GetOpenFlags(int mode) {
  switch (mode) {
    case CFileStream::ForReading:
      return O_RDONLY;
    case CFileStream::ForWriting:
    case CFileStream::ForLog:
    case CFileStream::Temporary:
      return O_RDWR | O_CREAT | O_TRUNC;
    case CFileStream::ForUpdate:
      return O_RDWR;
    case CFileStream::ForAppending:
      return O_RDWR | O_CREAT | O_APPEND;
    case CFileStream::ForOutput:
      return O_RDWR | O_CREAT;
    default:
      return -1;
  }
}

int GetStandardDescriptor(int mode) {
  switch (mode) {
    case CFileStream::ForReading:
      return STDIN_FILENO;
    case CFileStream::ForWriting:
      return STDOUT_FILENO;
    case CFileStream::ForLog:
      return STDERR_FILENO;
    default:
      return -1;
  }
}

void ReportOpenError(int number, const char* path, IErrorContext* context) {
  const std::string shown = WithoutUserInfo(path);
  auto error = new CFileError(number, shown.c_str());
  if (CTracer::IsEnabled()) {
    WChar message[256] = {};
    error->GetMessage(message, std::size(message));
    Trace("E", "File Stream", "Error %d while opening file '%s': %S", number, shown.c_str(), message);
  }
  ReportFileError(context, error);
}

bool GetStatus(int descriptor, struct stat& status) { return descriptor != -1 && fstat(descriptor, &status) == 0; }

}  // namespace

CFileStream::CFileStream(const char* path, int mode, IErrorContext* context) : m_path(path, context), m_mode(mode) {
  if (!m_path.HasPath()) {
    m_descriptor = GetStandardDescriptor(mode);
    SetLastError(nullptr);
    return;
  }
  int flags = GetOpenFlags(mode);
  if (flags == -1) {
    SetLastError(new CErrnoError(EINVAL));
    return;
  }
  m_descriptor = Uninterrupted([&] { return open(m_path.GetPath(), flags | O_CLOEXEC, 0664); });
  if (m_descriptor == -1 && errno == EACCES && mode == ForOutput)  // a device or file that may only be written
    m_descriptor = open(m_path.GetPath(), O_WRONLY | O_CLOEXEC);
  if (m_descriptor == -1) {
    CMemoryWatch::NoteFailure(errno);
    ReportOpenError(errno, path, context);
    return;
  }
  struct stat status;
  m_isRegular = GetStatus(m_descriptor, status) && S_ISREG(status.st_mode);
  if (m_isRegular && mode == ForReading) m_openLength = status.st_size;
  SetLastError(nullptr);
}

CFileStream::CFileStream(int descriptor, int mode, bool isRegular)
    : m_descriptor(descriptor), m_mode(mode), m_isRegular(isRegular) {
  if (m_isRegular) m_position = std::max<int64_t>(0, lseek(descriptor, 0, SEEK_CUR));
}

CFileStream::~CFileStream() { (void)Close(); }

bool CFileStream::Close() {
  int descriptor = std::exchange(m_descriptor, -1);
  int number = m_writeError;
  if (descriptor > STDERR_FILENO && !m_owner) {
    // The descriptor is gone even when close fails.
    if (close(descriptor) != 0 && number == 0 && errno != EINTR) number = errno;
    if (m_mode == Temporary && m_path.HasPath()) unlink(m_path.GetPath());
  }
  m_writeError = 0;
  return number == 0 || Fail(number);
}

bool CFileStream::Finish() { return m_writeError == 0 || Fail(m_writeError); }

void CFileStream::Reserve(int64_t position, int64_t count) {
  constexpr int64_t Worthwhile = 256 << 10;
  // Where this fails, the writing finds its own room or reports that there is none.
  if (m_isRegular && count >= Worthwhile) fallocate(m_descriptor, FALLOC_FL_KEEP_SIZE, position, count);
}

bool CFileStream::Truncate(int64_t length) {
  // Some file systems write a file out at once when it is closed after having been cut, even by nothing.
  if (!m_isRegular || GetLength() == length) return true;
  if (Uninterrupted([&] { return ftruncate(m_descriptor, length); }) != 0) return Fail(errno);
  return true;
}

bool CFileStream::IsSameFile(const CFileStream& other) const {
  struct stat own, others;
  return GetStatus(m_descriptor, own) && GetStatus(other.m_descriptor, others) && own.st_dev == others.st_dev &&
         own.st_ino == others.st_ino;
}

int64_t CFileStream::GetLength() {
  if (m_openLength >= 0) return m_openLength;
  struct stat status;
  if (!GetStatus(m_descriptor, status) || S_ISDIR(status.st_mode)) return -1;  // the "end" of a directory is no size
  if (m_isRegular) return status.st_size;
  int64_t position = lseek(m_descriptor, 0, SEEK_CUR);
  if (position < 0) return -1;
  int64_t length = lseek(m_descriptor, 0, SEEK_END);
  lseek(m_descriptor, position, SEEK_SET);
  return length;
}

bool CFileStream::Rewind() {
  m_position = 0;
  return m_isRegular || lseek(m_descriptor, 0, SEEK_SET) == 0;
}

bool CFileStream::Skip(int64_t count) {
  if (!m_isRegular) return lseek(m_descriptor, count, SEEK_CUR) >= 0;
  int64_t target;
  if (__builtin_add_overflow(m_position, count, &target) || target < 0) return false;
  m_position = target;
  return true;
}

int64_t CFileStream::Tell() { return m_isRegular ? m_position : lseek(m_descriptor, 0, SEEK_CUR); }

bool CFileStream::Seek(int64_t position) {
  if (m_isRegular) {
    if (position < 0) return Fail(EINVAL);
    m_position = position;
  } else if (lseek(m_descriptor, position, SEEK_SET) < 0) {
    return Fail(errno);
  }
  SetLastError(nullptr);
  return true;
}

size_t CFileStream::ReadRaw(unsigned char* buffer, size_t count) {
  if (!buffer || count == 0) return 0;
  ssize_t read = Uninterrupted([&] {
    return m_isRegular ? pread(m_descriptor, buffer, count, m_position) : ::read(m_descriptor, buffer, count);
  });
  if (read < 0) {
    Fail(errno);
    return ReadError;
  }
  if (read == 0 && m_position < m_openLength) {
    ReportFileError(m_path.GetErrorContext(), new CError(Code::CannotRead));
    return ReadError;
  }
  m_position += read;
  SetLastError(nullptr);
  return read;
}

size_t CFileStream::Read(unsigned char* buffer, size_t count) { return ZeroOnError(ReadRaw(buffer, count)); }

size_t CFileStream::Write(const unsigned char* buffer, size_t count) {
  if (!buffer || count == 0) return 0;
  ssize_t written = Uninterrupted([&] {
    return m_isRegular ? pwrite(m_descriptor, buffer, count, m_position) : write(m_descriptor, buffer, count);
  });
  if (written < 0) {
    if (m_writeError == 0) m_writeError = errno;
    Fail(errno);
    return 0;
  }
  m_position = m_mode == ForAppending ? GetLength() : m_position + written;
  SetLastError(nullptr);
  return written;
}

CFileStream::CFileStream(CFileStream& owner, SDuplicate)
    : m_path(owner.m_path),
      m_descriptor(owner.m_descriptor),
      m_mode(owner.m_mode),
      m_isRegular(owner.m_isRegular),
      m_openLength(owner.m_openLength),
      m_owner(&owner) {}

IStream* CFileStream::Duplicate() { return new CFileStream(m_owner ? *m_owner : *this, SDuplicate()); }

// Reports a failed system call. Always false.
bool CFileStream::Fail(int number) {
  ReportFileError(m_path.GetErrorContext(), new CErrnoError(number));
  return false;
}

CTempFileStream::CTempFileStream() : CDelegateFilter(nullptr) {
  char path[TempPathSize];
  int descriptor = CreateTempFile(path, sizeof path, nullptr, "qzv");
  if (descriptor == -1) {
    CMemoryWatch::NoteFailure(errno);
    SetLastError(new CErrnoError(errno));
    Trace("E", "File Stream", "Failed to create temporary file.");
    return;
  }
  unlink(path);  // the descriptor keeps the data
  m_stream = new CFileStream(descriptor, CFileStream::ForUpdate, true);
}

}  // namespace BSE
