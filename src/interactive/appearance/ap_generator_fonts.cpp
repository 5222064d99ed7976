// The choice of a font that can show a text.
#include <algorithm>

#include "bse/system/trace.h"
#include "edit/creator/creator.h"
#include "font/encoding/code_pages.h"
#include "font/encoding/simple_encoding.h"
#include "font/installed/installed_font_collection.h"
#include "font/pdf/font.h"
#include "interactive/appearance/ap_generator.h"
#include "interactive/appearance/da_parser.h"
#include "interactive/appearance/form_builder.h"

namespace PDF {

namespace {

constexpr char IdentityEncoding[] = "Identity-H", WindowsEncoding[] = "WinAnsiEncoding";
constexpr uint32_t WesternCodePages = 0x3F;  // those that the usual text faces have

bool IsTextFont(EStandardFont standard) { return standard != Symbol && standard != ZapfDingbats; }

bool HasCharacters(const IToUnicode* map, CTextView text) {
  return map && std::ranges::all_of(text, [map](BSE::WChar unit) {
           return unit <= ' ' || IsOtherSpace(unit) || map->GetCode(unit) != NoCode;
         });
}

// Those that have all its characters.
uint32_t GetCommonCodePages(CTextView text) {
  uint32_t common = text.empty() ? CodePageLatin : UINT32_MAX;
  for (BSE::WChar unit : text) {
    if (const uint32_t pages = GetCodePageBits(unit); pages == 0) {
      BSE::Trace("I", AnnotationTrace, "No code page found for Unicode U+%04X.", unit);
    } else if ((common &= pages) == 0) {
      BSE::Trace("I", AnnotationTrace, "Abort, text cannot be represented using single code page.");
      break;
    }
  }
  return common;
}

CInstalledFontPtr FindFaceForScript(uint32_t codePages) {
  CFontCharacteristics requested;
  requested.CodePageRange1 = codePages;
  return CInstalledFontCollection::Get().FindFontForCodePages(requested);
}

CFont* CreateCreatorFont(CCreator& creator, EStandardFont standard, CTextView text) {
  const uint32_t codePages = GetCommonCodePages(text);
  CInstalledFontPtr face = codePages & WesternCodePages ? nullptr : FindFaceForScript(codePages);
  if (!face) face = CInstalledFontCollection::Get().FindStandardFont(standard);
  const bool isPdfA = creator.GetVersion().IsPdfA();
  return face ? creator.CreateInstalledFont(face, isPdfA ? IdentityEncoding : WindowsEncoding, true, isPdfA) : nullptr;
}

// An installed face of that design, under any of its names.
CFont* CreateFullFont(CDocument& document, EStandardFont standard) {
  const auto create = [&](const BSE::WChar* name) { return document.CreateInstalledFont(name, IdentityEncoding); };
  if (CFont* font = create(BSE::Utf8ToWide(CStandardFontTable::Get(standard).alternativeName))) return font;
  for (const BSE::WChar* alias : CStandardFontTable::GetAliases(standard))
    if (CFont* font = create(alias)) return font;
  const CInstalledFontPtr substitute = CInstalledFontCollection::Get().FindStandardFont(standard);
  return substitute ? create(substitute->Name) : nullptr;
}

// The search is made once for each document, also when it finds nothing.
CFont* GetFullFont(CDocument& document, EStandardFont standard) {
  struct SFound : BSE::CObject {
    BSE::CObjectPtr<CFont> font;
  };
  const std::string key = std::string("FULL_") + CStandardFontTable::Get(standard).name;
  auto* found = document.FindCached<SFound>(CDocument::CachedFonts, key);
  if (!found) {
    document.Cache(CDocument::CachedFonts, key, found = new SFound);
    found->font = CreateFullFont(document, standard);
  }
  return found->font;
}

CFont* CreateDocumentFont(CDocument& document, EStandardFont standard, CTextView text) {
  const BSE::CWString name = BSE::Utf8ToWide(CStandardFontTable::Get(standard).name);
  if (!IsTextFont(standard)) return document.CreateStandardFont(name, nullptr);
  if (HasCharacters(&GetPDFDocEncoding(), text)) return document.CreateStandardFont(name, "PDFDocEncoding");
  CFont* full = GetFullFont(document, standard);
  if (full && HasCharacters(full->GetToUnicode(), text)) return full;
  const CInstalledFontPtr face = FindFaceForScript(GetCommonCodePages(text));
  CFont* script = face ? document.CreateInstalledFont(face->Name, IdentityEncoding) : nullptr;
  if (script && (!full || HasCharacters(script->GetToUnicode(), text))) return script;
  return full ? full : document.CreateStandardFont(name, WindowsEncoding);
}

}  // namespace

CFont* CAPGenerator::SelectFont(EStandardFont standard, CTextView text) {
  auto* creator = m_skipsCreatorFonts || !IsTextFont(standard) ? nullptr : dynamic_cast<CCreator*>(&m_formDocument);
  CFont* font = creator ? CreateCreatorFont(*creator, standard, text) : nullptr;
  if (!font) font = CreateDocumentFont(m_formDocument, standard, text);
  if (font) SetFont(font);
  return font;
}

bool CAPGenerator::SetDefaultAppearance(const CString& appearance, CTextView text) {
  CDAParser parser(&m_formDocument, appearance);
  parser.Read();  // what it has reached is better than nothing
  if (!SelectFont(parser.GetStandardFont(), text)) {
    BSE::Trace("E", AnnotationTrace, "Failed to create font.");
    return false;
  }
  const CGraphicsState& state = parser.GetState();
  SetFontSize(state.fontSize);
  SetStrokeColorSpace(state.strokeSpace);
  SetStrokeColor(state.strokeColor, state.strokePattern);
  SetFillColorSpace(state.fillSpace);
  SetFillColor(state.fillColor, state.fillPattern);
  return true;
}

}  // namespace PDF
