/*
 * Finds an installed font that stands in for a font of the document. The name is tried first: it
 * is normalized, passed through the font configuration and looked up among the standard and the
 * installed fonts. When that leads nowhere, the collection is asked for the nearest font.
 */
#include "render/page/font_substitution.h"

#include "bse/ini_file.h"
#include "bse/trace.h"
#include "font/encoding/encoding.h"
#include "font/font.h"
#include "font/installed/installed_font_collection.h"
#include "font/standard_fonts.h"
#include "pdf/library.h"

namespace PDF {

namespace {

const BSE::WChar* Wide(const char16_t* text) { return reinterpret_cast<const BSE::WChar*>(text); }

// Replaces the name by what a section of the font configuration has for it.
bool ReplaceByConfiguration(const char16_t* sectionName, BSE::CWString& name) {
  BSE::CIniFile* configuration = CLibrary::Get().GetFontsIni();
  BSE::CIniFile::CSection* section = configuration ? configuration->GetSection(Wide(sectionName)) : nullptr;
  // A missing configuration, section or entry leaves the name as it was.
  const BSE::WChar* other = section ? section->GetString(name) : nullptr;
  if (!other) return false;
  name = NormalizeFontName(other);
  return true;
}

// "Name,BoldItalic" without its style.
bool CutStyle(BSE::CWString& name) {
  size_t end = name.Find(Wide(u",Bold"));
  if (end == name.NotFound) end = name.Find(Wide(u",Italic"));
  if (end == name.NotFound) return false;
  name.SetMid(0, end);
  return true;
}

// Changes the name as it goes, so that the caller's trace shows the one that matched.
CInstalledFontPtr FindByName(const CFont& font, BSE::CWString& name) {
  CInstalledFontCollection& installed = CInstalledFontCollection::Get();
  ReplaceByConfiguration(u"Replace", name);
  if (const int standard = CStandardFontTable::Find(name); standard >= 0) {
    // A standard font that isn't found falls through to the search by name.
    if (CInstalledFontPtr found = installed.FindStandardFont(standard)) return found;
  }
  ReplaceByConfiguration(u"Fonts", name);
  if (CInstalledFontPtr found = installed.FindFont(name)) return found;
  // For symbolic fonts, and composite ones without Unicode values, only the full name counts: a
  // cut one is not tried.
  if (font.IsSymbolic() || (font.IsComposite() && !(font.GetToUnicode() && font.GetToUnicode()->HasUnicode())))
    return nullptr;
  return CutStyle(name) ? installed.FindFont(name) : nullptr;
}

}  // namespace

CInstalledFontPtr FindSubstitute(const CFont& font, std::vector<CInstalledFontPtr>& made, uint32_t& flags) {
  flags = CInstalledFontCollection::Substituted;
  BSE::CWString name = NormalizeFontName(font.GetUnicodeName());
  if (CInstalledFontPtr found = FindByName(font, name)) {
    BSE::Trace("D", "Renderer", "Font %s replaced by installed font %S.", font.GetName(), name.GetData());
    return found;
  }
  return CInstalledFontCollection::Get().GetNearestFont(&font, &made, flags);
}

}  // namespace PDF
