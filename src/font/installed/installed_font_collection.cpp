/*
 * Keeps the faces of the machine and finds them by name, by script or by looks. m_names maps names
 * in folded case to faces, and the last one registered under a name wins; m_fonts lists the faces
 * of folders and callers for the searches that compare looks. Folders are read at the first
 * search, by EnsureLoaded, and later ones as soon as they are added. Public searches load first
 * and then take the lock shared, additions take it exclusively, and the private helpers rely on a
 * lock that their caller holds.
 */
#include "font/installed/installed_font_collection.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <mutex>

#include "bse/file/file.h"
#include "bse/memory.h"
#include "bse/memory_watch.h"
#include "bse/system/trace.h"
#include "font/base/font_flags.h"
#include "font/installed/built_in_fonts.h"
#include "font/installed/font_folder.h"
#include "font/pdf/font.h"
#include "font/pdf/standard_fonts.h"
#include "pdf/library.h"

namespace PDF {

namespace {

// By EStandardFont: the design itself as it is installed, then faces with the same widths.
constexpr const char16_t* StandardFaces[CStandardFontTable::Count][4] = {
    {u"CourierNew", u"LiberationMono", u"NimbusMonL-Regu", u"NimbusMonoPS-Regular"},
    {u"CourierNew,Bold", u"LiberationMono-Bold", u"NimbusMonL-Bold", u"NimbusMonoPS-Bold"},
    {u"CourierNew,BoldItalic", u"LiberationMono-BoldItalic", u"NimbusMonL-BoldObli", u"NimbusMonoPS-BoldItalic"},
    {u"CourierNew,Italic", u"LiberationMono-Italic", u"NimbusMonL-ReguObli", u"NimbusMonoPS-Italic"},
    {u"Arial", u"LiberationSans", u"NimbusSanL-Regu", u"NimbusSans-Regular"},
    {u"Arial,Bold", u"LiberationSans-Bold", u"NimbusSanL-Bold", u"NimbusSans-Bold"},
    {u"Arial,BoldItalic", u"LiberationSans-BoldItalic", u"NimbusSanL-BoldItal", u"NimbusSans-BoldItalic"},
    {u"Arial,Italic", u"LiberationSans-Italic", u"NimbusSanL-ReguItal", u"NimbusSans-Italic"},
    {u"Symbol", u"OpenSymbol", u"StandardSymbolsPS", u"BuiltInSymbol"},
    {u"TimesNewRoman,Bold", u"LiberationSerif-Bold", u"NimbusRomNo9L-Medi", u"NimbusRoman-Bold"},
    {u"TimesNewRoman,BoldItalic", u"LiberationSerif-BoldItalic", u"NimbusRomNo9L-MediItal", u"NimbusRoman-BoldItalic"},
    {u"TimesNewRoman,Italic", u"LiberationSerif-Italic", u"NimbusRomNo9L-ReguItal", u"NimbusRoman-Italic"},
    {u"TimesNewRoman", u"LiberationSerif", u"NimbusRomNo9L-Regu", u"NimbusRoman-Regular"},
    {u"ZapfDingbats"}};

// Faces that are known to be good for a script, in the order in which they are tried.
constexpr struct {
  // A row is tried when the request has at least one of these bits.
  uint32_t codePages;
  // Rows with fewer names are filled up with null, which Find answers with null.
  const char16_t* names[6];
} ScriptFaces[] = {
    {CodePageSymbol, {u"Symbol"}},
    {CodePageDingbats, {u"ZapfDingbats"}},
    {CodePageJapanese,
     {u"MSMincho", u"MSPMincho", u"MSGothic", u"MSPGothic", u"NotoSansCJKjp-Regular", u"NotoSerifCJKjp-Regular"}},
    {CodePageKorean | CodePageKoreanJohab,
     {u"Batang", u"BatangChe", u"ArialUnicodeMS", u"MalgunGothic", u"NotoSansCJKkr-Regular",
      u"NotoSerifCJKkr-Regular"}},
    {CodePageSimplifiedChinese, {u"SimSun", u"NSimsun", u"NotoSansCJKsc-Regular", u"NotoSerifCJKsc-Regular"}},
    {CodePageTraditionalChinese,
     {u"MingLiU", u"PMingLiU", u"ArialUnicodeMS", u"MicrosoftJhengHei", u"NotoSansCJKtc-Regular",
      u"NotoSerifCJKtc-Regular"}},
    {CodePageThai, {u"AngsanaNew", u"AngsanaUPC", u"NotoSansThai-Regular", u"NotoSerifThai-Regular"}},
    {CodePageCyrillic | CodePageGreek | CodePageTurkish | CodePageBaltic, {u"Sylfaen"}},
    {CodePageCyrillic | CodePageGreek | CodePageHebrew, {u"LucidaSansUnicode"}},
    {CodePageCyrillic | CodePageGreek, {u"NotoSans-Regular", u"NotoSerif-Regular"}}};

// The order counts: faces of later folders take over names from earlier ones, so the fonts in the
// home directory win over those of the system.
std::vector<std::string> GetDefaultDirectories() {
  std::vector<std::string> directories = {"/usr/share/fonts", "/usr/local/share/fonts"};
  BSE::CFile home;
  home.SetToHomeDirectory();
  if (home.HasPath()) directories.push_back(BSE::CFile(home, ".fonts").GetPath());
  // The variable replaces just the last folder; the others are searched in any case.
  const char* configured = getenv("PDFFONTDIR");
  directories.push_back(configured ? configured : "/usr/lib/X11/fonts/Type1");
  return directories;
}

// Register and Find must both build their keys here, or names would no longer match. The name must
// not be null.
std::u16string MakeKey(const BSE::WChar* name) {
  std::u16string key(BSE::StrLen(name), 0);
  std::transform(name, name + key.size(), key.begin(), BSE::FoldCase);
  return key;
}

void TraceAddition(const CInstalledFont& font) {
  if (font.Name.IsEmpty()) return BSE::Trace("E", FontCollectionTrace, "Nameless font cannot not be added.");
  BSE::CWString aliases;
  // Opens the bracket before the first alias and puts a separator before the others: A and B give
  // ("A", "B").
  for (const BSE::CWString& alias : font.Aliases) (aliases += (aliases.IsEmpty() ? u" (\"" : u"\", \"")) += alias;
  if (!aliases.IsEmpty()) aliases += u"\")";
  BSE::Trace("D", FontCollectionTrace, "Add font \"%S\"%S.", font.Name.GetData(), aliases.GetData());
}

}  // namespace

CInstalledFontCollection& CInstalledFontCollection::Get() {
  // A local static is initialised once, even when several threads get here together.
  static CInstalledFontCollection collection(GetDefaultDirectories());
  return collection;
}

CInstalledFontCollection& CLibrary::GetInstalledFontCollection() { return CInstalledFontCollection::Get(); }

void CInstalledFontCollection::EnsureLoaded() {
  // The acquire pairs with the release at the end: a thread that sees true also sees the filled
  // lists. This spares later searches the exclusive lock.
  if (m_isLoaded.load(std::memory_order_acquire)) return;
  const std::unique_lock lock(m_lock);
  // Another thread may have loaded everything while this one waited for the lock.
  if (m_isLoaded.load(std::memory_order_relaxed)) return;
  const clock_t start = clock();
  const BSE::CMemoryWatch memory;
  m_fonts.clear();  // what an attempt without enough memory has left
  m_names.clear();
  m_loadedDirectories.clear();
  // Comes before the folders, so that an installed face of the same name replaces the internal
  // one.
  LoadInternalFonts();
  for (const std::string& directory : m_pendingDirectories) LoadDirectory(directory);
  // Must come before the pending folders are cleared and the flag is set. After the exception the
  // next search starts again with all of them.
  if (memory.HasRunOut()) BSE::ThrowOutOfMemory();
  m_pendingDirectories.clear();
  BSE::Trace("D", FontCollectionTrace, "AddDefaultDirectories: %f sec\n", double(clock() - start) / CLOCKS_PER_SEC);
  m_isLoaded.store(true, std::memory_order_release);
}

void CInstalledFontCollection::AddFontDirectory(const char* path) {
  const std::unique_lock lock(m_lock);
  // The flag is set under the same lock, so a folder can't slip in between the loading and the
  // clearing of the pending list.
  if (m_isLoaded)
    LoadDirectory(path);
  else
    m_pendingDirectories.push_back(path);
}

// Answers the number of faces added, 0 when none could be used and -1 when the stream could not be
// read.
int CInstalledFontCollection::AddFontFile(BSE::IStream* file) {
  const FONT::CFontData data = FONT::CFontData::Read(file);
  if (!data) {
    BSE::Trace("E", FontCollectionTrace, "Font file stream could not be read.");
    return -1;
  }
  // Without a path the faces keep the bytes, so the stream is not needed afterwards.
  const std::vector<CInstalledFontPtr> faces = ReadFaces(data, {});
  for (const CInstalledFontPtr& face : faces) AddFont(face);
  return faces.size();
}

void CInstalledFontCollection::AddFont(const CInstalledFontPtr& font) {
  // Must also stand before the lock, which EnsureLoaded takes itself and which can't be taken
  // twice by one thread.
  EnsureLoaded();  // the folders' faces must not take its names later
  const std::unique_lock lock(m_lock);
  Add(font);
}

void CInstalledFontCollection::LoadInternalFonts() {
  for (const FONT::CFontData& file : {GetBuiltInDingbatsFont(), GetBuiltInSymbolFont()}) {
    // Registered by name only and not put into m_fonts, so the searches by looks and by code pages
    // don't meet these faces.
    for (const CInstalledFontPtr& face : ReadFaces(file, {})) Register(face->Name, face);
  }
  for (const CInstalledFontPtr& face : GetBuiltInTextFonts()) Register(face->Name, face);
  // A machine may have a D050000L too, but not with characters.
  for (const CInstalledFontPtr& face : ReadFaces(GetBuiltInDingbatsFont(), {})) {
    // The file was read a second time, so this renames a separate object and not the face
    // registered above under its own name.
    face->Name = GetBuiltInName(*face);
    Register(face->Name, face);
    Register(u"ZapfDingbats", face);
  }
  if (!Find(u"ZapfDingbats")) BSE::Trace("E", FontCollectionTrace, "Failed to load internal D050000L font.");
}

void CInstalledFontCollection::LoadDirectory(const std::string& path) {
  // Paths are compared as they were passed in, before CFontFolder makes them absolute.
  if (std::ranges::count(m_loadedDirectories, path))
    return BSE::Trace("D", FontCollectionTrace, "Font directory is already loaded, skipping %s", path.c_str());
  const std::vector<CInstalledFontPtr> faces = CFontFolder(path.c_str()).LoadFaces();
  // Noted only after the faces are there: when LoadFaces throws, the folder can be tried again.
  m_loadedDirectories.push_back(path);
  // Room for a name and one alias per face; this is an estimate and no limit.
  m_names.reserve(m_names.size() + 2 * faces.size());
  for (const CInstalledFontPtr& face : faces) Add(face);
  // Done again after each folder, because its faces may be the targets of replacements or may have
  // taken over replaced names.
  if (!faces.empty()) ApplyReplacements();
}

// The caller holds the lock exclusively. A face without a name can still be found by its aliases
// and its looks.
void CInstalledFontCollection::Add(const CInstalledFontPtr& font) {
  m_fonts.push_back(font);
  if (!font->Name.IsEmpty()) Register(font->Name, font);
  for (const BSE::CWString& alias : font->Aliases) Register(alias, font);
  // Asked first, since the text with the aliases would otherwise be put together for nothing.
  if (BSE::CTracer::IsEnabled()) TraceAddition(*font);
}

void CInstalledFontCollection::Register(const BSE::WChar* name, const CInstalledFontPtr& font) {
  // Overwrites an earlier entry. The face that was there loses this name but stays in m_fonts.
  m_names[MakeKey(name)] = font;
}

void CInstalledFontCollection::ApplyReplacements() {
  const BSE::CIniFile* configuration = CLibrary::GetInstance().GetFontsIni();
  const BSE::CIniFile::CSection* section = configuration ? configuration->GetSection(u"Replace") : nullptr;
  if (!section) return;
  for (const auto& entry : section->GetEntries()) {
    const BSE::CWString name = RemoveBlanks(entry.key), installedName = RemoveBlanks(entry.value);
    // An entry whose face is not installed is passed over, and its name keeps the face it had.
    if (const CInstalledFontPtr font = Find(installedName)) {
      BSE::Trace("D", FontCollectionTrace, "Replace pdf font %S with installed font %S.", name.GetData(),
                 installedName.GetData());
      Register(name, font);
    }
  }
}

CInstalledFontPtr CInstalledFontCollection::Find(const BSE::WChar* name) const {
  // Accepts null, which FindFirst relies on for the unused places of the tables.
  const auto found = name ? m_names.find(MakeKey(name)) : m_names.end();
  return found == m_names.end() ? nullptr : found->second;
}

CInstalledFontPtr CInstalledFontCollection::FindFirst(std::span<const char16_t* const> names) const {
  for (const char16_t* name : names) {
    if (CInstalledFontPtr font = Find(name)) return font;
  }
  return nullptr;
}

CInstalledFontPtr CInstalledFontCollection::FindFont(const BSE::WChar* name) {
  EnsureLoaded();
  const std::shared_lock lock(m_lock);
  // The result holds a reference of its own, so the face outlives the lock even if its name is
  // taken over.
  return Find(name);
}

// The index must be one of EStandardFont, as it is not checked here.
CInstalledFontPtr CInstalledFontCollection::FindStandardFont(int index) {
  EnsureLoaded();
  const std::shared_lock lock(m_lock);
  return FindFirst(StandardFaces[index]);
}

// Just serif and slant of the standard font go into the choice of the built-in face. The answer is
// whatever is registered under that face's name, or null.
CInstalledFontPtr CInstalledFontCollection::FindBuiltInFont(int index) {
  CFontCharacteristics looks;
  looks.IsSerif = CStandardFontTable::Get(index).flags & FontFlag::Serif;
  looks.ItalicAngle = CStandardFontTable::Get(index).italicAngle;
  return FindFont(GetBuiltInName(*GetBuiltInTextFont(looks)));
}

// The first name of the row, whether or not such a face is installed.
const BSE::WChar* CInstalledFontCollection::GetInstalledName(int index) { return StandardFaces[index][0]; }

CInstalledFontPtr CInstalledFontCollection::FindStandardFontFor(const CFont* font) {
  if (!font || font->IsComposite()) return nullptr;
  CFontCharacteristics requested;
  requested.SetFromFont(font);
  // Fixed pitch is asked first, because typewriter faces often have serifs too and would otherwise
  // end up as Times.
  const EStandardFont family = requested.IsFixedPitch ? Courier : requested.IsSerif ? TimesRoman : Helvetica;
  return FindStandardFont(CStandardFontTable::GetStyle(family, requested.IsBold, requested.IsItalic));
}

// Tries the faces known to be good, then two with many characters, and at last every face by its
// code pages. For Latin with Japanese the first name tried is MSMincho.
CInstalledFontPtr CInstalledFontCollection::FindFontForCodePages(const CFontCharacteristics& requested) {
  EnsureLoaded();
  const std::shared_lock lock(m_lock);
  for (const auto& script : ScriptFaces) {
    if (!(requested.CodePageRange1 & script.codePages)) continue;
    // The name is enough here: the face's own code pages are not compared with the request.
    if (CInstalledFontPtr font = FindFirst(script.names)) return font;
  }
  if (CInstalledFontPtr font = Find(u"ArialUnicodeMS")) return font;
  if (CInstalledFontPtr font = Find(u"Arial"); font && font->HasCodePages(requested)) return font;
  // Every face would meet a request without code pages, so the search below would return an
  // arbitrary one.
  if (!requested.CodePageRange1 && !requested.CodePageRange2) return nullptr;
  const auto isRightStyle = [&](const CInstalledFontPtr& font) {
    return font->IsBold == requested.IsBold && font->IsItalic == requested.IsItalic;
  };
  CInstalledFontPtr other;
  for (const CInstalledFontPtr& font : m_fonts) {
    if (!font->HasCodePages(requested)) continue;
    if (isRightStyle(font)) return font;
    // Remembers the first face with the right script, to be used when none has the right style
    // too.
    if (!other) other = font;
  }
  return other;
}

CInstalledFontPtr CInstalledFontCollection::FindNearestFont(const CFontCharacteristics& requested) {
  EnsureLoaded();
  const std::shared_lock lock(m_lock);
  // Among equally distant faces the one added first wins. The result may still be unfit, which
  // callers can tell from its distance.
  const auto found =
      std::ranges::min_element(m_fonts, {}, [&](const auto& font) { return font->GetDistance(requested); });
  return found == m_fonts.end() ? nullptr : *found;
}

}  // namespace PDF
