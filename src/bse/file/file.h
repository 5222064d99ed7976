// A file name with the operations on the file system and on the text of paths.
//
// Paths are narrow, in the platform's encoding, with '/' between the parts. File-system calls answer false, 0 or an
// empty path on failure, report a CFileError to the context, and always leave their outcome as the thread's last error.
#pragma once

#include "bse/error.h"

#include <string>

struct stat;

namespace BSE {

class IErrorContext;

// A system error with the property "File".
class CFileError : public CErrnoError {
public:
  CFileError(int number, const char* path) : CErrnoError(number) { SetProperty("File", path); }
};

// Makes `error` the thread's last error and reports a copy to the context, if there is one.
void ReportFileError(IErrorContext* context, CContextError* error);

// A name as it may be shown: "https://user:password@host/x" without the user and the password.
std::string WithoutUserInfo(const char* name);

class CFile {
public:
  explicit CFile(IErrorContext* context = nullptr) : m_context(context) {}
  CFile(const char* path, IErrorContext* context = nullptr) : m_context(context) { SetPath(path); }
  CFile(const CFile& other, IErrorContext* context) : m_path(other.m_path), m_context(context) {}
  CFile(const CFile& directory, const char* name, IErrorContext* context = nullptr);
  CFile(const CFile& directory, const char* name1, const char* name2, IErrorContext* context = nullptr);
  CFile(const CFile& directory, const char* name1, const char* name2, const char* name3,
        IErrorContext* context = nullptr);
  CFile(const CFile&) = default;
  CFile& operator=(const CFile& other) {  // keeps its own context
    m_path = other.m_path;
    return *this;
  }
  virtual ~CFile() = default;

  void SetPath(const char* path);  // without a '/' at the end; null gives the empty path
  void SetPath(const char* path, size_t length);
  bool HasPath() const { return !m_path.empty(); }
  const char* GetPath() const { return m_path.empty() ? nullptr : m_path.c_str(); }  // null for the empty path
  IErrorContext* GetErrorContext() const { return m_context; }

  // Parts of the path, null when absent. A dot at the beginning of the name starts no extension.
  const char* GetFileName() const;
  const char* GetExtension() const;
  bool HasExtension(const char* extension, bool ignoreCase) const;

  void AddExtension(const char* extension);
  void RemoveExtension();
  void SetWithoutExtension(const CFile& other);
  void ChangeExtension(const char* extension);
  void SetToJoin(const CFile& directory, const char* name);
  void Append(const char* name);
  void Resolve(const char* path);  // an absolute path replaces this one, a relative one is followed from it
  void SetToParent(const CFile& other);
  void RemoveFileName() { SetToParent(*this); }
  void AddNamePrefix(const char* prefix);
  bool RemoveNamePrefix(const char* pattern);      // '?' matches any character
  void TruncateName(size_t length);                // keeps the extension
  const char* StripBase(const CFile& base) const;  // the path within `base`, null when it lies elsewhere
  void Abbreviate(char* buffer, size_t size) const;

  int64_t GetModificationTime() const;  // seconds since 1970, 0 on failure
  int64_t GetAccessTime() const;
  bool IsDirectory() const;
  bool Exists() const;
  bool Remove() const;  // a file or an empty directory
  bool RemoveDirectory() const;
  bool Rename(const CFile& target, bool overwrite) const;
  bool CreateDirectory(bool recursive) const;  // recursive: also what lies above; an existing directory is fine
  bool CreateParentDirectories() const;

  // Copies and trees (file_copy.cpp). A target that exists and is not to be overwritten gives EEXIST. No file is copied
  // onto itself and no tree into or over its own source: that gives EINVAL. The first failure ends the operation.
  bool Copy(const CFile& target, bool overwrite) const;
  bool CopyTree(const CFile& target, bool overwrite, bool merge) const;  // merge: into a directory that exists
  bool RemoveTree() const;                                               // of a symbolic link only the link

  // Where a name is taken, these try those of a CFileNameSequence. The path, or the target, becomes the one they chose.
  bool MakeUnique(const char* format, bool keepExtension, unsigned start);
  bool RenameUnique(CFile& target, const char* format, bool keepExtension, unsigned start) const;
  bool CopyUnique(CFile& target, const char* format, bool keepExtension, unsigned start) const;
  bool CopyTreeUnique(CFile& target, const char* format, bool keepExtension, unsigned start) const;

  bool SetToCurrentDirectory();
  bool MakeAbsolute();
  void SetToHomeDirectory();
  void SetToTempDirectory();

private:
  bool GetStatus(struct stat& status) const;
  bool Fail(int number, const char* operation, const char* standIn) const;

  std::string m_path;
  IErrorContext* m_context;
};

inline constexpr size_t TempPathSize = 400;  // bytes for the path of a temporary file

// $ZODARADOZ, $TMP or "/tmp". False when it doesn't fit; the buffer is then empty.
bool GetTempDirectory(char* buffer, size_t size);

// Creates an empty file with a name of its own in the directory (null: the temporary one) and writes its path.
bool CreateTempFileName(char* buffer, size_t size, const char* directory, const char* prefix);

// Creates such a file and returns its open descriptor; -1 on failure, with the reason in errno.
int CreateTempFile(char* buffer, size_t size, const char* directory, const char* prefix);

}  // namespace BSE
