#include "bse/file/file.h"

#include "bse/error_context.h"
#include "bse/system/trace.h"
#include "bse/text/cstring.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>
#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <vector>

namespace BSE {
namespace {

// Where the name begins within a path.
size_t FindName(const std::string& path) {
  size_t slash = path.rfind('/');
  return slash == std::string::npos ? 0 : slash + 1;
}

// Where the dot of the extension stands, or npos.
size_t FindExtension(const std::string& path) {
  size_t dot = path.rfind('.');
  return dot != std::string::npos && dot > FindName(path) ? dot : std::string::npos;
}

// Takes out "." and lets ".." remove what stands before it.
std::string Normalize(const std::string& path) {
  std::vector<std::string> parts;
  for (size_t begin = 0; begin <= path.size();) {
    size_t end = std::min(path.find('/', begin), path.size());
    std::string part = path.substr(begin, end - begin);
    if (part == "..") {
      if (!parts.empty()) parts.pop_back();
    } else if (!part.empty() && part != ".") {
      parts.push_back(part);
    }
    begin = end + 1;
  }
  std::string result = path.starts_with('/') ? "/" : "";
  for (size_t i = 0; i < parts.size(); ++i) result += (i ? "/" : "") + parts[i];
  return result;
}

void TraceFailure(const char* level, const char* operation, int number, const char* path) {
  Trace(level, "File", "%s failed with error %d (%s)", operation, number, path);
}

constexpr char Input[] = "stdin", Output[] = "stdout";  // what an empty path is called in errors

}  // namespace

void ReportFileError(IErrorContext* context, CContextError* error) {
  if (context) ReportError(context, error->Clone());
  SetLastError(error);
}

std::string WithoutUserInfo(const char* name) {
  std::string result = name ? name : "";
  size_t scheme = result.find("://");
  if (scheme == std::string::npos || scheme > result.find('/')) return result;
  // The last '@' before the path: a password may have some too.
  size_t begin = scheme + 3, at = result.rfind('@', result.find('/', begin));
  if (at != std::string::npos && at >= begin) result.erase(begin, at + 1 - begin);
  return result;
}

CFile::CFile(const CFile& directory, const char* name, IErrorContext* context) : m_context(context) {
  SetToJoin(directory, name);
}

CFile::CFile(const CFile& directory, const char* name1, const char* name2, IErrorContext* context)
    : CFile(directory, name1, context) {
  Append(name2);
}

CFile::CFile(const CFile& directory, const char* name1, const char* name2, const char* name3, IErrorContext* context)
    : CFile(directory, name1, name2, context) {
  Append(name3);
}

void CFile::SetPath(const char* path) { SetPath(path, StrLen(path)); }

void CFile::SetPath(const char* path, size_t length) {
  std::string text(path ? path : "", path ? length : 0);  // a copy: it may be a part of the old path
  if (text.size() > 1 && text.back() == '/') text.pop_back();
  m_path = std::move(text);
}

const char* CFile::GetFileName() const { return m_path.empty() ? nullptr : m_path.c_str() + FindName(m_path); }

const char* CFile::GetExtension() const {
  size_t dot = FindExtension(m_path);
  return dot == std::string::npos ? nullptr : m_path.c_str() + dot + 1;
}

bool CFile::HasExtension(const char* extension, bool ignoreCase) const {
  const char* own = GetExtension();
  if (!own || !extension) return own == extension;
  return (ignoreCase ? StrICmp(own, extension) : strcmp(own, extension)) == 0;
}

void CFile::AddExtension(const char* extension) { SetPath((m_path + "." + (extension ? extension : "")).c_str()); }
void CFile::RemoveExtension() { SetWithoutExtension(*this); }
void CFile::SetWithoutExtension(const CFile& other) {
  SetPath(other.m_path.substr(0, FindExtension(other.m_path)).c_str());
}

void CFile::ChangeExtension(const char* extension) {
  RemoveExtension();
  AddExtension(extension);
}

void CFile::SetToJoin(const CFile& directory, const char* name) {
  const std::string& path = directory.m_path;
  SetPath((path + (path.empty() || path.ends_with('/') ? "" : "/") + (name ? name : "")).c_str());
}

void CFile::Append(const char* name) { SetToJoin(*this, name); }

void CFile::Resolve(const char* path) {
  if (path && *path == '/') return SetPath(path);
  Append(path);
  SetPath(Normalize(m_path).c_str());
}

void CFile::SetToParent(const CFile& other) {
  size_t slash = other.m_path.rfind('/');
  if (slash == std::string::npos)
    SetPath(nullptr);
  else
    SetPath(other.m_path.substr(0, std::max<size_t>(slash, 1)).c_str());
}

void CFile::AddNamePrefix(const char* prefix) { m_path.insert(FindName(m_path), prefix ? prefix : ""); }

bool CFile::RemoveNamePrefix(const char* pattern) {
  size_t name = FindName(m_path), length = StrLen(pattern);
  if (m_path.size() - name < length) return false;
  for (size_t i = 0; i < length; ++i)
    if (pattern[i] != '?' && pattern[i] != m_path[name + i]) return false;
  SetPath((m_path.substr(0, name) + m_path.substr(name + length)).c_str());
  return HasPath();
}

void CFile::TruncateName(size_t length) {
  size_t name = FindName(m_path);
  if (m_path.size() - name <= length) return;
  size_t dot = FindExtension(m_path);
  std::string extension = dot == std::string::npos ? "" : m_path.substr(dot);
  if (extension.size() >= length) extension.clear();
  m_path = m_path.substr(0, name + length - extension.size()) + extension;
}

const char* CFile::StripBase(const CFile& base) const {
  size_t length = base.m_path.size();
  if (m_path.empty() || length == 0 || !m_path.starts_with(base.m_path)) return nullptr;
  if (m_path.size() == length) return m_path.c_str() + length;
  if (base.m_path == "/") return m_path.c_str() + 1;
  return m_path[length] == '/' ? m_path.c_str() + length + 1 : nullptr;
}

void CFile::Abbreviate(char* buffer, size_t size) const {
  if (size == 0) return;
  size_t room = size - 1;
  std::string name = m_path.substr(FindName(m_path)), text;
  if (name.size() > room) {
    const char* extension = GetExtension();
    std::string end = extension ? std::string("....") + extension : "...";
    if (end.size() > room) end.clear();
    text = name.substr(0, room - end.size()) + end;
  } else if (m_path.size() <= room) {
    text = m_path;
  } else if (name.size() + 4 <= room) {
    text = m_path.substr(0, room - name.size() - 4) + ".../" + name;
  } else {
    text = name;
  }
  memcpy(buffer, text.c_str(), text.size() + 1);
}

// Reports a failed operation. Always false.
bool CFile::Fail(int number, const char* operation, const char* standIn) const {
  const std::string path = HasPath() ? WithoutUserInfo(GetPath()) : standIn;
  TraceFailure("E", operation, number, path.c_str());
  ReportFileError(m_context, new CFileError(number, path.c_str()));
  return false;
}

bool CFile::GetStatus(struct stat& status) const {
  if (stat(m_path.c_str(), &status) != 0) return Fail(errno, "stat", Input);
  SetLastError(nullptr);
  return true;
}

int64_t CFile::GetModificationTime() const {
  struct stat status;
  return GetStatus(status) ? status.st_mtime : 0;
}

int64_t CFile::GetAccessTime() const {
  struct stat status;
  return GetStatus(status) ? status.st_atime : 0;
}

bool CFile::IsDirectory() const {
  struct stat status;
  return GetStatus(status) && S_ISDIR(status.st_mode);
}

bool CFile::Exists() const {
  if (!HasPath()) return false;
  struct stat status;
  bool exists = stat(m_path.c_str(), &status) == 0;
  if (!exists && errno != ENOENT) return Fail(errno, "stat", Input);
  if (!exists) TraceFailure("D", "stat", ENOENT, WithoutUserInfo(GetPath()).c_str());
  SetLastError(nullptr);
  return exists;
}

bool CFile::Remove() const {
  if (remove(m_path.c_str()) != 0) return Fail(errno, "remove", Output);
  SetLastError(nullptr);
  return true;
}

bool CFile::RemoveDirectory() const {
  if (rmdir(m_path.c_str()) != 0) return Fail(errno, "rmdir", Output);
  SetLastError(nullptr);
  return true;
}

bool CFile::Rename(const CFile& target, bool overwrite) const {
  if (!HasPath() || !target.HasPath()) return false;
  // One step, so that a failure leaves both files as they were.
  int result = overwrite ? rename(GetPath(), target.GetPath())
                         : renameat2(AT_FDCWD, GetPath(), AT_FDCWD, target.GetPath(), RENAME_NOREPLACE);
  if (result != 0 && !overwrite && errno == EINVAL) {  // a file system that can't do it in one step
    struct stat status;
    result = lstat(target.GetPath(), &status) == 0 ? (errno = EEXIST, -1) : rename(GetPath(), target.GetPath());
  }
  if (result != 0) {
    int number = errno;
    if (number != EEXIST)
      Trace("E", "File", "rename failed with error %d (%s --> %s)", number, GetPath(), target.GetPath());
    ReportFileError(m_context, new CFileError(number, target.GetPath()));
    return false;
  }
  SetLastError(nullptr);
  return true;
}

bool CFile::CreateDirectory(bool recursive) const {
  if (!HasPath()) return false;
  bool isDone = mkdir(GetPath(), 0777) == 0;
  if (!isDone && recursive && errno == ENOENT) {
    TraceFailure("D", "mkdir", ENOENT, GetPath());
    if (!CreateParentDirectories()) return false;
    isDone = mkdir(GetPath(), 0777) == 0;
  }
  if (!isDone) {
    int number = errno;
    if (!recursive || number != EEXIST || !IsDirectory()) return Fail(number, "mkdir", Output);
  }
  SetLastError(nullptr);
  return true;
}

bool CFile::CreateParentDirectories() const {
  // From the top, and content with what is there: others may be creating the same folders now.
  for (size_t slash = m_path.find('/', 1); slash != std::string::npos; slash = m_path.find('/', slash + 1)) {
    std::string parent = m_path.substr(0, slash);
    struct stat status;
    if (mkdir(parent.c_str(), 0777) == 0) continue;
    int number = errno;
    if (stat(parent.c_str(), &status) == 0 && S_ISDIR(status.st_mode)) continue;
    TraceFailure("E", "mkdir", number, parent.c_str());
    ReportFileError(m_context, new CFileError(number, parent.c_str()));
    return false;
  }
  SetLastError(nullptr);
  return true;
}

bool CFile::SetToCurrentDirectory() {
  char path[4096];
  if (getcwd(path, sizeof path)) {
    SetPath(path);
    SetLastError(nullptr);
    return true;
  }
  int number = errno;
  SetPath(nullptr);
  Trace("E", "File", "getcwd failed with error %d", number);
  ReportFileError(m_context, new CErrnoError(number));
  return false;
}

bool CFile::MakeAbsolute() {
  std::string path = m_path;
  if (!SetToCurrentDirectory()) return false;
  Resolve(path.c_str());
  return true;
}

void CFile::SetToHomeDirectory() {
  if (const char* home = getenv("HOME")) {
    SetPath(home);
  } else {
    struct passwd user, *found = nullptr;
    std::vector<char> texts(16384);
    getpwuid_r(getuid(), &user, texts.data(), texts.size(), &found);
    SetPath(found ? found->pw_dir : nullptr);
  }
  SetLastError(nullptr);
}

void CFile::SetToTempDirectory() {
  char path[TempPathSize];
  SetPath(GetTempDirectory(path, sizeof path) ? path : nullptr);
}

bool GetTempDirectory(char* buffer, size_t size) {
  const char* path = getenv("ZODARADOZ");
  if (!path) path = getenv("TMP");
  if (!path) path = "/tmp";
  if (size == 0) return false;
  bool fits = strlen(path) < size;
  strcpy(buffer, fits ? path : "");
  return fits;
}

int CreateTempFile(char* buffer, size_t size, const char* directory, const char* prefix) {
  char standard[TempPathSize];
  errno = ENAMETOOLONG;  // unless the system has another reason
  if (!directory) {
    if (!GetTempDirectory(standard, sizeof standard)) return -1;
    directory = standard;
  }
  if (strlen(directory) + strlen(prefix) + 7 >= size) return -1;
  snprintf(buffer, size, "%s%c%sXXXXXX", directory, '/', prefix);
  return mkostemp(buffer, O_CLOEXEC);
}

bool CreateTempFileName(char* buffer, size_t size, const char* directory, const char* prefix) {
  int descriptor = CreateTempFile(buffer, size, directory, prefix);
  return descriptor != -1 && close(descriptor) == 0;
}

}  // namespace BSE
