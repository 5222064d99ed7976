#include "bse/file/file_finder.h"

#include "bse/error_context.h"
#include "bse/system/trace.h"

#include <sys/stat.h>
#include <cerrno>
#include <string_view>

namespace BSE {

CFileFinder::CFileFinder(const CFile& directory, bool filesOnly, const char* extension)
    : m_file(directory.GetErrorContext()), m_directory(directory), m_filesOnly(filesOnly) {
  if (extension) m_extension = std::string(".") + extension;
  const char* path = directory.HasPath() ? directory.GetPath() : "";
  m_handle = opendir(path);
  if (!m_handle) {
    int number = errno;
    Trace("E", "File", "opendir failed with error %d (%s)", number, path);
    SetLastError(new CFileError(number, path));
    return;
  }
  if (!FindNext()) SetLastError(new CFileError(ENOENT, path));
}

CFileFinder::CFileFinder(const CFile& file) : m_file(file), m_filesOnly(true) {
  m_directory.SetToParent(file);
  struct stat status;
  m_hasFile = file.HasPath() && stat(file.GetPath(), &status) == 0;
  if (m_hasFile) {
    SetLastError(nullptr);
    return;
  }
  int number = file.HasPath() ? errno : ENOENT;
  const char* path = file.HasPath() ? file.GetPath() : "stdin";
  Trace("E", "File", "stat failed with error %d (%s)", number, path);
  SetLastError(new CFileError(number, path));
}

CFileFinder::~CFileFinder() {
  if (m_handle) closedir(m_handle);
}

bool CFileFinder::Matches(const char* name) const {
  std::string_view text = name;
  if (text == "." || text == "..") return false;
  return m_extension.empty() || (text.size() > m_extension.size() && text.ends_with(m_extension));
}

bool CFileFinder::FindNext() {
  m_hasFile = false;
  while (dirent* entry = m_handle ? readdir(m_handle) : nullptr) {
    if (!Matches(entry->d_name)) continue;
    m_file.SetToJoin(m_directory, entry->d_name);
    // Most entries tell their kind; only links and the like need a look at the file itself.
    if (m_filesOnly && entry->d_type != DT_REG && (entry->d_type == DT_DIR || m_file.IsDirectory())) continue;
    m_hasFile = true;
    break;
  }
  SetLastError(nullptr);
  return m_hasFile;
}

bool RemoveMatchingFiles(const CFile& directory) {
  bool isDone = true;
  for (CFileFinder finder(directory, true); finder.HasFile(); finder.FindNext()) isDone &= finder.GetFile().Remove();
  return isDone;
}

}  // namespace BSE
