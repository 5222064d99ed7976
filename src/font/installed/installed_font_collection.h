// The font faces installed on the machine, found by name or by looks. There is one collection for the process; it reads
// the font folders (or their caches) when it is first asked, and any thread may ask.
#pragma once

#include <atomic>
#include <shared_mutex>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "font/installed/installed_font.h"

namespace PDF {

class CInstalledFontCollection {
public:
  // The collection of the system's folders, the user's, and that which PDFFONTDIR names.
  static CInstalledFontCollection& Get();

  // Of faces with the same name the one in the later folder is found.
  explicit CInstalledFontCollection(std::vector<std::string> directories)
      : m_pendingDirectories(std::move(directories)) {}

  // Letter case does not count, blanks do. Null for none.
  CInstalledFontPtr FindFont(const BSE::WChar* name);
  // A face for one of the 14 standard fonts (EStandardFont).
  CInstalledFontPtr FindStandardFont(int index);
  // The built-in text font that looks most like it.
  CInstalledFontPtr FindBuiltInFont(int index);
  // The name under which that design is installed, such as "Arial,Bold".
  static const BSE::WChar* GetInstalledName(int index);
  // The standard face that is most like a simple font of a document.
  CInstalledFontPtr FindStandardFontFor(const CFont* font);
  // A face for the scripts that the request's code pages stand for, in the style that is asked for if there is one.
  CInstalledFontPtr FindFontForCodePages(const CFontCharacteristics& requested);
  // The face that differs least; null when the machine has no fonts.
  CInstalledFontPtr FindNearestFont(const CFontCharacteristics& requested);

  enum ESubstitution : uint32_t { Substituted = 1, NotBold = 4, NotItalic = 8 };
  // The face to show a font with that is not embedded: the one it names, else one for its script, else one made to its
  // widths from a built-in font, else the nearest. `flags` tells whether it stands in for the real one and which style
  // the caller has to add. `made` keeps the faces that were made for single fonts; without it none is.
  CInstalledFontPtr GetNearestFont(const CFont* font, std::vector<CInstalledFontPtr>* made, uint32_t& flags);

  // Adds the fonts of a folder and the folders in it.
  void AddFontDirectory(const char* path);
  // Adds the faces of a font file, which keep its bytes, and tells their number; -1 when there is nothing to read.
  int AddFontFile(BSE::IStream* file);
  // A face without a name is found by its looks only.
  void AddFont(const CInstalledFontPtr& font);

private:
  void EnsureLoaded();
  // These need the lock.
  CInstalledFontPtr Find(const BSE::WChar* name) const;
  CInstalledFontPtr FindFirst(std::span<const char16_t* const> names) const;
  void LoadInternalFonts();
  void LoadDirectory(const std::string& path);
  void Add(const CInstalledFontPtr& font);
  void Register(const BSE::WChar* name, const CInstalledFontPtr& font);
  void ApplyReplacements();

  // The steps of GetNearestFont. (font_substitution.cpp)
  CInstalledFontPtr FindByName(const CFont& font, BSE::CWString& name, uint32_t& flags);
  CInstalledFontPtr FindForScript(const CFont& font);
  CInstalledFontPtr FindByLooks(const CFont& font, std::vector<CInstalledFontPtr>* made);

  std::shared_mutex m_lock;
  std::atomic<bool> m_isLoaded = false;
  std::vector<CInstalledFontPtr> m_fonts;                         // without the built-in ones, which have no letters
  std::unordered_map<std::u16string, CInstalledFontPtr> m_names;  // in lower case
  std::vector<std::string> m_loadedDirectories, m_pendingDirectories;
};

}  // namespace PDF
