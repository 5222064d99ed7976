/*
 * Builds a substitute map from codes to characters and answers queries from it together with the
 * font's own map. CFont::GuessToUnicode drives the work: it tries glyph names, then an installed
 * font, then private characters, and drops a map that stays empty. Guesses are kept in the ranges
 * of the base class, while the getters put the font's own map before them or merge the two. The
 * order of the steps matters, because a match with an installed font replaces earlier guesses and
 * the private characters go only to codes that still have no range.
 */
#include "font/pdf/to_unicode_guesser.h"

#include <charconv>
#include <unordered_map>

#include "bse/stream/memory_stream.h"
#include "bse/system/hash.h"
#include "bse/text/digits.h"
#include "font/encoding/glyph_list.h"
#include "font/encoding/unicode.h"
#include "font/installed/installed_font_collection.h"
#include "font/pdf/font.h"
#include "font/pdf/font_encoding.h"
#include "font/program/font_program.h"
#include "font/type1/pfb.h"

namespace PDF {

namespace {

// The digits of a name such as "G65", "c4F" or "g12._"; nothing for other names.
std::optional<std::string_view> GetNumberOfName(std::string_view name) {
  // "g12._" becomes "g12". The test of the size keeps a bare "._" whole, which then fails on its
  // underscore.
  if (name.size() > 2 && name.ends_with("._")) name.remove_suffix(2);
  if (name.empty() || !strchr("CcGg.", name[0])) return std::nullopt;
  name.remove_prefix(1);
  // Hexadecimal letters pass here; GuessFromGlyphNames decides from all names together which base
  // applies. A name of one letter, such as "G", gives empty digits, which ParseNumber reads as 0.
  if (!std::ranges::all_of(name, [](char c) { return BSE::GetHexDigit(c) >= 0; })) return std::nullopt;
  return name;
}

// 0 unless all of the text is a number.
uint16_t ParseNumber(std::string_view digits, int base) {
  uint16_t value = 0;
  // "4F" in base 10 stops at the F and gives 0. A number too large for 16 bits is read to its end
  // but leaves the value at its initial 0.
  return std::from_chars(digits.begin(), digits.end(), value, base).ptr == digits.end() ? value : 0;
}

// What a glyph name suggests, apart from the glyph list.
uint16_t ReadGlyphName(const char* name, int numberBase, const CEncoding* base) {
  constexpr size_t PrefixLength = 3, SpelledLength = 7;
  const std::string_view text = name;
  if (const auto digits = GetNumberOfName(text)) {
    const uint16_t code = ParseNumber(*digits, numberBase);
    // In base 10 "G65" is code 65 and gives 'A'; in base 16 "c4F" is code 79 and gives 'O'. A name
    // of this form is not tried in any other way, even when its number exceeds a byte.
    return code <= UINT8_MAX ? GetWinAnsiEncoding().GetUnicode(uint8_t(code)) : 0;
  }
  // "uni0041" gives 0x41. A word that merely has the same shape, such as "unicorn", parses to 0
  // and goes on to the base encoding.
  if (text.size() == SpelledLength && strncasecmp(name, "uni", PrefixLength) == 0)
    if (const uint16_t spelled = ParseNumber(text.substr(PrefixLength), 16)) return spelled;
  const uint32_t code = base ? base->GetCodeByGlyphName(name) : NoCode;
  return code == NoCode ? 0 : uint16_t(code);
}

// The installed program that has the font's name and the kind of outlines that the font embeds.
std::unique_ptr<CFontProgram> OpenNamesake(const CFont& font) {
  // The tag of a subset, as in "ABCDEF+Arial", would keep the installed font from being found.
  const CInstalledFontPtr installed = CInstalledFontCollection::Get().FindFont(RemoveSubsetTag(font.GetUnicodeName()));
  auto program = installed ? CFontProgram::Create(installed->GetData(), installed->Name, true) : nullptr;
  const CFontProgram* embedded = font.GetFontProgram();
  // Glyph numbers and outlines are compared only between programs of one type. Without an embedded
  // program, any namesake will do.
  return program && (!embedded || embedded->GetProgramType() == program->GetProgramType()) ? std::move(program)
                                                                                           : nullptr;
}

// Takes the glyph number of each code and looks it up in the installed program's list of
// characters. The result is indexed by code, with 0 where nothing is known.
std::vector<BSE::WChar> MatchByNumber(const CFont& font, CFontProgram& installed) {
  std::vector<uint16_t> glyphs;
  // A composite TrueType font skips this and uses its own glyph table, which also steps in when
  // the installed program yields no map.
  if (!font.IsComposite() || font.GetFontType() != CFont::TrueType)
    glyphs =
        installed.GetCodeToGlyphMap(int(font.GetCodeCount()), font.IsSymbolic(), font.GetEncoding()->GetGlyphNames());
  if (glyphs.empty()) glyphs = font.GetGlyphsOfCodes();
  const std::vector<BSE::WChar>& unicodes = installed.GetUnicodes();
  std::vector<BSE::WChar> ofCodes(glyphs.size());
  // If code 5 leads to glyph 36 and unicodes[36] is 'A', then ofCodes[5] is 'A'. Glyph numbers
  // past the end of the list give 0.
  std::ranges::transform(glyphs, ofCodes.begin(),
                         [&](uint16_t glyph) { return glyph < unicodes.size() ? unicodes[glyph] : 0; });
  return ofCodes;
}

// Indexes the installed glyphs by fingerprint and looks up those of the embedded program, so it
// also works where a subset has numbered its glyphs anew. The font must have an embedded program,
// which GuessFromInstalledFont checks.
std::vector<BSE::WChar> MatchByOutline(const CFont& font, CFontProgram& installed) {
  const auto getKey = [](CFontProgram& program, int glyph) {
    return std::string(BSE::WideToUtf8(GetGlyphFingerprint(program, glyph).GetView()).GetView());
  };
  std::unordered_map<std::string, BSE::WChar> known;
  const std::vector<BSE::WChar>& unicodes = installed.GetUnicodes();
  // When two glyphs have the same fingerprint, emplace keeps the first, so the character of the
  // lower glyph number wins.
  for (size_t glyph = 0; glyph < unicodes.size(); ++glyph)
    if (unicodes[glyph]) known.emplace(getKey(installed, int(glyph)), unicodes[glyph]);
  CFontProgram& embedded = *font.GetFontProgram();
  const std::vector<uint16_t> glyphs = font.GetGlyphsOfCodes();
  std::vector<BSE::WChar> ofCodes(glyphs.size());
  std::ranges::transform(glyphs, ofCodes.begin(), [&](uint16_t glyph) {
    // A code may name a glyph that the embedded program does not have; it gets 0 without a
    // fingerprint being taken.
    const auto found = glyph < embedded.GetGlyphCount() ? known.find(getKey(embedded, glyph)) : known.end();
    return found == known.end() ? 0 : found->second;
  });
  return ofCodes;
}

}  // namespace

// Equal strings mean that the programs wrote the same bytes for both glyphs, and MatchByOutline
// relies on that. The 20 bytes of the digest become 40 digits.
BSE::CWString GetGlyphFingerprint(CFontProgram& program, int glyph) {
  const auto print = BSE::MakeObject<BSE::CBufferStream>();
  program.WriteGlyphFingerprint(print, glyph, false);
  unsigned char digest[BSE::SSHA1::DigestSize] = {};
  BSE::CHashSHA1().ComputeFromStream(print, digest);
  return BSE::Utf8ToWide(BSE::ToHex(digest, BSE::SmallHexDigits));
}

// Returns null when the font has no encoding or no step produced a range. A composite font is
// treated only if both its encoding and its ordering are Identity, for then its CIDs say nothing
// about characters.
std::unique_ptr<CToUnicodeGuesser> CFont::GuessToUnicode(bool useInstalledFont, bool compareOutlines,
                                                         bool useGlyphNames, bool fillPrivateUse) const {
  const CEncoding* encoding = GetEncoding();
  if (!encoding) return nullptr;
  auto guesser = std::make_unique<CToUnicodeGuesser>(*this);
  if (!IsComposite()) {
    const bool isSymbolicTrueType = GetFontType() == TrueType && IsSymbolic();
    if (useGlyphNames && dynamic_cast<const CCustomEncoding*>(encoding))
      guesser->GuessFromGlyphNames(*encoding, isSymbolicTrueType);
    // A match would replace the guesses from names, so it is tried only when there are none.
    if (useInstalledFont && isSymbolicTrueType && guesser->GetRanges().IsEmpty())
      guesser->GuessFromInstalledFont(compareOutlines);
    // Comes last, since a code that has a private character no longer counts as a gap.
    if (fillPrivateUse) guesser->FillPrivateUseCodes();
  } else if (encoding->IsIdentity() && std::string_view(encoding->GetOrdering()) == "Identity") {
    if (useInstalledFont) guesser->GuessFromInstalledFont(compareOutlines);
    if (fillPrivateUse) guesser->FillPrivateUseCIDs();
  }
  guesser->Compact();
  return guesser->GetRanges().IsEmpty() ? nullptr : std::move(guesser);
}

CToUnicodeGuesser::CToUnicodeGuesser(const CFont& font) : CToUnicode(font.GetEncoding()), m_font(font) {}

// Fetched anew for each query, so a map that the font changes later is taken into account.
const IToUnicode& CToUnicodeGuesser::GetKnown() const { return *m_font.GetToUnicode(); }

bool CToUnicodeGuesser::HasUnicode() const {
  // Ranges made by FillGaps are to be recognised as placeholders and do not count as text.
  const auto isGuessed = [](const SCodeRange& range) { return !Unicode::IsPlaceholder(range.first, range.value); };
  return GetKnown().HasUnicode() || HasTexts() || std::ranges::any_of(GetRanges(), isGuessed);
}

int CToUnicodeGuesser::GetUnicode(uint32_t code, BSE::WChar* units, int capacity) const {
  // A count of 0 means that the font itself has no text for the code, and only then does the guess
  // answer.
  const int count = GetKnown().GetUnicode(code, units, capacity);
  return count ? count : CToUnicode::GetUnicode(code, units, capacity);
}

bool CToUnicodeGuesser::GetUnicodeTable(uint32_t* values, int count) const {
  // A negative count becomes 0 here instead of a huge size.
  std::vector<uint32_t> known(std::max(count, 0));
  const bool hasGuesses = CToUnicode::GetUnicodeTable(values, count);
  if (!GetKnown().GetUnicodeTable(known.data(), int(known.size()))) return hasGuesses;
  // Known values are laid over the guesses. A known 0 leaves the guess in place.
  for (size_t code = 0; code < known.size(); ++code)
    if (known[code]) values[code] = known[code];
  return true;
}

void CToUnicodeGuesser::GetUnicodeRanges(CUnicodeRangeBits& bits) const {
  CUnicodeRangeBits known;
  GetKnown().GetUnicodeRanges(known);
  CToUnicode::GetUnicodeRanges(bits);
  std::ranges::transform(bits, known, bits, std::bit_or());
}

uint32_t CToUnicodeGuesser::GetCode(BSE::WChar unicode) const {
  // Failure is NoCode and not 0, because 0 is a valid code.
  const uint32_t code = GetKnown().GetCode(unicode);
  return code != NoCode ? code : CToUnicode::GetCode(unicode);
}

// Works in two passes, because one name cannot tell how to read it. The first pass collects the
// codes without text and learns whether the numbers are decimal; the second turns names into
// characters.
void CToUnicodeGuesser::GuessFromGlyphNames(const CEncoding& encoding, bool isSymbolicTrueType) {
  const char* const* names = encoding.GetGlyphNames();
  const auto* differences = dynamic_cast<const CDifferenceEncoding*>(&encoding);
  const CEncoding* base = differences ? differences->GetBase() : nullptr;
  std::vector<uint8_t> codes;
  bool areDecimal = true, areShort = true;
  for (int code = 0; names && code < CSimpleEncoding::CodeCount; ++code) {
    if (!PFB::NamesGlyph(names[code]) || GetKnown().GetUnicode(code, nullptr, 0)) continue;
    codes.push_back(uint8_t(code));
    // One hexadecimal letter decides for all: beside "G7A", the name "G65" is 0x65, an 'e', and no
    // longer 65, an 'A'. Names without a number count as empty text and change nothing.
    areDecimal &= std::ranges::all_of(GetNumberOfName(names[code]).value_or(""), BSE::IsDigit);
    areShort &= strlen(names[code]) == 2;
  }
  for (uint8_t code : codes) {
    uint16_t suggested = ReadGlyphName(names[code], areDecimal ? 10 : 16, base);
    if (!suggested && base) suggested = uint16_t(GetUnicodeCodePoint(*base, code));
    // Names of two letters are counted up from "AA", and only by chance in the list.
    const int listed = areShort && suggested ? -1 : FindGlyphName(names[code]);
    uint16_t value = listed >= 0 ? GetGlyphListUnicode(listed) : suggested;
    // The last resort reads the code as in StandardEncoding, 65 as 'A'. Symbolic TrueType fonts
    // are left out, so that their map can stay empty and GuessToUnicode turns to the installed
    // font.
    if (!value && !isSymbolicTrueType) value = GetGlyphListUnicode(GetEncodingTable(EEncodingTable::Standard)[code]);
    if (value) SetUnicode(code, value);
  }
}

bool CToUnicodeGuesser::GuessFromInstalledFont(bool compareOutlines) {
  const std::unique_ptr<CFontProgram> installed = OpenNamesake(m_font);
  if (!installed) return false;
  const std::vector<BSE::WChar> table = compareOutlines && m_font.GetFontProgram() ? MatchByOutline(m_font, *installed)
                                                                                   : MatchByNumber(m_font, *installed);
  // Leaves before SetFromTable, so a failed match does not wipe out earlier guesses.
  if (std::ranges::none_of(table, std::identity())) return false;
  SetFromTable(table);
  return true;
}

// Code 65 without a range gets firstCharacter + 65. The count must not exceed 65535, or the 16-bit
// counter wraps round and never reaches it.
void CToUnicodeGuesser::FillGaps(uint16_t firstCharacter, int codeCount) {
  for (uint16_t code = 0; code < codeCount; ++code)
    if (!GetRanges().Find(code)) SetUnicode(code, firstCharacter + code);
  Compact();
}

// CIDs from PrivateCount upwards stay without a character.
void CToUnicodeGuesser::FillPrivateUseCIDs() { FillGaps(Unicode::FirstPrivate, Unicode::PrivateCount); }
void CToUnicodeGuesser::FillPrivateUseCodes() { FillGaps(Unicode::SymbolArea, CSimpleEncoding::CodeCount); }

}  // namespace PDF
