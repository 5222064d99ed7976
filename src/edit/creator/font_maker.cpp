/*
 * Make runs its steps in a fixed order: read the program, choose the kind of font, write the
 * dictionary, and let Finish hand the program over. ChooseKind may change the request, so the
 * later steps go by m_request and m_cmap and not by what the caller asked for. A null m_cmap means
 * a simple font throughout. A font that is not to be subset is written at once, while a subset
 * font stays locked in memory until its text is known and the functions of font_completion finish
 * it.
 */
#include "edit/creator/font_maker.h"

#include <cmath>

#include "bse/stream/memory_stream.h"
#include "edit/creator/code_page_file.h"
#include "edit/creator/error_codes.h"
#include "edit/creator/font_completion.h"
#include "font/cmap/to_unicode.h"
#include "font/pdf/compound_font.h"
#include "font/pdf/font_descriptor.h"
#include "font/pdf/simple_font.h"
#include "font/program/font_program_opentype.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

// A symbolic font has no encoding that would tell the characters of its codes.
void NameSymbolCodes(CFont& font) {
  // The font must have its program by now, so Finish calls this after SetFontProgram. Without a
  // glyph table no code is named.
  const std::vector<BSE::WChar>& unicodes = font.GetFontProgram()->GetUnicodes();
  const uint16_t* glyphs = font.GetGlyphIndexTable();
  for (int code = 0; glyphs && code < CFontProgram::SimpleCodeCount; ++code)
    if (glyphs[code] < unicodes.size() && unicodes[glyphs[code]])
      font.CreateToUnicode()->SetUnicode(code, unicodes[glyphs[code]]);
}

}  // namespace

CFontProgram::EUse GetProgramUse(bool isComposite, bool isSymbolic) {
  using enum CFontProgram::EUse;
  // Being composite outweighs being symbolic.
  return isComposite ? ForCIDFont : isSymbolic ? ForSymbolicFont : ForUnicodeFont;
}

// The request is copied, because ChooseKind changes it. Document, source and descriptors are held
// by reference and must outlive the maker.
CFontMaker::CFontMaker(CDocument& document, const SFontSource& source, const SFontRequest& request,
                       CSharedDescriptors& descriptors)
    : m_document(document), m_source(source), m_request(request), m_descriptors(descriptors), m_writer(document) {}

CFontMaker::~CFontMaker() = default;

CFont* CFontMaker::Make() {
  if (!ReadProgram()) {
    BSE::ReportError(m_document.GetFile(), new BSE::CError(Code::UnreadableFontProgram));
    return nullptr;
  }
  ChooseKind();
  std::optional<SCIDMap> map;
  if (m_cmap) {
    // For an Identity CMap the program itself tells the CIDs; for the others the CMap does, by way
    // of the characters. A map that cannot be made ends the work before anything is written.
    map = m_isIdentity ? SCIDMap::OfProgram(*m_program, m_characters) : SCIDMap::OfCMap(*m_cmap, m_characters, m_name);
    if (!map) return nullptr;
  }
  CFont* font = CFont::Create(&m_document, map ? WriteCompositeFont(*map) : WriteSimpleFont());
  if (!font) return nullptr;
  // From here on the document has the font, even if Finish fails and the caller gets null.
  m_document.Hold(font);
  if (auto* simple = dynamic_cast<CSimpleFont*>(font)) simple->ForbidGuessing();
  // The CIDs are moved out of the map, so it must not be used for them afterwards.
  if (map) font->CreateToUnicode()->SetFromTable(map->unicodes, std::move(map->cids));
  return Finish(*font) ? font : nullptr;
}

// Of an OpenType file only the outlines are kept; names and characters are told by its other tables.
bool CFontMaker::ReadProgram() {
  m_program = CFontProgram::Create(m_source.data, m_request.faceName, true);
  if (!m_program || !m_program->IsWhole()) return false;
  // Name and characters are read before the inner program replaces the OpenType one, which goes
  // away with that assignment.
  m_name = GetNameOfProgram(*m_program);
  m_characters = GetCharactersOfProgram(*m_program);
  if (auto* openType = dynamic_cast<CFontProgramOpenType*>(m_program.get()))
    m_program = openType->ExtractInnerProgram();
  return m_program != nullptr;
}

void CFontMaker::ChooseKind() {
  m_cmap = CCJKTables::FindCMap(m_request.encoding);
  auto* cff = dynamic_cast<CFontProgramType1C*>(m_program.get());
  // Only a request for a predefined CMap calls for the conversion. A CFF program that is keyed by
  // names otherwise stays so and becomes a simple font below.
  if (cff && m_cmap && !cff->IsCIDKeyed()) cff->ConvertToCIDKeyed();
  m_isTrueType = m_program->GetFontFileType() == CFontProgram::TrueTypeProgram;
  m_isSymbolic = m_program->GetFlags() & FontFlag::Symbolic;
  // Without CIDs a composite font is impossible, so the font becomes a simple one with
  // WinAnsiEncoding, whatever encoding was asked for.
  if (!m_program->IsCIDKeyed()) {
    m_cmap = nullptr;
    m_request.encoding = "WinAnsiEncoding";
    return;
  }
  // A CFF program of CIDs has no names for a simple font to go by, and nobody could guess the codes of a symbolic
  // TrueType font that is left out. In an embedded program the CIDs of a predefined CMap would be the wrong glyphs.
  if (m_cmap ? m_request.embed : !m_isTrueType || (m_isSymbolic && !m_request.embed))
    m_cmap = CCJKTables::FindCMap(m_cmap && m_cmap->writingMode ? "Identity-V" : "Identity-H");
  m_isIdentity = m_cmap && std::string_view(m_cmap->name).starts_with("Identity-");
  // The codes of an Identity font mean something only together with its program. One that was to
  // be left out is therefore embedded after all, but as a subset.
  if (m_isIdentity && !m_request.embed) m_request.embed = m_request.subset = true;
}

CObjectPtr CFontMaker::GetDescriptor() {
  // Digest and name together tell programs apart, so fonts made from the same file share one
  // descriptor.
  const std::string key = m_source.digest + '-' + BSE::WideToUtf8(m_name.GetView()).GetData();
  // An embedded font gets a descriptor of its own, since its font file is entered there and may be
  // cut down for that font alone.
  if (!m_request.embed && m_descriptors.contains(key)) return m_descriptors[key];
  CObjectPtr descriptor = m_writer.WriteDescriptor(*m_program, m_name);
  // The width of glyph 0 stands in for codes outside Widths. Composite fonts have DW for this.
  if (const int64_t width = GetRoundedWidth(*m_program, 0); width != 0 && !m_cmap)
    descriptor->AddEntry("MissingWidth", MakeInteger(width));
  if (!m_request.embed) return m_descriptors[key] = descriptor;

  const CObjectPtr file = MakeNumbered(*m_document.GetFile(), MakeDictionary());
  file->Encode(BSE::MakeObject<BSE::CMemoryStream>(), nullptr, nullptr);  // until the program is embedded
  // The key depends on the format of the program, so it is asked for and not fixed here.
  descriptor->AddEntry(CFontDescriptor::GetFontFileKey(m_program->GetFontFileType()), file);
  return descriptor;
}

CObjectPtr CFontMaker::WriteSimpleFont() {
  CGlyphNameTable names{};
  // A symbolic font is written without Encoding, and its codes go through the program's own table.
  // For the others this call fills the names that the next step looks up.
  const CObjectPtr encoding = m_isSymbolic ? nullptr : ReadCodePage(m_request.encoding, *m_program, names);
  std::vector<uint16_t> glyphs =
      m_program->GetCodeToGlyphMap(names.size(), m_isSymbolic, m_isSymbolic ? nullptr : names.data());
  // Exactly one glyph for each code, so that Widths and LastChar agree. Codes without one get
  // NoGlyph.
  glyphs.resize(names.size(), NoGlyph);
  const CObjectPtr widths = MakeArray();
  for (uint16_t glyph : glyphs) widths->Add(MakeInteger(GetRoundedWidth(*m_program, glyph)));
  const CObjectPtr descriptor = GetDescriptor();
  // A font that is embedded without waiting for its text can still lose the glyphs that none of
  // its codes reaches. The widths were taken before this.
  if (m_request.embed && !m_request.subset) CutDownTo(glyphs);
  return AddEntries(m_writer.WriteFont(m_isTrueType ? "TrueType" : "Type1", m_name),
                    {{"FontDescriptor", descriptor},
                     {"Encoding", encoding},
                     {"FirstChar", MakeInteger(0)},
                     {"LastChar", MakeInteger(glyphs.size() - 1)},
                     {"Widths", widths}});
}

void CFontMaker::CutDownTo(const std::vector<uint16_t>& glyphs) {
  std::vector<uint8_t>& usage = m_program->GetGlyphUsage();
  for (uint16_t glyph : glyphs)
    if (glyph < usage.size()) usage[glyph] = 1;
  // If the set of glyphs cannot be completed, the program stays whole.
  if (m_program->CompleteGlyphUsage()) m_program->Subset(GetProgramUse(false, m_isSymbolic));
}

CObjectPtr CFontMaker::WriteCompositeFont(const SCIDMap& map) {
  const int64_t defaultWidth = GetRoundedWidth(*m_program, 0);
  const CObjectPtr widths = MakeWidthRuns(map.glyphs.size(), defaultWidth, [&](int cid) {
    // A CID without a glyph is given the default width, the same that goes into the dictionary as
    // such.
    return map.glyphs[cid] == NoGlyph ? defaultWidth : GetRoundedWidth(*m_program, map.glyphs[cid]);
  });
  CObjectPtr font = m_writer.WriteCompositeFont(*m_program, m_name, *m_cmap, GetDescriptor(), defaultWidth, widths);
  // With Identity codes the CID of a TrueType font is the glyph number itself, so no table is
  // needed.
  if (m_isIdentity && m_isTrueType) font["DescendantFonts"][0]->AddEntry("CIDToGIDMap", MakeName("Identity"));
  // A subset gets its map in CompleteCIDFont, once the used glyphs are known.
  if (m_isIdentity && !m_request.subset)
    AddEntries(font, {{"ToUnicode", CreateToUnicodeCMap(m_document, nullptr, map.unicodes.size(), map.unicodes.data(),
                                                        true, false, m_name)}});
  return font;
}

// Hands the program to whoever needs it, and writes the font unless it has to wait for its text.
bool CFontMaker::Finish(CFont& font) {
  constexpr int WesternCodePage = 1252;
  if (m_request.embed) {
    CFontFile* file = font.GetFontDescriptor()->GetFontFile(&font);
    // The program now belongs to the font file and m_program is empty, so the rest goes by the
    // flags from ChooseKind.
    file->SetFontProgram(std::move(m_program));
    if (m_isSymbolic && !m_cmap) NameSymbolCodes(font);
    if (!m_request.subset && !file->Embed(GetProgramUse(m_cmap, m_isSymbolic), "FlateDecode")) return false;
  } else if (!m_cmap && m_isTrueType) {
    BSE::MakeObject<CCompoundFont>(&font, WesternCodePage, m_source.stream, m_request.faceName, m_program.release(),
                                   true);  // the font holds it
  }
  // A finished font is written out right away. A subset is locked instead, as its entries are
  // still to change.
  if (!m_request.subset) return font.GetObject()->Flush(true);
  font.GetObject()->Lock();
  return true;
}

}  // namespace PDF
