/*
 * Chooses and builds the encoding of a font, which gives each code a glyph name and a character. A
 * name, a CMap stream or a dictionary leads to its own class; without any of them the choice
 * depends on the font's type, its program and its name. Encodings with differences start as a copy
 * of a base, put the listed names over it, and may then withdraw the characters of those names.
 */
#include "font/pdf/font_encoding.h"

#include <algorithm>

#include "bse/work_limit.h"
#include "font/cmap/embedded_cmap_encoding.h"
#include "font/encoding/glyph_list.h"
#include "font/pdf/font.h"
#include "font/pdf/standard_fonts.h"
#include "font/program/font_program.h"

namespace PDF {

namespace {

// The tag is removed first, so that a subset such as "ABCDEF+Symbol" is found too. A negative
// answer means that the font is not a standard one.
int FindStandardFont(const CFont& font) { return CStandardFontTable::Find(RemoveSubsetTag(font.GetUnicodeName())); }

// Only a name is taken for /BaseEncoding: a dictionary there could lead back to the first one.
std::unique_ptr<CEncoding> CreateBase(const CObject& dictionary, const CFont* font) {
  const CObjectPtr name = dictionary["BaseEncoding"];
  return name->IsName() ? CEncoding::Create(name->GetName(), false) : CEncoding::CreateDefault(font);
}

// Whether the names of a font lead to glyphs that come with it, so that they need not mean anything elsewhere.
bool HasOwnGlyphs(const CFont& font) {
  if (font.GetFontType() == CFont::Type3) return true;
  // In a nonsymbolic TrueType font, names are a way to a character and from there to a glyph, so
  // they have to be known ones even with a program.
  return font.GetFontProgram() && (font.GetFontType() != CFont::TrueType || font.IsSymbolic());
}

}  // namespace

std::unique_ptr<CEncoding> CEncoding::Create(const char* name, bool cmap) {
  if (cmap) return std::make_unique<CStandardCMapEncoding>(name);
  return CSimpleEncoding::Create(name);
}

std::unique_ptr<CEncoding> CEncoding::CreateFromObject(CObject* object, const CFont* font, bool cmap) {
  if (!object) return nullptr;
  if (object->IsName()) return Create(object->GetName(), cmap);
  // Composite fonts take a CMap from a stream, simple ones take differences from a dictionary. An
  // object of the wrong kind gives null, and the caller has to choose a default.
  if (cmap) return object->IsStream() ? std::make_unique<CEmbeddedCMapEncoding>(*object) : nullptr;
  return object->IsDictionary() ? std::make_unique<CDifferenceEncoding>(*object, font) : nullptr;
}

std::unique_ptr<CEncoding> CEncoding::CreateDefault(const CFont* font) {
  if (!font) return Create(nullptr, false);
  CFontProgram* program = font->GetFontProgram();
  // The condition differs by type: a TrueType font must be symbolic, any other must have a program
  // with an encoding of its own.
  if (font->GetFontType() == CFont::TrueType ? font->IsSymbolic() : program && program->GetEncoding()) {
    auto own = std::make_unique<CIntrinsicEncoding>(*font);
    // When the codes lead nowhere and the text would be lost, they are most likely those of Windows.
    const bool hasMeaning = program || own->HasUnicode() || (font->Get("ToUnicode") && font->Get("Widths"));
    if (hasMeaning) return own;
    // Reached just by symbolic TrueType fonts without a program, because the other types came in
    // here through theirs.
    return std::make_unique<CWinAnsiEncoding>();
  }
  const int standard = FindStandardFont(*font);
  return Create(standard >= 0 ? CStandardFontTable::Get(standard).encoding : nullptr, false);
}

bool CCustomEncoding::HasUnicode() const {
  return std::ranges::any_of(m_unicodes, [](BSE::WChar unicode) { return unicode != 0; });
}

void CCustomEncoding::SetName(unsigned char code, const char* name) {
  // The text is copied because `m_names` holds bare pointers: it must point into storage of this
  // object, not into the caller's.
  m_ownNames[code] = name ? name : "";
  m_names[code] = m_ownNames[code].c_str();
  // The test for an empty name also keeps a null `name` away from InterpretGlyphName.
  m_unicodes[code] = m_ownNames[code].empty() ? 0 : InterpretGlyphName(name);
}

void CCustomEncoding::UseNamesOf(const CEncoding& other) {
  for (int code = 0; code < CodeCount; ++code) {
    // Only the pointer is taken, so the text must outlive this object. CDifferenceEncoding holds
    // on to its base for as long as it lives.
    m_names[code] = other.GetGlyphName(code);
    other.GetUnicode(code, &m_unicodes[code], 1);
  }
}

CIntrinsicEncoding::CIntrinsicEncoding(const CFont& font) {
  CFontProgram* program = font.GetFontProgram();
  // A TrueType font with a CFF program goes this way too, since its glyphs are named by the
  // program's encoding.
  if (font.GetFontType() != CFont::TrueType || (program && program->GetProgramType() == CFontProgram::CFFProgram)) {
    if (const char* const* names = program ? program->GetEncoding() : nullptr) {
      for (int code = 0; code < CodeCount; ++code) SetName(code, names[code]);
    }
  } else if (const int standard = FindStandardFont(font); standard == Symbol) {
    UseNamesOf(CSymbolEncoding());  // the names themselves are in the glyph list
  } else if (standard == ZapfDingbats) {
    UseNamesOf(CZapfDingbatsEncoding());
  } else {
    SetName(0, ".notdef");
  }
}

CDifferenceEncoding::CDifferenceEncoding(std::unique_ptr<CEncoding> base) : m_base(std::move(base)) {
  if (m_base) UseNamesOf(*m_base);
  // A set bit means that the code still has the name of the base; SetGlyphName clears it.
  m_secondChoice.set();
}

CDifferenceEncoding::CDifferenceEncoding(const char* baseName)
    : CDifferenceEncoding(baseName ? CEncoding::Create(baseName, false) : nullptr) {}

CDifferenceEncoding::CDifferenceEncoding(const CObject& dictionary, const CFont* font)
    : CDifferenceEncoding(CreateBase(dictionary, font)) {
  ReadDifferences(*dictionary["Differences"]);
  // With /A at 65 and a made-up name at 66, both codes lose their character when the font brings
  // its own glyphs. Their names stay for finding those glyphs, and codes from the base are left
  // alone.
  if (!font || !HasUnknownDifference() || !HasOwnGlyphs(*font)) return;
  // Where some names are made up, those that happen to be in the glyph list are too.
  for (int code = 0; code < CodeCount; ++code) {
    if (!m_secondChoice[code]) m_unicodes[code] = 0;
  }
}

void CDifferenceEncoding::SetGlyphName(unsigned char code, const char* name) {
  SetName(code, name);
  m_secondChoice[code] = false;
}

void CDifferenceEncoding::ReadDifferences(const CObject& differences) {
  constexpr int ElementWork = 100;
  int64_t code = 0;
  // When the work limit is reached, reading stops and the differences found so far remain.
  for (int i = 0, count = differences.GetSize(); i < count && BSE::CWorkLimit::Spend(ElementWork); ++i) {
    const CObjectPtr element = differences[i];
    if (element->IsNumber()) {
      // Large numbers are cut to 256, one past the last code, so the names after them are dropped.
      // Negative ones are kept and counted up: in [-1 /A /B] the first name is dropped and /B
      // lands on code 0.
      code = std::min<int64_t>(element->GetIntegerValue(), CodeCount);
    } else if (element->IsName()) {
      if (code >= 0 && code < CodeCount) SetGlyphName(code, element->GetName());
      ++code;
    }
  }
}

bool CDifferenceEncoding::HasUnknownDifference() const {
  for (int code = 0; code < CodeCount; ++code) {
    // A name in the glyph list does not count as unknown, even when it yields no character.
    if (!m_secondChoice[code] && m_unicodes[code] == 0 && FindGlyphName(m_names[code]) < 0) return true;
  }
  return false;
}

}  // namespace PDF
