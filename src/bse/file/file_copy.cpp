// Copies of files, whole trees, and names that overwrite nothing.
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <optional>
#include <vector>

#include "bse/error_context.h"
#include "bse/file/file_finder.h"
#include "bse/file/file_name_sequence.h"
#include "bse/file/file_stream.h"

namespace BSE {
namespace {

// Always false.
bool RefuseTarget(IErrorContext* context, int number, const CFile& target) {
  ReportFileError(context, new CFileError(number, target.GetPath()));
  return false;
}

// The mode of what stands under the name itself, also of a link that leads nowhere; 0 for nothing.
mode_t GetOwnMode(const CFile& file) {
  std::string path = file.HasPath() ? file.GetPath() : "";
  while (path.size() > 1 && path.ends_with('/')) path.pop_back();  // they would lead through a link
  struct stat status;
  return lstat(path.c_str(), &status) == 0 ? status.st_mode : 0;
}

// The absolute path without links, of a file that need not exist.
CFile GetRealPath(const CFile& file) {
  char path[PATH_MAX];
  if (realpath(file.HasPath() ? file.GetPath() : ".", path)) return CFile(path);
  if (!file.HasPath()) return file;
  CFile parent;
  parent.SetToParent(file);
  return CFile(GetRealPath(parent), file.GetFileName());
}

bool Overlap(const CFile& first, const CFile& second) {
  const CFile a = GetRealPath(first), b = GetRealPath(second);
  return a.StripBase(b) || b.StripBase(a);
}

// Nothing when the directory cannot be read.
std::optional<std::vector<CFile>> ListEntries(const CFile& directory) {
  CFileFinder finder(directory, false);
  if (const int number = GetLastError()->GetCode(); !finder.HasFile() && number != ENOENT) {
    RefuseTarget(directory.GetErrorContext(), number, directory);
    return std::nullopt;
  }
  std::vector<CFile> entries;
  for (; finder.HasFile(); finder.FindNext()) entries.push_back(finder.GetFile());
  return entries;
}

struct STreeCopy {
  const CFile& root;  // of the source. Links may lead back to it from anywhere in either tree
  bool overwrite, merge;

  bool Copy(const CFile& source, const CFile& target) const {
    const bool isDirectory = source.IsDirectory(), exists = GetOwnMode(target) != 0;
    const bool isTargetDirectory = exists && target.IsDirectory(), merges = merge && isDirectory && isTargetDirectory;
    if (exists && !merges && !overwrite) return RefuseTarget(source.GetErrorContext(), EEXIST, target);
    if (Overlap(source, target) || Overlap(root, target)) return RefuseTarget(source.GetErrorContext(), EINVAL, target);
    if (exists && !merges && (isDirectory || isTargetDirectory) && !target.RemoveTree()) return false;
    if (!isDirectory) return source.Copy(target, overwrite);

    const auto entries = ListEntries(source);
    if (!entries || (!merges && !target.CreateDirectory(false))) return false;
    for (const CFile& entry : *entries)
      if (!Copy(entry, CFile(target, entry.GetFileName(), target.GetErrorContext()))) return false;
    SetLastError(nullptr);
    return true;
  }
};

// Calls use(name) for the target and then for numbered names, as long as it fails with EEXIST.
template <class Use>
bool UseFreeName(CFile& target, const char* format, bool keepExtension, unsigned start, Use use) {
  constexpr int MostAttempts = 1'000'000;
  if (!target.HasPath()) return false;
  SetLastError(nullptr);
  if (use(target)) return true;
  CFileNameSequence names(target, format, keepExtension, start);
  for (int attempt = 0; attempt < MostAttempts && GetLastError()->GetCode() == EEXIST; ++attempt, names.Next()) {
    if (!names.GetFile().HasPath()) return RefuseTarget(target.GetErrorContext(), EINVAL, target);
    if (!use(names.GetFile())) continue;
    target = names.GetFile();
    return true;
  }
  return false;
}

}  // namespace

bool CFile::Copy(const CFile& target, bool overwrite) const {
  if (!HasPath() || !target.HasPath()) return false;
  const auto input = MakeObject<CFileStream>(GetPath(), CFileStream::ForReading, m_context);
  if (!input->IsValid()) return false;
  if (IsDirectory()) return RefuseTarget(m_context, EISDIR, *this);
  if (!overwrite) {  // takes the name in one step
    const int descriptor = open(target.GetPath(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0664);
    if (descriptor == -1) return RefuseTarget(m_context, errno, target);
    close(descriptor);
  }
  const auto output = MakeObject<CFileStream>(target.GetPath(), CFileStream::ForOutput, m_context);
  if (!output->IsValid()) return false;
  if (output->IsSameFile(*input)) return RefuseTarget(m_context, EINVAL, target);
  return output->Truncate(0) && output->CopyFrom(input, CopyAll) && output->Close();
}

bool CFile::CopyTree(const CFile& target, bool overwrite, bool merge) const {
  return target.HasPath() && Exists() && STreeCopy{*this, overwrite, merge}.Copy(*this, target);
}

bool CFile::RemoveTree() const {
  if (!HasPath()) return false;
  if (!S_ISDIR(GetOwnMode(*this))) return Remove();
  const auto entries = ListEntries(*this);
  return entries && std::ranges::all_of(*entries, &CFile::RemoveTree) && RemoveDirectory();
}

bool CFile::MakeUnique(const char* format, bool keepExtension, unsigned start) {
  return UseFreeName(*this, format, keepExtension, start, [](const CFile& name) {
    const bool isFree = GetOwnMode(name) == 0;
    SetLastError(isFree ? nullptr : new CFileError(EEXIST, name.GetPath()));
    return isFree;
  });
}

bool CFile::RenameUnique(CFile& target, const char* format, bool keepExtension, unsigned start) const {
  return UseFreeName(target, format, keepExtension, start, [this](const CFile& name) { return Rename(name, false); });
}

bool CFile::CopyUnique(CFile& target, const char* format, bool keepExtension, unsigned start) const {
  return UseFreeName(target, format, keepExtension, start, [this](const CFile& name) { return Copy(name, false); });
}

bool CFile::CopyTreeUnique(CFile& target, const char* format, bool keepExtension, unsigned start) const {
  return UseFreeName(target, format, keepExtension, start,
                     [this](const CFile& name) { return CopyTree(name, false, false); });
}

}  // namespace BSE
