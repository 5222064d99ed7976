/*
 * Serves the first font of a CFF set, whose glyphs go by name or by CID. Reading keeps the file's
 * bytes for rendering if nothing had to be repaired; EditFont drops them, and GetRenderingData
 * writes the set anew when they are gone. One parser checks glyphs on demand, and the verdicts in
 * m_conditions decide what is drawn and what is reported as damaged. After a change to the glyphs,
 * OnGlyphsChanged must renew the parser, the verdicts and the caches together.
 */
#include "font/program/font_program_type1c.h"

#include <numeric>

#include "font/base/text_bytes.h"
#include "font/encoding/glyph_list.h"
#include "font/program/charstring_outline.h"
#include "font/subset/charstring_checkers.h"

namespace PDF {

// GetFont and EditFont dereference the first font without a test, so there has to be one from the
// start.
CFontProgramType1C::CFontProgramType1C() { m_set.CreateFont(0, ""); }

bool CFontProgramType1C::Read(const FONT::CFontData& data, const BSE::WChar* faceName, bool checkGlyphs) {
  ClearCaches();
  const bool isRead = m_set.Read(data, checkGlyphs) && m_set.GetFont(0);
  // A failed read may leave the set without a first font; an empty one takes its place.
  if (!isRead) m_set.CreateFont(0, "");
  m_file = isRead && !m_set.repaired ? data : FONT::CFontData();
  // Needed after a failed read as well, since m_checker has to point to the font that is now in
  // the set.
  OnGlyphsChanged();
  return isRead;
}

FONT::CFontData CFontProgramType1C::GetRenderingData() {
  if (!m_file) m_file = WriteToMemory(m_set);
  return m_file;
}

int CFontProgramType1C::GetCodeCount(bool simple) const {
  if (simple) return SimpleCodeCount;
  if (!IsCIDKeyed()) return GetGlyphCount();
  // For CIDs the count is the highest one plus 1: a charset of 0, 5 and 9 gives 10. Without a
  // charset, one code is left.
  return GetFont().charset.empty() ? 1 : std::ranges::max(GetFont().charset) + 1;
}

bool CFontProgramType1C::GetGlyphMatrix(int glyph, double (&matrix)[6]) const {
  const CFF::CDictionary &top = GetFont(), &own = top.GetPrivate(glyph);
  // GetPrivate may answer the top dictionary itself, so the addresses are compared to tell whether
  // the glyph has a dictionary of its own.
  const bool hasOwn = &own != &top && own.hasFontMatrix;
  std::ranges::copy((hasOwn ? own : top).FontMatrix, matrix);
  // With one matrix, the copy above is the answer. Only if both dictionaries state one are they
  // multiplied: scales of 0.001 and 1 give 0.001.
  if (!hasOwn || !top.hasFontMatrix) return true;
  const BSE::CMatrix m = ToMatrix(top.FontMatrix).Append(ToMatrix(own.FontMatrix));
  std::ranges::copy(std::array{m.a, m.b, m.c, m.d, m.e, m.f}, matrix);
  return true;
}

double CFontProgramType1C::GetGlyphScale(int glyph) const {
  double matrix[6];
  GetGlyphMatrix(glyph, matrix);
  return matrix[0];
}

CFF::CDictionary& CFontProgramType1C::EditFont() {
  // The kept bytes no longer match once the caller changes the font, so they are dropped
  // beforehand.
  m_file = {};
  m_isChanged = true;
  return *m_set.GetFont(0);
}

void CFontProgramType1C::OnGlyphsChanged() {
  DropGlyphCaches();
  if (HasGlyphUsage()) m_usage.resize(GetGlyphCount());
  // The parser is made anew because it keeps to the font it was given, and old verdicts would
  // belong to other glyphs.
  m_checker.emplace(&GetFont());
  m_conditions.assign(GetGlyphCount(), ECondition::Unknown);
}

bool CFontProgramType1C::SetFontName(const BSE::WChar* name) {
  if (!name) return false;
  const std::string bytes = EncodeFontName(name);
  CFF::CDictionary& font = EditFont();
  m_set.names.Set(0, FONT::ToBytes(bytes));
  font.FullName = font.FamilyName = m_set.GetSID(bytes);
  // The dictionaries of a CID-keyed font carry a name as well and get the same one.
  for (CFF::CDictionary& dict : font.FDArray) dict.FontName = font.FullName;
  return true;
}

bool CFontProgramType1C::SetGlyphNames(const char* const* names) {
  if (IsCIDKeyed()) return false;
  if (!names) return true;
  // Reads one name for each entry of the charset, so the array must be at least that long.
  for (uint16_t& sid : EditFont().charset) sid = m_set.GetSID(FONT::ToText(*names++));
  DropGlyphCaches();
  return true;
}

bool CFontProgramType1C::SetEncoding(const char* const* names) {
  if (IsCIDKeyed()) return false;
  for (uint16_t& sid : EditFont().encoding) sid = m_set.GetSID(FONT::ToText(*names++));
  return true;
}

bool CFontProgramType1C::SetWeight(int weight) {
  if (weight == BoldWeight) EditFont().Weight = m_set.GetSID("Bold");
  return true;
}

void CFontProgramType1C::ConvertToCIDKeyed() {
  if (IsCIDKeyed()) return;
  // Called only for its effects: it drops the kept bytes and marks the program as changed.
  EditFont();
  m_set.ConvertToCIDKeyed();
  OnGlyphsChanged();
}

void CFontProgramType1C::UseGlyphNumbersAsCIDs() {
  if (!IsCIDKeyed()) return;
  std::vector<uint16_t>& cids = EditFont().charset;
  // Glyphs 0, 1, 2 get the CIDs 0, 1, 2, so that a CID can be used as a glyph number.
  std::iota(cids.begin(), cids.end(), uint16_t(0));
}

const std::vector<double>& CFontProgramType1C::GetWidths() {
  CFF::CType2WidthParser parser(&GetFont());
  // Goes on from where the cache ends, so a full one costs no parsing. The scale is taken for each
  // glyph, as its dictionary may have a matrix of its own.
  for (int glyph = int(m_widths.size()); glyph < GetGlyphCount(); ++glyph)
    m_widths.push_back(Em * parser.Parse(glyph) * GetGlyphScale(glyph));
  return m_widths;
}

const std::vector<const char*>& CFontProgramType1C::GetGlyphNames() {
  if (IsCIDKeyed() || !m_glyphNames.empty()) return m_glyphNames;
  for (uint16_t sid : GetFont().charset) {
    const char* name = m_set.GetString(sid);
    m_glyphNames.push_back(name ? name : ".notdef");
  }
  return m_glyphNames;
}

const char* const* CFontProgramType1C::GetEncoding() {
  if (IsCIDKeyed()) return nullptr;
  for (size_t code = m_encoding.size(); code < SimpleCodeCount; ++code) {
    const char* name = m_set.GetString(GetFont().encoding[code]);
    // Codes without a name get an empty string, except code 0, which gets .notdef; no entry is
    // null.
    m_encoding.push_back(name ? name : code ? "" : ".notdef");
  }
  return m_encoding.data();
}

const std::vector<BSE::WChar>& CFontProgramType1C::GetUnicodes() {
  if (!m_unicodes.empty()) return m_unicodes;
  // The list must have its full size before transform writes into it. A CID-keyed font has no
  // names, so its entries all stay 0.
  m_unicodes.resize(GetGlyphCount());
  std::ranges::transform(GetGlyphNames(), m_unicodes.begin(), GetListedOrSpelledUnicode);
  return m_unicodes;
}

std::vector<uint16_t> CFontProgramType1C::GetCodeToGlyphMap(int count, bool symbolic, const char* const* names) {
  const bool byCID = IsCIDKeyed();
  if (names && !byCID) return FindGlyphs(count, names);
  std::vector<uint16_t> glyphs(std::max(count, 0), NoGlyph);
  // With CIDs 0, 7 and 3 and a count of 8, code 7 leads to glyph 1 and code 3 to glyph 2; codes in
  // between keep NoGlyph. If a CID occurs twice, the later glyph wins.
  for (int glyph = 0; glyph < GetGlyphCount(); ++glyph)
    if (const int code = byCID ? GetFont().charset[glyph] : glyph; code < count) glyphs[code] = uint16_t(glyph);
  return glyphs;
}

std::vector<uint16_t> CFontProgramType1C::GetGlyphMap(int count, const uint32_t* unicodes) {
  // The characters play no part: codes are CIDs or glyph numbers here.
  return GetCodeToGlyphMap(count, false, nullptr);
}

std::vector<uint16_t> CFontProgramType1C::GetGlyphToCIDMap() {
  return IsCIDKeyed() ? GetFont().charset : std::vector<uint16_t>();
}

// A page uses few glyphs of a large font, so each one is tried only when it is wanted.
CFontProgramType1C::ECondition CFontProgramType1C::Check(int glyph) {
  // Negative numbers land here too, as size_t makes them huge.
  if (size_t(glyph) >= m_conditions.size()) return ECondition::Sound;
  ECondition& condition = m_conditions[glyph];
  if (condition == ECondition::Unknown) {
    // GetError and BreaksOff speak of the last parsed glyph, so nothing else may be parsed in
    // between.
    m_checker->ParseGlyph(glyph);
    const bool isUnsafe = m_checker->GetError() == CFF::CType2Parser::TooComplex;
    // Unsafe is tested first, because BreaksOff would take the same error for a mere break. Broken
    // glyphs are still drawn; unsafe ones are not.
    condition = isUnsafe ? ECondition::Unsafe : BreaksOff(glyph) ? ECondition::Broken : ECondition::Sound;
  }
  return condition;
}

// Of the glyph that was checked last.
bool CFontProgramType1C::BreaksOff(int glyph) const {
  // A glyph for which the parser has calculated, or a font with charstrings of another type, is
  // never reported as broken.
  if (m_checker->HasCalculated() || GetFont().CharstringType != 2) return false;
  // In a damaged font a glyph may be blank because parts of it are lost.
  return m_checker->GetError() ||
         (m_set.repaired && m_checker->HasMissedParts() && CType2CharstringChecker(&GetFont()).IsEmpty(glyph));
}

bool CFontProgramType1C::IsSafeToDraw(int glyph) { return Check(glyph) != ECondition::Unsafe; }

// Even a blank glyph has a program.
bool CFontProgramType1C::IsGlyphDamaged(int glyph) {
  const bool isMissing = glyph >= 0 && glyph < GetGlyphCount() && GetFont().CharStrings[glyph].empty();
  // An empty program counts as damage only in a repaired font.
  return (m_set.repaired && isMissing) || Check(glyph) != ECondition::Sound;
}

bool CFontProgramType1C::HasGlyphOutline(int glyph) {
  return glyph >= 0 && glyph < GetGlyphCount() && IsSafeToDraw(glyph) &&
         !CType2CharstringChecker(&GetFont()).IsEmpty(glyph);
}

std::unique_ptr<CFontProgram::COutline> CFontProgramType1C::CreateOutline(int glyph, bool withStems) {
  return IsSafeToDraw(glyph) ? CreateCharStringOutline(GetFont(), glyph, withStems) : nullptr;
}

}  // namespace PDF
