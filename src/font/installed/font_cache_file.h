// What was read from the font files of a folder, kept on disk so that the next process need not open them.
//
// The file lies in $HOME/.quill-mark/Caches/Installed Fonts, or, where that can't be written, in quill-mark/Caches/
// Installed Fonts of the temporary folder. It holds for one list of font files; whatever is wrong with it only costs
// the time to write it again.
#pragma once

#include <cstdint>
#include <ctime>
#include <optional>
#include <string>
#include <vector>

#include "font/installed/installed_font.h"

namespace PDF {

class CFontFolder;

inline int64_t ToNanoseconds(const timespec& time) { return time.tv_sec * int64_t(1'000'000'000) + time.tv_nsec; }

class CFontCacheFile {
public:
  explicit CFontCacheFile(const CFontFolder& folder);

  // All faces, or nothing when there is no file that is whole and up to date.
  std::optional<std::vector<CInstalledFontPtr>> Read() const;
  // Other processes see the old file or the new one, never a part.
  void Write(const std::vector<CInstalledFontPtr>& faces) const;

private:
  std::optional<std::vector<CInstalledFontPtr>> Read(const std::string& path) const;

  const CFontFolder& m_folder;
  std::string m_name;    // of the file
  std::string m_digest;  // of the list of font files
};

}  // namespace PDF
