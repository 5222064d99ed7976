// Finds the face for a font that is not embedded, by ever looser rules: its name, its script, its looks.
#include "font/installed/font_substitution.h"

#include <string_view>

#include "bse/system/trace.h"
#include "font/encoding/encoding.h"
#include "font/installed/built_in_fonts.h"
#include "font/installed/installed_font_collection.h"
#include "font/pdf/font.h"
#include "font/pdf/standard_fonts.h"
#include "pdf/library.h"

namespace PDF {

namespace {

constexpr char Component[] = "GetNearestFont";

// Office programs leave this family out like the standard ones, and the free twin of those has one for it too.
CInstalledFontPtr FindNarrowTwin(CInstalledFontCollection& installed, const BSE::CWString& name) {
  constexpr std::u16string_view Family = u"ArialNarrow";
  if (!name.StartsWith(Family.data())) return nullptr;
  BSE::CWString twin(u"LiberationSansNarrow");
  // Keeps whatever follows the family: "ArialNarrow,Bold" is looked for as
  // "LiberationSansNarrow,Bold".
  twin += name.GetData() + Family.size();
  return installed.FindFont(twin);
}

}  // namespace

void ReplaceByConfiguration(const char16_t* sectionName, BSE::CWString& name) {
  const BSE::CIniFile* configuration = CLibrary::GetInstance().GetFontsIni();
  const BSE::CIniFile::CSection* section = configuration ? configuration->GetSection(sectionName) : nullptr;
  // Without a configuration, a section or an entry the name stays as it is. Blanks are removed
  // because installed faces are registered without them.
  if (const BSE::WChar* other = section ? section->GetString(name) : nullptr) name = RemoveBlanks(other);
}

uint32_t CutStyle(BSE::CWString& name) {
  using Collection = CInstalledFontCollection;
  constexpr struct {
    const char16_t* suffix;
    uint32_t flags;
  } Styles[] = {{u",BoldItalic", Collection::NotBold | Collection::NotItalic},
                {u",Bold", Collection::NotBold},
                {u",Italic", Collection::NotItalic}};
  // The longest suffix has to come first, since ",Bold" is also found in ",BoldItalic".
  // "Arial,BoldItalic" becomes "Arial" and lacks both styles; whatever follows the suffix is cut
  // off too.
  for (const auto& [suffix, flags] : Styles) {
    if (const size_t start = name.Find(suffix); start != name.NotFound) {
      name.Truncate(start);
      return flags;
    }
  }
  return 0;
}

// The font must not be null. The flags stay 0 when a face of the right name and style is found;
// FindByName sets them itself when it has to give up the style.
CInstalledFontPtr CInstalledFontCollection::GetNearestFont(const CFont* font, std::vector<CInstalledFontPtr>* made,
                                                           uint32_t& flags) {
  flags = 0;
  BSE::CWString name = NormalizeFontName(font->GetUnicodeName());
  if (CInstalledFontPtr found = FindByName(*font, name, flags)) {
    BSE::Trace("D", Component, "Font %S replaced by installed font %S.", font->GetUnicodeName().GetData(),
               name.GetData());
    return found;
  }
  flags = Substituted;
  if (CInstalledFontPtr found = FindForScript(*font)) return found;
  return FindByLooks(*font, made);
}

// Leaves in name what the face was found under, for the caller's trace. The order matters: exact
// names come before a face that lacks the style, and the equivalents of a standard font come last.
CInstalledFontPtr CInstalledFontCollection::FindByName(const CFont& font, BSE::CWString& name, uint32_t& flags) {
  ReplaceByConfiguration(u"Replace", name);
  const int standard = CStandardFontTable::Find(name);
  if (standard >= 0) {
    // The name stays changed when this search fails, so the steps below work with the installed
    // name, such as "Arial,Bold", and no longer with that of the document.
    name = GetInstalledName(standard);
    if (CInstalledFontPtr found = FindFont(name)) return found;
  }
  ReplaceByConfiguration(u"Fonts", name);
  if (CInstalledFontPtr found = FindFont(name)) return found;
  if (CInstalledFontPtr found = FindNarrowTwin(*this, name)) return found;

  // A face can be made for a simple font with known characters, and that has the right style in the first place.
  const uint32_t lacking = CutStyle(name);
  // For other fonts the plain face is passed over, so that FindByLooks gets its chance to make one
  // in the right style.
  if (lacking && (font.IsComposite() || font.IsSymbolic() || !font.GetToUnicode()->HasUnicode())) {
    if (CInstalledFontPtr found = FindFont(name)) {
      flags = Substituted | lacking;
      return found;
    }
  }
  // Reaches the faces of equal widths, such as LiberationSans-Bold where "Arial,Bold" is not
  // installed.
  CInstalledFontPtr found = standard >= 0 ? FindStandardFont(standard) : nullptr;
  if (found) name = found->Name;
  return found;
}

CInstalledFontPtr CInstalledFontCollection::FindForScript(const CFont& font) {
  CFontCharacteristics requested;
  requested.CodePageRange1 = CFontCharacteristics::GetCodePages(font);
  // Latin alone says nothing about the script, so such fonts are left to FindByLooks. No style is
  // requested here, which makes the search prefer upright faces that are not bold.
  CInstalledFontPtr found = requested.CodePageRange1 != CodePageLatin ? FindFontForCodePages(requested) : nullptr;
  if (found)
    BSE::Trace("D", Component, "Font %S replaced by CJK font %S.", font.GetUnicodeName().GetData(),
               found->Name.GetData());
  return found;
}

CInstalledFontPtr CInstalledFontCollection::FindByLooks(const CFont& font, std::vector<CInstalledFontPtr>* made) {
  CFontCharacteristics requested;
  requested.SetFromFont(&font);
  CInstalledFontPtr nearest = FindNearestFont(requested);
  // A caller that passes no list gets an installed or built-in face, as there is nowhere to keep a
  // new one.
  if (made && CFontCharacteristics::IsTextFont(font)) {
    // A few missing characters are better than a face that is unfit as a whole.
    const bool hasAlternative = nearest && nearest->GetDistance(requested) < CFontCharacteristics::Unfit;
    // The new face goes into the caller's list and is not registered in the collection, so
    // searches for other fonts don't meet it.
    if (CInstalledFontPtr substitute = MakeVariableSubstitute(font, requested, hasAlternative))
      return made->emplace_back(substitute);
  }
  // Null means that no folder or caller has added a face: the built-in ones are registered by name
  // only and don't take part in the search by looks.
  if (!nearest) nearest = GetBuiltInTextFont(requested);
  BSE::Trace("D", Component, "Font %S replaced by nearest font %S.", font.GetUnicodeName().GetData(),
             nearest->Name.GetData());
  return nearest;
}

}  // namespace PDF
