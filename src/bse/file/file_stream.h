// Files as streams, unbuffered: each transfer is one system call. Wrap them in a buffered stream to parse or to write.
#pragma once

#include "bse/file/file.h"
#include "bse/stream/filter.h"
#include "bse/stream/stream.h"

namespace BSE {

class CFileStream : public CObject, public IStream {
public:
  enum EMode {
    ForReading = 1,    // an empty name: standard input. The length stays: a file that is cut short fails to read
    ForWriting = 2,    // creates or empties the file; an empty name: standard output
    ForUpdate = 3,     // the file must exist
    ForLog = 4,        // as ForWriting; an empty name: standard error
    ForAppending = 5,  // creates the file; all writes go to its end
    ForOutput = 6,     // creates the file or opens it as it is, to be cut by Truncate later
    Temporary = 8,     // as ForWriting; the file is removed with the stream
  };

  // A stream that could not be opened is invalid; the reason is reported and the thread's last error.
  CFileStream(const char* path, int mode, IErrorContext* context = nullptr);

  // Takes over an open descriptor.
  CFileStream(int descriptor, int mode, bool isRegular);
  ~CFileStream() override;

  bool IsValid() const override { return m_descriptor != -1; }
  int64_t GetLength() override;
  bool IsSeekable() override { return m_isRegular; }
  bool Rewind() override;
  bool Skip(int64_t count) override;  // any count, negative ones go back
  int64_t Tell() override;
  bool Seek(int64_t position) override;  // negative positions fail
  size_t GetBufferSize() override { return AnyBufferSize; }
  size_t Read(unsigned char* buffer, size_t count) override;
  size_t ReadRaw(unsigned char* buffer, size_t count) override;
  size_t Write(const unsigned char* buffer, size_t count) override;
  [[nodiscard]] bool Finish() override;  // false when any write has failed
  bool IsFile() override { return true; }
  const char* GetName() override { return m_path.GetPath(); }
  IStream* Duplicate() override;

  // Finish, and closes the file: some systems report a full disk only now. The stream is invalid afterwards.
  [[nodiscard]] bool Close();

  // Announces that `count` bytes will be written from `position` on. Room that is set aside in one piece makes the
  // writing a third cheaper. The length of the file stays as it is.
  void Reserve(int64_t position, int64_t count);

  // Cuts the file to the length.
  bool Truncate(int64_t length);

  // Whether both are the same file on disk, whatever their names.
  bool IsSameFile(const CFileStream& other) const;

private:
  struct SDuplicate {};
  CFileStream(CFileStream& owner, SDuplicate);

  bool Fail(int number);

  CFile m_path;
  int m_descriptor = -1;
  int m_mode;
  bool m_isRegular = false;
  int m_writeError = 0;             // errno of the first failed write
  int64_t m_position = 0;           // of regular files; others have the descriptor's
  int64_t m_openLength = -1;        // of regular files for reading
  CObjectPtr<CFileStream> m_owner;  // of the descriptor, in a duplicate
};

// A temporary file without a name. It vanishes with the stream, also when the process dies.
class CTempFileStream : public CDelegateFilter {
public:
  CTempFileStream();
  bool IsFile() override { return false; }
  const char* GetName() override { return nullptr; }
};

}  // namespace BSE
