/*
 * Looks among the installed fonts for one to stand in for a document's font. FindSubstitute
 * normalizes the name and hands it to FindByName, which rewrites it step by step and searches
 * after each change. When no name leads to a font, the nearest one by looks is taken.
 */
#include "render/text/font_substitution.h"

#include "bse/system/trace.h"
#include "font/encoding/encoding.h"
#include "font/installed/font_substitution.h"
#include "font/installed/installed_font_collection.h"
#include "font/pdf/font.h"
#include "font/pdf/standard_fonts.h"

namespace PDF {

namespace {

CInstalledFontPtr FindByName(const CFont& font, BSE::CWString& name, uint32_t& flags) {
  CInstalledFontCollection& installed = CInstalledFontCollection::Get();
  ReplaceByConfiguration(u"Replace", name);
  if (const int standard = CStandardFontTable::Find(name); standard >= 0) {
    // From here on the installed name replaces the document's, so the later steps start from it
    // even if this search fails.
    name = CInstalledFontCollection::GetInstalledName(standard);
    if (CInstalledFontPtr found = installed.FindFont(name)) return found;
  }
  ReplaceByConfiguration(u"Fonts", name);
  if (CInstalledFontPtr found = installed.FindFont(name)) return found;
  // The codes of these fonts may tell no characters, so a relative found under a shortened name
  // could not be matched to them.
  if (font.IsSymbolic() || (font.IsComposite() && !(font.GetToUnicode() && font.GetToUnicode()->HasUnicode())))
    return nullptr;
  // What the name loses here goes into the flags, from which CSubstituteFont later adds boldness
  // or a slant.
  const uint32_t lacking = CutStyle(name);
  flags |= lacking;
  return lacking ? installed.FindFont(name) : nullptr;
}

}  // namespace

CInstalledFontPtr FindSubstitute(const CFont& font, std::vector<CInstalledFontPtr>& made, uint32_t& flags) {
  flags = CInstalledFontCollection::Substituted;
  BSE::CWString name = NormalizeFontName(font.GetUnicodeName());
  if (CInstalledFontPtr found = FindByName(font, name, flags)) {
    BSE::Trace("D", "Renderer", "Font %s replaced by installed font %S.", font.GetName(), name.GetData());
    return found;
  }
  return CInstalledFontCollection::Get().GetNearestFont(&font, &made, flags);
}

}  // namespace PDF
