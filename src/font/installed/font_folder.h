// The font files of a folder and of the folders in it, and the faces that they hold.
#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "font/installed/installed_font.h"

namespace PDF {

// The faces of a font file that can be used. Without a path they keep the bytes.
std::vector<CInstalledFontPtr> ReadFaces(const FONT::CFontData& file, const std::string& path);

class CFontFolder {
public:
  // Lists the files. A folder that does not exist has none.
  explicit CFontFolder(const char* path);

  const std::string& GetPath() const { return m_path; }                 // absolute
  const std::vector<std::string>& GetFiles() const { return m_files; }  // sorted
  // When one of the files was last changed or put there, in nanoseconds since 1970.
  int64_t GetChangeTime() const { return m_changeTime; }

  // From the folder's cache file when that is up to date; else from the font files, and the cache is written anew.
  std::vector<CInstalledFontPtr> LoadFaces() const;

private:
  void List(const std::string& path);

  std::string m_path;
  std::vector<std::string> m_files;
  int64_t m_changeTime = 0;
  std::set<std::pair<uint64_t, uint64_t>> m_visited;  // device and inode: links may lead in a circle
};

}  // namespace PDF
