/*
 * Finds the font files below a folder and reads the faces in them. The constructor walks the tree
 * once and keeps the sorted paths and the latest change time. LoadFaces takes the faces from the
 * cache file when it can; otherwise it maps each font file, hands it to ReadFaces and writes the
 * cache anew. ReadFaces handles single fonts and collections alike, and traces and leaves out what
 * can't be used.
 */
#include "font/installed/font_folder.h"

#include <dirent.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <memory>
#include <string_view>

#include "bse/file/file.h"
#include "bse/memory_watch.h"
#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "font/installed/font_cache_file.h"
#include "font/program/truetype_collection.h"

namespace PDF {

namespace {

bool IsFontFileName(std::string_view name) {
  constexpr const char* Endings[] = {"ttf", "ttc", "otf", "otc", "pfb", "pfa"};
  constexpr size_t Length = 3;
  // Compares the last three letters without regard to case. No length is passed on, so the view
  // must end where its null-terminated string ends.
  return name.size() >= Length && std::ranges::any_of(Endings, [&](const char* ending) {
           return BSE::StrICmp(name.data() + name.size() - Length, ending) == 0;
         });
}

}  // namespace

std::vector<CInstalledFontPtr> ReadFaces(const FONT::CFontData& file, const std::string& path) {
  const char* source = path.empty() ? "stream" : path.c_str();
  const BSE::CWorkLimit limit(file.GetSize());  // what a font holds must not hang on the page that asks for it first
  std::vector<CInstalledFontPtr> faces;
  const auto read = [&](uint32_t offset) {
    CInstalledFontPtr face;
    limit.Run([&] { face = BSE::MakeObject<CInstalledFont>(file, path, offset); });
    // A face without a name could not be registered, so it counts as unreadable.
    const bool isUsable = face && !face->Name.IsEmpty();
    if (isUsable) faces.push_back(face);
    return isUsable;
  };
  const CTrueTypeCollection collection(file);
  for (const CTrueTypeCollection::SEntry& entry : collection.GetEntries()) {
    if (!read(entry.offset))
      BSE::Trace("E", FontCollectionTrace, "Error reading font family '%S' from font file %s", entry.name.GetData(),
                 source);
  }
  // A file that is no collection has no entries and is read as one font at offset 0.
  if (collection.GetEntries().empty() && !read(0))
    BSE::Trace("E", FontCollectionTrace, "Error reading font file %s", source);
  return faces;
}

CFontFolder::CFontFolder(const char* path) {
  BSE::CFile folder(path);
  if (!folder.HasPath() || !folder.MakeAbsolute()) return;
  m_path = folder.GetPath();
  List(m_path);
  // readdir promises no order. Sorting keeps the list the same from run to run, and with it which
  // of two faces of the same name is registered last.
  std::ranges::sort(m_files);
}

// Every process that shows a font which is not embedded comes through here: only font files and links cost a call.
void CFontFolder::List(const std::string& path) {
  const std::unique_ptr<DIR, int (*)(DIR*)> folder(opendir(path.c_str()), closedir);
  if (!folder) BSE::CMemoryWatch::NoteFailure(errno);
  struct stat status;
  if (!folder || fstat(dirfd(folder.get()), &status) != 0 || !m_visited.emplace(status.st_dev, status.st_ino).second)
    return;
  while (const dirent* entry = readdir(folder.get())) {
    const std::string_view name = entry->d_name;
    const bool isFont = IsFontFileName(name);
    if (name == "." || name == ".." || (entry->d_type == DT_REG && !isFont)) continue;
    // Links and entries of unknown type get here too. The call follows links, and one that leads
    // nowhere is dropped.
    if (entry->d_type != DT_DIR && fstatat(dirfd(folder.get()), entry->d_name, &status, 0) != 0) continue;
    // The type is asked first because status was not filled for an entry that is known to be a
    // directory.
    if (entry->d_type == DT_DIR || S_ISDIR(status.st_mode)) {
      List(path + '/' + entry->d_name);
    } else if (isFont) {
      m_files.push_back(path + '/' + entry->d_name);
      // An old file that is copied here may keep its modification time, but its status change time
      // is new.
      m_changeTime = std::max(m_changeTime, ToNanoseconds(status.st_ctim));
    }
  }
}

std::vector<CInstalledFontPtr> CFontFolder::LoadFaces() const {
  if (m_files.empty()) return {};
  const CFontCacheFile cache(*this);
  if (auto cached = cache.Read()) return std::move(*cached);
  BSE::Trace("D", FontCollectionTrace, "Adding fonts from %s ...", m_path.c_str());
  // Has to exist before the first file is read, so that it covers all of the reading.
  const BSE::CMemoryWatch memory;
  std::vector<CInstalledFontPtr> faces;
  for (const std::string& path : m_files) {
    if (const FONT::CFontData file = FONT::CFontData::Map(path.c_str()))
      std::ranges::move(ReadFaces(file, path), std::back_inserter(faces));
    else
      BSE::Trace("E", FontCollectionTrace, "Font file could not be opened: %s", path.c_str());
  }
  BSE::Trace("D", FontCollectionTrace, "Successfully added %d font(s) from %s", int(faces.size()), m_path.c_str());
  if (memory.HasRunOut()) BSE::ThrowOutOfMemory();  // a list that lacks fonts must not be kept
  cache.Write(faces);
  return faces;
}

}  // namespace PDF
