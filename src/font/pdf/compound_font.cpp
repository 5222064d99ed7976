/*
 * Sets text of one font program in several member fonts: FindCodePage picks a page for a
 * character, GetFont returns the member of that page and makes it on first demand, and Finish
 * writes the simple members that were held back. Simple members are built here and share the base
 * font's name and descriptor, while composite ones come from the document through IFontCreator.
 * Finish reads the usage flags of the members, so it has to run after the last text is set.
 */
#include "font/pdf/compound_font.h"

#include <cmath>

#include "font/cmap/to_unicode.h"
#include "font/encoding/code_pages.h"
#include "font/encoding/simple_encoding.h"
#include "font/pdf/font.h"
#include "font/pdf/font_dictionaries.h"
#include "font/program/font_program.h"
#include "font/type1/pfb.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

// The Widths array, FirstChar and LastChar of a simple member all follow this range: 255 - 32 + 1
// = 224 codes.
constexpr int FirstMemberCode = ' ', LastMemberCode = 255;

// `bit` is a position both in the mask of a character and in the program's m_codePageBits[0]. The
// longest name, "UniCNS-UCS2-H", has 13 characters and fills `cmap` together with its terminator.
struct SCodePageBit {
  int codePage, bit;
  char cmap[14];  // for those of two bytes
};

// In the order in which they are preferred.
constexpr SCodePageBit CodePageBits[] = {{1252, 0, ""},
                                         {1250, 1, ""},
                                         {1251, 2, ""},
                                         {1253, 3, ""},
                                         {1254, 4, ""},
                                         {1255, 5, ""},
                                         {1256, 6, ""},
                                         {1257, 7, ""},
                                         {874, 16, ""},
                                         {ShapesCodePage, ShapesCodePageBit, ""},
                                         {932, 17, "UniJIS-UCS2-H"},
                                         {936, 18, "UniGB-UCS2-H"},
                                         {949, 19, "UniKS-UCS2-H"},
                                         {950, 20, "UniCNS-UCS2-H"}};

// Only names that deviate from WinAnsiEncoding are listed. A null result leaves the code to the
// base encoding, which also covers the codes below FirstMemberCode.
CObjectPtr MakeMemberEncoding(const char* const* names) {
  const CObjectPtr differences = MakeDifferences([&](int code) {
    const bool isNamed = code >= FirstMemberCode && PFB::NamesGlyph(names[code]);
    return isNamed && std::string_view(names[code]) != GetWinAnsiEncoding().GetGlyphName(code) ? names[code] : nullptr;
  });
  return MakeDictionary(
      {{"Type", MakeName("Encoding")}, {"BaseEncoding", MakeName("WinAnsiEncoding")}, {"Differences", differences}});
}

// CreateToUnicode derives the map from the font's encoding when there is none. The result tells
// whether the dictionary has the entry afterwards.
bool AddToUnicode(CFont& font) {
  const CObjectPtr map =
      CFontDictionaryWriter(*font.GetDocument()).WriteToUnicode(*font.CreateToUnicode(), font.GetUnicodeName());
  return AddEntries(font, {{"ToUnicode", map}})["ToUnicode"];
}

}  // namespace

CCompoundFont::CCompoundFont(CFont* base, int codePage, BSE::IStream* source, const BSE::WChar* faceName,
                             CFontProgram* program, bool ownsProgram)
    : m_base(base),
      m_source(source),
      m_faceName(faceName ? faceName : u""),
      m_program(program),
      m_ownedProgram(ownsProgram ? program : nullptr),
      m_conformance(base->GetDocument()->GetVersion()) {
  // The constructor has no use for the second array, but GetUnicodeRanges fills both.
  CRangeArray glyphs;
  program->GetUnicodeRanges(m_characters, glyphs);
  m_characters.Normalize();
  // A program that doesn't tell its code pages counts as made for all of them, so that
  // FindCodePage goes by the character alone.
  if (!program->GetCodePageRanges(m_codePageBits)) m_codePageBits[0] = UINT32_MAX;
  Add(codePage, base);
}

// Defined here because m_ownedProgram needs the complete CFontProgram, which the header only
// declares.
CCompoundFont::~CCompoundFont() = default;

IFontCreator* CCompoundFont::GetCreator() const { return dynamic_cast<IFontCreator*>(m_base->GetDocument()); }

// A null member is not stored, so the next GetFont for that page tries again.
CFont* CCompoundFont::Add(int codePage, CFont* member) {
  if (!member) return nullptr;
  // This makes IsChanged true for the member, so CFontCache::Trim keeps it. The plain pointers in
  // m_members count on that; a counted pointer there would close a cycle with this one.
  member->m_compoundFont = this;
  member->m_codePage = codePage;
  return m_members[codePage] = member;
}

int CCompoundFont::FindCodePage(BSE::WChar character) const {
  // A page of one byte needs only the character, while an East Asian page also needs the program's
  // bit.
  const uint32_t bits = PDF::GetCodePageBits(character), eastAsianBits = IsPdfA1() ? 0 : bits & m_codePageBits[0];
  // The first match in table order wins. A character with bits 0x20001 gets 1252 although bit 17
  // offers 932. With 0x20000 and a program that has only bit 0, no page is left and the identity
  // font takes it.
  for (const SCodePageBit& page : CodePageBits)
    if ((*page.cmap ? eastAsianBits : bits) >> page.bit & 1) return page.codePage;
  return IdentityCodePage;
}

CFont* CCompoundFont::GetFont(int codePage) {
  if (const auto member = m_members.find(codePage); member != m_members.end()) return member->second;
  IFontCreator* creator = GetCreator();
  if (!creator) return nullptr;
  // A page with a list of glyph names becomes a simple font; the others go on to a composite one.
  if (const auto names = GetCodePageGlyphNames(codePage)) return Add(codePage, MakeSimpleMember(names->data()));

  const SCodePageBit* page = std::ranges::find(CodePageBits, codePage, &SCodePageBit::codePage);
  const bool hasCMap = page != std::end(CodePageBits) && *page->cmap && !IsPdfA1();
  // The recursion ends after one step, because IdentityCodePage fails this test. The member is
  // stored under IdentityCodePage and not under the page asked for, so pages without a font of
  // their own share it.
  if (!hasCMap && codePage != IdentityCodePage) return GetFont(IdentityCodePage);
  const BSE::WChar* face = m_faceName.IsEmpty() ? nullptr : m_faceName.GetData();
  // The last two arguments are `subset` and `embed`: a member with an East Asian CMap is not
  // embedded, the identity font is.
  return Add(codePage, creator->CreateFont(m_source, face, hasCMap ? page->cmap : "Identity-H", true, !hasCMap));
}

CObjectPtr CCompoundFont::MakeWidths(const char* const* names) const {
  std::vector<uint16_t> glyphs = m_program->GetCodeToGlyphMap(CFontProgram::SimpleCodeCount, false, names);
  // The subspan below and the range from FirstChar to LastChar need a full table, however short
  // the map is. Added codes get glyph 0 and thus width 0.
  glyphs.resize(CFontProgram::SimpleCodeCount);
  const std::vector<double>& widths = m_program->GetWidths();
  CObjectPtr array = MakeArray();
  for (uint16_t glyph : std::span(glyphs).subspan(FirstMemberCode))
    array->Add(MakeInteger(glyph && glyph < widths.size() ? std::llround(widths[glyph]) : 0));
  return array;
}

CFont* CCompoundFont::MakeSimpleMember(const char* const* names) {
  CDocument* document = m_base->GetDocument();
  const CObjectPtr dictionary =
      AddEntries(document->GetFile()->CreateObject(), {{"Type", MakeName("Font")},
                                                       {"Subtype", MakeName(IsPdfA1() ? "Type1" : "TrueType")},
                                                       {"BaseFont", m_base->Get("BaseFont")},
                                                       {"FirstChar", MakeInteger(FirstMemberCode)},
                                                       {"LastChar", MakeInteger(LastMemberCode)},
                                                       {"Widths", MakeWidths(names)},
                                                       {"FontDescriptor", m_base->Get("FontDescriptor")},
                                                       {"Encoding", MakeMemberEncoding(names)}});
  CFont* member = CFont::Create(document, dictionary);
  // The map goes in before the dictionary is flushed below. Members for PDF/A-1 do without it.
  if (!member || (!IsPdfA1() && !AddToUnicode(*member))) return nullptr;
  // A member follows its base: while the base is locked, the member waits for Finish as well, else
  // it is written at once.
  if (m_base->GetObject()->IsLocked())
    dictionary->Lock();
  else
    dictionary->Flush(true);
  return member;
}

// A member that showed nothing has nothing to complete, and is written as it is.
bool CCompoundFont::Finish() {
  IFontCreator* creator = GetCreator();
  for (const auto& [codePage, member] : m_members) {
    const CObjectPtr& dictionary = member->GetObject();
    // Unlocked members were written when they were made, and composite ones are not completed
    // here.
    if (!dictionary->IsLocked() || member->IsComposite()) continue;
    const bool isUsed = std::ranges::any_of(member->GetUsageFlags(), std::identity());
    // Without a creator a used member can't be completed. A failure ends the loop and leaves the
    // later members locked.
    if (isUsed && !(creator && creator->CompleteSimpleFont(member))) return false;
    dictionary->Unlock();
    if (!dictionary->Flush(true)) return false;
  }
  return true;
}

}  // namespace PDF
