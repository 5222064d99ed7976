// The entries of a directory, one after the other.
//
//   for (BSE::CFileFinder finder(folder, true, "ttf"); finder.HasFile(); finder.FindNext()) Use(finder.GetFile());
#pragma once

#include "bse/file/file.h"

#include <dirent.h>

namespace BSE {

class CFileFinder {
public:
  // With an extension, in exactly this case, only the files that have it.
  CFileFinder(const CFile& directory, bool filesOnly, const char* extension = nullptr);

  // Just that file, if it exists.
  explicit CFileFinder(const CFile& file);
  ~CFileFinder();
  CFileFinder(const CFileFinder&) = delete;
  CFileFinder& operator=(const CFileFinder&) = delete;

  bool HasFile() const { return m_hasFile; }
  const CFile& GetFile() const { return m_file; }
  const CFile& GetDirectory() const { return m_directory; }
  bool FindNext();

private:
  bool Matches(const char* name) const;

  CFile m_file;
  CFile m_directory;
  bool m_filesOnly;
  std::string m_extension;  // with its dot
  DIR* m_handle = nullptr;
  bool m_hasFile = false;
};

// Removes the files in a directory, but no directories. False when one could not be removed.
bool RemoveMatchingFiles(const CFile& directory);

}  // namespace BSE
