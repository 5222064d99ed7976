// The fonts that a document makes for text of the library's own, each once.
#include "font/cmap/to_unicode.h"
#include "font/installed/installed_font_collection.h"
#include "font/pdf/font.h"
#include "font/pdf/font_dictionaries.h"
#include "font/pdf/standard_fonts.h"
#include "font/program/font_program.h"
#include "pdf/document/document.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

constexpr char WinAnsi[] = "WinAnsiEncoding";

// Lower case lets names that differ only in case share a font: "Arial" with "WinAnsiEncoding"
// gives "arial-winansiencoding". A null encoding gives the same key as an empty one.
std::string MakeKey(const BSE::WChar* name, const char* encoding) {
  BSE::CWString key = BSE::CWString(name) + u"-" + BSE::Utf8ToWide(encoding ? encoding : "");
  key.MakeLower();
  return std::string(BSE::WideToUtf8(key.GetView()).GetView());
}

}  // namespace

// Looks in the cache first, and stores the font only once it is complete. A failure is not stored,
// so the next call tries again.
CFont* CDocument::CreateStandardFont(const BSE::WChar* name, const char* encoding) {
  const std::string key = MakeKey(name, encoding);
  if (CFont* made = FindCached<CFont>(CachedFonts, key)) return made;
  CFontDictionaryWriter writer(*this);
  CFont* font = CFont::Create(this, writer.WriteNamedFont(name, encoding));
  if (!font) return nullptr;
  // From PDF 2.0 on no font goes without its metrics.
  if (const int standard = CStandardFontTable::Find(name); standard >= 0 && GetConformanceCode() >= CConformance::Pdf20)
    writer.AddMetrics(*font, CStandardFontTable::Get(standard));
  Cache(CachedFonts, key, font);
  return font;
}

// Loads the program of an installed face, writes a composite or a simple dictionary for it and
// wraps that in a font. The steps that can fail come before the font is cached.
CFont* CDocument::CreateInstalledFont(const BSE::WChar* name, const char* encoding) {
  const std::string key = MakeKey(name, encoding);
  if (CFont* made = FindCached<CFont>(CachedFonts, key)) return made;
  const CInstalledFontPtr installed = CInstalledFontCollection::Get().FindFont(name);
  const auto program = installed ? CFontProgram::Create(installed->GetData(), installed->Name, true) : nullptr;
  if (!program) return nullptr;
  // A Type 1 program gets WinAnsiEncoding even when "Identity-H" is asked for, so it never becomes
  // a composite font.
  if (!encoding || program->GetProgramType() == CFontProgram::Type1Program) encoding = WinAnsi;
  CFontDictionaryWriter writer(*this);
  const bool isComposite = std::string_view(encoding) == "Identity-H";
  const CObjectPtr dictionary =
      isComposite ? writer.WriteCompositeFont(*program) : writer.WriteSimpleFont(*program, encoding);
  // A face that goes by another name than its own is found again by that.
  if (installed->Name != GetNameOfProgram(*program))
    (isComposite ? dictionary["DescendantFonts"][0] : dictionary)->AddEntry("BaseFont", MakeName(installed->Name));
  // Created after BaseFont has its final value, because a font keeps the Unicode name that it
  // reads first.
  CFont* font = CFont::Create(this, dictionary);
  if (!font) return nullptr;
  CRangeArray glyphs, characters;  // several characters may share a glyph
  // The first array receives the ranges from characters to glyphs, the same that CCompoundFont
  // keeps as m_characters. Simple fonts skip this step, since their codes get Unicode values from
  // the encoding.
  if (isComposite && program->GetUnicodeRanges(glyphs, characters)) {
    glyphs.Normalize();
    // SetFromTable takes the ranges over, so they are normalized before. Asking for the map also
    // marks the font as changed, which keeps it in the cache when that is trimmed.
    font->CreateToUnicode()->SetFromTable(program->GetUnicodes(), std::move(glyphs));
  }
  Cache(CachedFonts, key, font);
  return font;
}

CFont* CDocument::GetDefaultFont() {
  // A failed attempt leaves the member null and is repeated at the next call.
  if (!m_defaultFont) m_defaultFont = CreateStandardFont(u"Helvetica", WinAnsi);
  return m_defaultFont;
}

}  // namespace PDF
