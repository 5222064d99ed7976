/*
 * Finds glyphs in a face that is not the document's own, where glyph numbers seldom agree and
 * codes must mostly pass through characters or names. The constructor picks the face and settles,
 * from the font's name and encoding, which of these ways is open. FindGlyph then tries a vertical
 * form, the face's own glyph and a built-in reserve face in turn, and adds the bold, slant, turn
 * or narrowing that the substitute needs.
 */
#include "render/text/substitute_font.h"

#include <algorithm>
#include <string_view>

#include "font/encoding/canonical_equivalents.h"
#include "font/encoding/simple_encoding.h"
#include "font/installed/built_in_fonts.h"
#include "font/installed/installed_font_collection.h"
#include "font/pdf/font.h"
#include "font/pdf/standard_fonts.h"
#include "render/text/font_substitution.h"
#include "render/text/renderer_fonts.h"

namespace PDF {

namespace {

// Characters of Adobe-Japan1 that lie on their side, while a substitute has them upright.
constexpr unsigned RotatedCIDs[][2] = {{7887, 7916}, {8720, 9353}, {12870, 13319}, {16469, 16778}, {20961, 21070}};

// Punctuation, and at the same place its form for writing downwards.
constexpr std::u16string_view HorizontalForms = u"，、。〖〗…‥—（）｛｝〔〕【】《》〈〉「」『』［］";
// The places must match one by one: the first, the comma, gives the first here. Each form is a
// single char16_t, so an index counts characters.
constexpr std::u16string_view VerticalForms = u"︐︑︒︗︘︙︰︱︵︶︷︸︹︺︻︼︽︾︿﹀﹁﹂﹃﹄﹇﹈";
static_assert(HorizontalForms.size() == VerticalForms.size());

// The canonical equivalent helps where a face has only one of two codes for the same character. 0
// stands for no character and is never looked up.
unsigned FindCharacterOrEquivalent(const CFontFace& face, unsigned character) {
  if (!character) return 0;
  if (const unsigned glyph = face.FindCharacter(character)) return glyph;
  const unsigned equivalent = GetCanonicalEquivalent(character);
  return equivalent ? face.FindCharacter(equivalent) : 0;
}

// Whether the CIDs of a font tell no characters, but the places of glyphs in the TrueType file that was left out.
bool HasOnlyGlyphNumbers(const CFont& font) {
  return font.IsComposite() && font.GetFontType() == CFont::TrueType && font.GetEncoding() &&
         !font.GetEncoding()->HasUnicode() && !font.GetToUnicode()->HasUnicode();
}

// Glyph numbers may be passed on only if this holds. A font found by a shortened name or by its
// looks fails the test, as its glyphs may be in another order.
bool IsTheFontItself(const CInstalledFont& installed, const BSE::CWString& name, int standard) {
  if (standard >= 0) return installed.Name == BSE::CWString(CInstalledFontCollection::GetInstalledName(standard));
  return CInstalledFontCollection::Get().FindFont(name).Get() == &installed;
}

// The TrueType files of the standard text fonts, and of these families, begin with the characters of the Macintosh in
// their order. Newer fonts each have an order of their own.
bool IsOfClassicFamily(const BSE::CWString& name) {
  constexpr const char16_t* Families[] = {u"Arial",  u"ComicSans", u"Georgia", u"Impact",
                                          u"Tahoma", u"Trebuchet", u"Verdana"};
  return std::ranges::any_of(Families, [&](const char16_t* family) { return name.StartsWith(family); });
}

constexpr unsigned SpaceGlyph = 3;  // in nearly all TrueType files; those before it are blank too

// Glyph 36 gives 36 - 3 + 32 = 65, an A. From 98 on the numbers follow the upper half of MacRoman:
// 98 is byte 0x80, and 171 is 0xC9, the ellipsis.
unsigned GetCharacterOfStandardGlyph(unsigned glyph) {
  constexpr unsigned FirstAccented = 98, Ellipsis = 171;
  if (glyph < SpaceGlyph || glyph > Ellipsis) return 0;
  if (glyph < FirstAccented) return glyph - SpaceGlyph + ' ';
  return CMacRomanEncoding().GetUnicode(uint8_t(glyph - FirstAccented + 0x80));
}

unsigned GetCharacterOfArialGlyph(unsigned glyph) {
  constexpr struct {
    unsigned glyph, first, last;
  } Runs[] = {{570, 0x0410, 0x044F}, {672, 0x05D0, 0x05EA}};  // Russian, Hebrew
  // Glyph 572 lies 2 into the first run and gives 0x0412. Numbers outside both runs fall to the
  // standard order, which gives 0 above 171.
  for (const auto& run : Runs)
    if (glyph >= run.glyph && glyph - run.glyph <= run.last - run.first) return run.first + (glyph - run.glyph);
  return GetCharacterOfStandardGlyph(glyph);
}

}  // namespace

// GetReserve and the later steps rely on m_font and m_fonts, which are kept as references and must
// outlive this object.
CSubstituteFont::CSubstituteFont(CRendererFonts& fonts, const CFont& font) : m_fonts(fonts), m_font(font) {
  std::vector<CInstalledFontPtr> made;
  const CInstalledFontPtr installed = FindSubstitute(font, made, m_flags);
  m_face = fonts.GetInstalledFace(installed);
  m_isMadeToMeasure = m_face && installed->IsVariableSubstitute;
  // The built-in font takes the place of the main face here, and m_isMadeToMeasure stays false, so
  // its glyphs are found by character.
  if (!m_face) m_face = GetReserve();
  const BSE::CWString name = NormalizeFontName(font.GetUnicodeName());
  const int standard = CStandardFontTable::Find(name);
  m_isStandard = standard >= 0;
  m_isStandardText = m_isStandard && standard != Symbol && standard != ZapfDingbats;
  m_hasGlyphNumbers = HasOnlyGlyphNumbers(font);
  // Tested before the classic families, which also include Arial but would give only the shorter
  // order.
  if (m_isStandard && name.StartsWith(u"Arial"))
    m_characterOfGlyph = GetCharacterOfArialGlyph;
  else if (m_isStandardText || IsOfClassicFamily(name))
    m_characterOfGlyph = GetCharacterOfStandardGlyph;
  m_isTheFontItself = m_hasGlyphNumbers && installed && IsTheFontItself(*installed, name, standard);
  // Only for fonts with single-byte codes. Where this is set, FindOwnGlyph leaves the search to
  // FindStandardSymbol.
  if (!font.IsComposite() && (standard == Symbol || standard == ZapfDingbats))
    m_symbols = CSimpleEncoding::Create(CStandardFontTable::Get(standard).encoding);
}

CSubstituteFont::~CSubstituteFont() = default;

// Opened on first need, in a built-in design chosen by the looks of the document's font. It can be
// null if opening fails, so callers must allow for that.
const std::shared_ptr<CFontFace>& CSubstituteFont::GetReserve() {
  if (!m_reserve) {
    CFontCharacteristics looks;
    looks.SetFromFont(&m_font);
    m_reserve = CFontFace::Open(m_fonts.GetEngine(), GetBuiltInTextFont(looks)->GetData());
  }
  return m_reserve;
}

unsigned CSubstituteFont::GetGlyphNumber(unsigned cid) const {
  const uint16_t* glyphs = m_font.GetGlyphIndexTable();
  return !glyphs ? cid : cid < m_font.GetCodeCount() ? glyphs[cid] : 0;
}

// The encoding has the last word when it knows Unicode, even if it gives 0 for this code.
// ToUnicode is different: a 0 from it lets the search go on to the Windows guess.
unsigned CSubstituteFont::GetCharacter(unsigned code) const {
  if (m_hasGlyphNumbers) return m_characterOfGlyph ? m_characterOfGlyph(GetGlyphNumber(code)) : 0;
  const CEncoding* encoding = m_font.GetEncoding();
  if (encoding && encoding->HasUnicode()) return GetUnicodeCodePoint(*encoding, code);
  const IToUnicode* map = m_font.GetToUnicode();
  if (const unsigned character = map ? GetUnicodeCodePoint(*map, code) : 0) return character;
  // A code that nothing explains is most likely one of Windows.
  return m_isStandardText && !m_font.IsComposite() ? CWinAnsiEncoding().GetUnicode(uint8_t(code)) : 0;
}

// By name first: some faces for these fonts pass their codes off as characters. Files often give them an encoding of
// letters, which means nothing; then the code counts.
unsigned CSubstituteFont::FindStandardSymbol(unsigned code) const {
  const uint32_t named = m_symbols->GetCodeByGlyphName(m_font.GetEncoding()->GetGlyphName(code));
  // The code under which the symbol font itself has the named glyph. It may differ from the
  // document's code, which is kept only when the name is unknown.
  const unsigned char own = named != NoCode ? named : code;
  if (const unsigned glyph = m_face->FindName(m_symbols->GetGlyphName(own))) return glyph;
  if (const unsigned glyph = FindCharacterOrEquivalent(*m_face, m_symbols->GetUnicode(own))) return glyph;
  return m_face->FindSymbol(own);
}

// The first two ways skip characters altogether, since there the numbers already fit the face.
// Composite fonts stop after the character, because glyph names and symbol codes belong to
// single-byte encodings.
unsigned CSubstituteFont::FindOwnGlyph(unsigned code) const {
  if (m_isMadeToMeasure) return code;
  if (m_isTheFontItself) return GetGlyphNumber(code);
  if (m_symbols) return FindStandardSymbol(code);
  const unsigned glyph = FindCharacterOrEquivalent(*m_face, GetCharacter(code));
  if (glyph || m_font.IsComposite()) return glyph;
  const unsigned named = m_face->FindName(m_font.GetEncoding()->GetGlyphName(code));
  return named ? named : m_face->FindSymbol(code);
}

// Only for fonts that write downwards. 0 sends FindGlyph on to the upright or turned glyph.
unsigned CSubstituteFont::FindVerticalForm(unsigned code) const {
  if (!m_font.GetEncoding() || !m_font.GetEncoding()->GetWMode()) return 0;
  const auto found = std::ranges::find(HorizontalForms, GetCharacter(code));
  return found == HorizontalForms.end() ? 0 : m_face->FindCharacter(VerticalForms[found - HorizontalForms.begin()]);
}

bool CSubstituteFont::IsRotated(unsigned code) const {
  const CEncoding* encoding = m_font.GetEncoding();
  if (!encoding || std::string_view(encoding->GetOrdering()) != "Japan1") return false;
  // Both ends belong to a range: 7887 and 7916 are turned, 7917 is not.
  return std::ranges::any_of(RotatedCIDs, [code](const auto& range) { return code >= range[0] && code <= range[1]; });
}

// Such a glyph takes up width and is no blank, so the reader should see that something stands
// here. FindGlyph draws a mark for it.
bool CSubstituteFont::IsUnknownGlyph(unsigned code) const {
  return m_hasGlyphNumbers && !GetCharacter(code) && GetGlyphNumber(code) > SpaceGlyph && m_font.GetWidth(code) > 0;
}

// Needs a face, which the caller checks. The order matters: a vertical form already has the right
// direction, so only a code without one is turned.
SFaceGlyph CSubstituteFont::FindGlyph(unsigned code) {
  CFontFace* face = m_face.get();
  SGlyphRequest request = {.index = FindVerticalForm(code)};
  request.isRotated = !request.index && IsRotated(code);
  if (!request.index) request.index = FindOwnGlyph(code);
  // Blanks and control characters are left out, since finding them elsewhere would paint nothing.
  if (const unsigned character = request.index ? 0 : GetCharacter(code); character > ' ' && GetReserve()) {
    face = m_reserve.get();
    request.index = FindCharacterOrEquivalent(*face, character);
  }
  request.addsBold = m_flags & CInstalledFontCollection::NotBold;
  request.addsItalic = m_flags & CInstalledFontCollection::NotItalic;
  const bool isMark = !request.index && IsUnknownGlyph(code);
  // CFontFace narrows a glyph that is over 2% wider than its room: with a room of 0.5 em, one of
  // 0.505 stays and one of 0.6 is scaled by 0.83. Standard fonts and those made to measure keep
  // their widths.
  if (isMark || (!m_isStandard && !m_isMadeToMeasure && !request.isRotated))
    request.room = m_font.GetWidth(code) * m_font.GetGlyphScale();
  // The index is 0 here, so the reserve face draws its glyph for missing characters, narrowed to
  // the room. Without a mark, index 0 returns a null face and nothing is painted.
  if (isMark) return {GetReserve().get(), request};
  return {request.index ? face : nullptr, request};
}

}  // namespace PDF
