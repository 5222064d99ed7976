// Where a PDFile gets and puts its bytes: a file on disk, memory, or whatever derives from PDFIO.
#pragma once

#include <cerrno>
#include <cstdint>
#include <cstdio>
#include <string_view>

#include "linearizer/core/string.h"

class PDFIO {
public:
  PDFIO() = default;
  PDFIO(const PDFIO&) = delete;
  PDFIO& operator=(const PDFIO&) = delete;
  virtual ~PDFIO() = default;

  // These answer 0 or the system's error number. Output is complete only when Close has answered 0.
  virtual int OpenWrite(const char* path) { return ENOTSUP; }
  virtual int OpenRead(const char* path) { return ENOTSUP; }
  virtual int Close() { return 0; }
  virtual void UseStdout() {}

  // The number of bytes moved.
  virtual int64_t Read(char* buffer, int64_t count) = 0;
  virtual int64_t Write(const char* bytes, int64_t count) = 0;
  virtual int GetChar();  // EOF at the end
  virtual void Flush() {}

  virtual bool AtEnd() = 0;
  virtual int64_t Tell() = 0;
  virtual int Seek(int64_t offset, int origin = SEEK_SET) = 0;  // 0, or -1

  // All bytes, where they lie in memory in one piece.
  virtual std::string_view GetMemory() const { return {}; }
};

class PDF_STDIO final : public PDFIO {
public:
  ~PDF_STDIO() override { Close(); }

  int OpenWrite(const char* path) override { return Open(path, "w+be"); }
  int OpenRead(const char* path) override { return Open(path, "rbe"); }
  int Open(const char* path, const char* mode);
  int Close() override;
  void UseStdout() override;
  int64_t Read(char* buffer, int64_t count) override;
  int64_t Write(const char* bytes, int64_t count) override;
  void Flush() override;
  bool AtEnd() override { return !m_stream || feof(m_stream); }
  int64_t Tell() override { return m_stream ? ftello(m_stream) : -1; }
  int Seek(int64_t offset, int origin = SEEK_SET) override { return m_stream ? fseeko(m_stream, offset, origin) : -1; }

private:
  FILE* m_stream = nullptr;
};

// Seeking beyond the end fails and leaves the position there.
class PDMemoryIO final : public PDFIO {
public:
  explicit PDMemoryIO(PDString bytes = {}) : m_owned(std::move(bytes)), m_bytes(m_owned) {}
  PDMemoryIO(const void* borrowed, int64_t length) : m_bytes(static_cast<const char*>(borrowed), length) {}

  int64_t Read(char* buffer, int64_t count) override;
  int64_t Write(const char* bytes, int64_t count) override;  // nothing into borrowed bytes
  bool AtEnd() override { return m_position >= std::ssize(m_bytes); }
  int64_t Tell() override { return m_position; }
  int Seek(int64_t offset, int origin = SEEK_SET) override;
  std::string_view GetMemory() const override { return m_bytes; }

private:
  PDString m_owned;
  std::string_view m_bytes;
  int64_t m_position = 0;
};

// Plain files, read or written from front to back. Open and Close answer 0 or the system's error number.
class PDInputStream {
public:
  virtual ~PDInputStream() = default;
  virtual int64_t Read(char* buffer, int64_t count) = 0;
};

class PDOutputStream {
public:
  virtual ~PDOutputStream() = default;
  virtual int64_t Write(const char* bytes, int64_t count) = 0;
};

class PDFileInputStream final : public PDInputStream {
public:
  int Open(const char* path) { return m_file.OpenRead(path); }
  int Close() { return m_file.Close(); }
  int64_t Read(char* buffer, int64_t count) override { return m_file.Read(buffer, count); }

private:
  PDF_STDIO m_file;
};

class PDFileOutputStream final : public PDOutputStream {
public:
  int Open(const char* path) { return m_file.Open(path, "wbe"); }
  [[nodiscard]] int Close() { return m_file.Close(); }
  int64_t Write(const char* bytes, int64_t count) override { return m_file.Write(bytes, count); }

private:
  PDF_STDIO m_file;
};
