// The choice of a font that can show a text.
#include <algorithm>
#include <functional>
#include <set>

#include "bse/system/trace.h"
#include "edit/creator/created_fonts.h"
#include "edit/creator/creator.h"
#include "font/encoding/code_pages.h"
#include "font/encoding/simple_encoding.h"
#include "font/installed/installed_font_collection.h"
#include "font/pdf/font.h"
#include "font/program/font_program.h"
#include "interactive/appearance/ap_generator.h"
#include "interactive/appearance/da_parser.h"
#include "interactive/appearance/form_builder.h"

namespace PDF {

namespace {

// The first takes two-byte codes and can reach any glyph of a face; the second has one byte for
// each character and so only a small fixed set.
constexpr char IdentityEncoding[] = "Identity-H", WindowsEncoding[] = "WinAnsiEncoding";

bool IsTextFont(EStandardFont standard) { return standard != Symbol && standard != ZapfDingbats; }

// Without a map the answer is false, even for an empty text; with one, an empty text passes. Units
// up to the space count as present, so line breaks and tabs never rule a font out.
bool HasCharacters(const IToUnicode* map, CTextView text) {
  return map && std::ranges::all_of(text, [map](BSE::WChar unit) {
           return GetPlainUnit(unit) <= ' ' || map->GetCode(GetPlainUnit(unit)) != NoCode;
         });
}

// Those that have all its characters.
uint32_t GetCommonCodePages(CTextView text) {
  // All bits are set at the start so that the first known character brings its own pages in
  // unchanged. Pages 011 and then 110 leave 010; a further 001 leaves 0, which ends the loop and
  // is returned.
  uint32_t common = text.empty() ? CodePageLatin : UINT32_MAX;
  for (BSE::WChar unit : text) {
    // A character without any code page is passed over and does not narrow the result. A text of
    // nothing but such characters therefore returns all bits.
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

// An installed face of that design, under any of its names, else the built-in one that is like it.
CInstalledFontPtr FindFaceForDesign(EStandardFont standard) {
  CInstalledFontCollection& installed = CInstalledFontCollection::Get();
  if (CInstalledFontPtr face = installed.FindFont(BSE::Utf8ToWide(CStandardFontTable::Get(standard).alternativeName)))
    return face;
  for (const BSE::WChar* alias : CStandardFontTable::GetAliases(standard))
    if (CInstalledFontPtr face = installed.FindFont(alias)) return face;
  // Asked only after the names have failed; the built-in face comes last, since it need not be
  // installed.
  const CInstalledFontPtr face = installed.FindStandardFont(standard);
  return face ? face : installed.FindBuiltInFont(standard);
}

// The characters of a face, read once for each document.
struct SFace : BSE::CObject {
  // Null only for a null face. The document's cache keeps the object under the name of the face,
  // so callers get a plain pointer that they must not delete, and equal pointers mean the same
  // face. ChooseFaces relies on that to avoid duplicates.
  static SFace* Get(CDocument& document, const CInstalledFontPtr& installed) {
    if (!installed) return nullptr;
    const std::string key = std::string("FACE_") + BSE::WideToUtf8(installed->Name.GetView()).GetData();
    if (SFace* known = document.FindCached<SFace>(CDocument::CachedOthers, key)) return known;
    auto* face = new SFace;
    // Cached before the program is read. A face whose program cannot be loaded thus stays known
    // with no characters and is not read again; it then has only blanks and control characters.
    document.Cache(CDocument::CachedOthers, key, face);
    face->installed = installed;
    if (const auto program = CFontProgram::Create(installed->GetData(), installed->Name, true))
      face->characters = GetCharactersOfProgram(*program);
    return face;
  }

  // Must treat blanks as HasCharacters does, or a line break would count as a missing character
  // and start a search for further faces.
  bool Has(BSE::WChar unit) const { return GetPlainUnit(unit) <= ' ' || characters.Find(GetPlainUnit(unit)); }
  bool HasAll(CTextView text) const { return std::ranges::all_of(text, std::bind_front(&SFace::Has, this)); }

  CInstalledFontPtr installed;
  CRangeArray characters;
};

// One face that has the whole text, else several that have as much of it as can be had together.
std::vector<SFace*> ChooseFaces(CDocument& document, EStandardFont standard, CTextView text) {
  // The steps go from cheap to costly: the face of the design, one face for the code pages that
  // the whole text shares, and only then a collection of faces for what the first one lacks.
  const auto forScript = [&](uint32_t codePages) { return SFace::Get(document, FindFaceForScript(codePages)); };
  SFace* usual = SFace::Get(document, FindFaceForDesign(standard));
  if (usual->HasAll(text)) return {usual};
  if (SFace* script = forScript(GetCommonCodePages(text)); script && script->HasAll(text)) return {script};

  // The order matters: the face of the design stays first, and SelectFont makes the font of the
  // first entry the current one.
  std::vector<SFace*> faces = {usual};
  std::vector<BSE::WChar> missing;
  // Keeps repeated characters out of the list, while that list stays in the order of the text.
  std::set<BSE::WChar> met;
  for (BSE::WChar unit : text)
    if (!usual->Has(unit) && met.insert(unit).second) missing.push_back(unit);
  std::set<uint32_t> tried;
  // A face is taken only if it has at least one character that is still missing. Those it has are
  // removed at once, so the next face is judged by the remainder alone.
  const auto addIfUseful = [&](SFace* face) {
    if (!face || std::ranges::find(faces, face) != faces.end()) return;
    if (std::erase_if(missing, [face](BSE::WChar unit) { return face->Has(unit); }) > 0) faces.push_back(face);
  };
  const auto addFace = [&](uint32_t codePages) {
    // A set of code pages is searched for once, even if it led to no useful face, and nothing is
    // searched for when no character is missing.
    if (missing.empty() || !tried.insert(codePages).second) return;  // reading one takes long
    addIfUseful(forScript(codePages));
  };
  // The missing characters may well share a code page where the whole text has none, for instance
  // Greek words in a text that is otherwise Latin.
  addFace(GetCommonCodePages(missing));
  // Goes over a copy, because addFace removes elements from the list during the loop. The loops
  // after it then try each code page singly: codePages & -codePages is the lowest set bit, and
  // codePages &= codePages - 1 clears it, so 1100 gives 0100 and then 1000.
  for (BSE::WChar unit : std::vector(missing)) addFace(GetCodePageBits(unit));
  // Hardly any face has all the code pages of a letter that many scripts share.
  for (BSE::WChar unit : std::vector(missing))
    for (uint32_t codePages = GetCodePageBits(unit); codePages != 0; codePages &= codePages - 1)
      addFace(codePages & -codePages);
  // The last resort. What is missing even now is left out of account, and the faces found so far
  // are returned.
  if (!missing.empty()) addIfUseful(SFace::Get(document, CInstalledFontCollection::Get().FindBuiltInFont(standard)));
  return faces;
}

// Null when no such face is installed; ChooseFonts then goes on to a plain standard font. For
// PDF/A the two-byte encoding is used, otherwise the one-byte one.
CFont* CreateCreatorFont(CCreator& creator, EStandardFont standard) {
  const CInstalledFontPtr face = CInstalledFontCollection::Get().FindStandardFont(standard);
  const bool isPdfA = creator.GetVersion().IsPdfA();
  return face ? creator.CreateInstalledFont(face, isPdfA ? IdentityEncoding : WindowsEncoding, true, isPdfA) : nullptr;
}

}  // namespace

CFont* CAPGenerator::CreateFontForFace(const CInstalledFont& face) {
  // A painted form asks the document for a font by the name of the face; a stored one goes through
  // the fonts kept for the document by CCreatedFonts.
  if (m_use == EFormUse::Painted) return m_formDocument.CreateInstalledFont(face.Name, IdentityEncoding);
  return CCreatedFonts::Of(m_formDocument).Get(face, {face.Name, IdentityEncoding, true, true});
}

// What is stored will be shown where other fonts are installed, or none: only the standard ones are everywhere.
std::vector<CFont*> CAPGenerator::ChooseFonts(EStandardFont standard, CTextView text) {
  const BSE::CWString name = BSE::Utf8ToWide(CStandardFontTable::Get(standard).name);
  // The symbol fonts have encodings of their own, so none is given, and the text is not checked
  // against them.
  if (!IsTextFont(standard)) return {m_formDocument.CreateStandardFont(name, nullptr)};
  const bool isPlain = HasCharacters(&GetPDFDocEncoding(), text);
  // A document that is not being created fails the cast and takes the next step. So does a text
  // with characters outside PDFDocEncoding, whatever the document.
  if (auto* creator = m_skipsCreatorFonts ? nullptr : dynamic_cast<CCreator*>(&m_formDocument); creator && isPlain)
    if (CFont* font = CreateCreatorFont(*creator, standard)) return {font};
  if (isPlain) return {m_formDocument.CreateStandardFont(name, "PDFDocEncoding")};
  std::vector<CFont*> fonts;
  for (const SFace* face : ChooseFaces(m_formDocument, standard, text))
    if (CFont* font = CreateFontForFace(*face->installed)) fonts.push_back(font);
  // The list is never empty, which lets SelectFont look at its first element. That element itself
  // can still be null.
  if (fonts.empty()) fonts.push_back(m_formDocument.CreateStandardFont(name, WindowsEncoding));
  return fonts;
}

// On failure the fonts selected before stay in force, because m_fonts is replaced only after the
// check. The whole list is kept, not just the current font.
CFont* CAPGenerator::SelectFont(EStandardFont standard, CTextView text) {
  std::vector<CFont*> fonts = ChooseFonts(standard, text);
  if (!fonts[0]) return nullptr;
  m_fonts = std::move(fonts);
  SetFont(m_fonts[0]);
  return m_fonts[0];
}

bool CAPGenerator::SetDefaultAppearance(const CString& appearance, CTextView text) {
  CDAParser parser(&m_formDocument, appearance);
  parser.Read();  // what it has reached is better than nothing
  // The parser's state has no font, so the font is chosen separately, from the name and the text.
  // If that fails, size and colours remain as they were.
  if (!SelectFont(parser.GetStandardFont(), text)) {
    BSE::Trace("E", AnnotationTrace, "Failed to create font.");
    return false;
  }
  const CGraphicsState& state = parser.GetState();
  SetFontSize(state.fontSize);
  // The space has to come before the colour, since in PDF the choice of a colour space resets the
  // colour to its initial value.
  SetStrokeColorSpace(state.strokeSpace);
  SetStrokeColor(state.strokeColor, state.strokePattern);
  SetFillColorSpace(state.fillSpace);
  SetFillColor(state.fillColor, state.fillPattern);
  return true;
}

}  // namespace PDF
