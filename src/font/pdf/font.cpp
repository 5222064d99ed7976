/*
 * Finds a font's name, Unicode map, descriptor, glyph table and symbolic state from its
 * dictionary. These are read on first request and kept in mutable members, partly by virtual Read
 * functions that subclasses can override, so later changes to the dictionary are not seen. The
 * answers build on each other: the symbolic state needs the descriptor's flags and the name, and
 * the Unicode map needs the encoding. SetCodeCount and ForgetGlyphTable are the ways to have the
 * glyph table read again after the program has changed.
 */
#include "font/pdf/font.h"

#include <algorithm>

#include "bse/system/trace.h"
#include "bse/text/digits.h"
#include "font/cmap/to_unicode.h"
#include "font/encoding/simple_encoding.h"
#include "font/pdf/compound_font.h"
#include "font/pdf/font_descriptor.h"
#include "font/pdf/standard_fonts.h"
#include "font/pdf/to_unicode_guesser.h"
#include "font/program/font_program.h"

namespace PDF {

namespace {

constexpr char UnknownName[] = "Unknown";

// Empty when a byte has no character.
BSE::CWString Decode(std::string_view bytes, const CSimpleEncoding& encoding) {
  BSE::CWString text;
  for (unsigned char byte : bytes) {
    // One byte without a character rejects the whole encoding, so that ReadUnicodeName can try the
    // next one.
    if (!encoding.GetUnicode(byte)) return {};
    text += encoding.GetUnicode(byte);
  }
  return text;
}

}  // namespace

// The tag is recognized by the "+" at index 6 alone: "ABCDEF+Arial" gives "Arial". A name of just
// seven characters stays whole, as nothing would be left of it.
BSE::CWString RemoveSubsetTag(const BSE::WChar* name) {
  constexpr size_t TagLength = 7;
  return BSE::StrLen(name) > TagLength && name[TagLength - 1] == '+' ? name + TagLength : name;
}

BSE::CWString RemoveBlanks(const BSE::WChar* name) {
  BSE::CWString result;
  for (; *name; ++name) {
    if (*name != ' ') result += *name;
  }
  return result;
}

// The tag goes first, because its "+" is looked for at a fixed position that removed blanks could
// shift.
BSE::CWString NormalizeFontName(const BSE::CWString& name) { return RemoveBlanks(RemoveSubsetTag(name)); }

CFont::CFont(CDocument* document, const PDF::CObjectPtr& dictionary) : CFontBase(document, dictionary) { Attach(); }
CFont::~CFont() = default;

// True for whatever would be lost if CFontCache dropped the object. Values that can be read again
// from the dictionary don't count. A map that was handed out does, since its holder may have
// altered it unnoticed. The descriptor is asked only if it was read already.
bool CFont::IsChanged() const {
  return flags || m_isToUnicodeHandedOut || m_compoundFont || m_givenCodeCount || !m_usageFlags.empty() ||
         (m_descriptor && *m_descriptor && (*m_descriptor)->IsChanged());
}

const char* CFont::GetName() const {
  for (const char* key : {"BaseFont", "Name"}) {
    const char* name = Get(key)->GetName();
    if (name && *name) return name;
  }
  return UnknownName;
}

const BSE::CWString& CFont::GetUnicodeName() const {
  if (!m_unicodeName) m_unicodeName = ReadUnicodeName();
  return *m_unicodeName;
}

// Tries one decoding after the other until one gives text. UTF-8 comes first because its strict
// form makes a false match unlikely, while the byte encodings accept nearly anything.
BSE::CWString CFont::ReadUnicodeName() const {
  const char* bytes = GetName();
  BSE::CWString name = BSE::Utf8ToWide(bytes);
  if (name.IsEmpty()) name = BSE::ToWide(bytes);
  if (name.IsEmpty()) {
    // The same byte differs between the two encodings: 0x9F is "ü" in MacRoman and "Ÿ" in WinAnsi.
    const bool isMac = EqualsName(Get("Encoding"), "MacRomanEncoding");
    name = isMac ? Decode(bytes, GetMacRomanEncoding()) : Decode(bytes, GetWinAnsiEncoding());
  }
  if (name.IsEmpty()) name = Decode(bytes, GetPDFDocEncoding());
  return name.IsEmpty() ? BSE::Utf8ToWide(UnknownName) : name;
}

BSE::CString CFont::GetBaseName() const { return BSE::WideToUtf8(RemoveSubsetTag(GetUnicodeName()).GetView()); }

EStandardFont CFont::FindStandardFont() const {
  const BSE::CString name = GetBaseName();
  const auto has = [&](std::initializer_list<const char*> parts) {
    return std::ranges::any_of(parts, [&](const char* part) { return name.Contains(part); });
  };
  // The name goes before the flags, and the first family that matches wins. FixedPitch is asked
  // before Serif because a typewriter face can have both flags. A name without any of these parts
  // and with only the Serif flag gives TimesRoman.
  const auto findFamily = [&] {
    if (has({"Arial"})) return Helvetica;
    if (has({"Courier", "Elite", "Pica"})) return Courier;
    if (has({"Times", "Roman", "Century"})) return TimesRoman;
    if (has({"Symbol"})) return Symbol;
    if (has({"Dingbats"})) return ZapfDingbats;
    if (GetDescriptorFlags() & FontFlag::FixedPitch) return Courier;
    return GetDescriptorFlags() & FontFlag::Serif ? TimesRoman : Helvetica;
  };
  // The weight comes from the name alone, the slant from the name or the descriptor.
  return CStandardFontTable::GetStyle(findFamily(),
                                      has({"Semibold", "Demibold", "Bold", "Extrabold", "Ultrabold", "Heavy", "Black"}),
                                      has({"Italic", "Oblique"}) || GetDescriptorFlags() & FontFlag::Italic);
}

std::string CFont::GetPdfName() const {
  const BSE::CString whole = BSE::WideToUtf8(GetUnicodeName().GetView());
  std::string name;
  // Without a "+", rfind gives npos, and npos + 1 wraps to 0, so the whole name is taken. Blanks
  // and bytes outside printable ASCII are written in hexadecimal: "ABCDEF+My Font" becomes
  // "My#20Font".
  for (unsigned char byte : whole.GetView().substr(whole.GetView().rfind('+') + 1)) {
    if (byte > ' ' && byte <= '~')
      name += byte;
    else
      name += '#' + BSE::ToHex({&byte, 1});
  }
  return name;
}

const CEncoding* CFont::GetEncoding() const {
  // A null encoding can't be told from one not yet read, so ReadEncoding runs again at each call
  // for a font without one.
  if (!m_encoding) m_encoding = ReadEncoding();
  return m_encoding.get();
}

std::unique_ptr<CEncoding> CFont::ReadEncoding() const { return nullptr; }

const IToUnicode* CFont::GetToUnicode() const {
  // The optional tells whether the map was looked for, the pointer inside whether there is one.
  if (!m_toUnicode) m_toUnicode = CToUnicode::Create(Get("ToUnicode"), GetEncoding());
  if (*m_toUnicode) return m_toUnicode->get();
  return GetEncoding();
}

const IToUnicode* CFont::GetUnicodeMap() const {
  // A null guesser is kept too, so a fruitless guess is not repeated.
  if (!m_guesser) m_guesser = GuessToUnicode(true, false, true, true);
  return *m_guesser ? m_guesser->get() : GetToUnicode();
}

CToUnicode* CFont::CreateToUnicode() {
  m_isToUnicodeHandedOut = true;
  // GetToUnicode has to run first, as it fills the optional that is dereferenced here. It is null
  // only when there is neither map nor encoding; then no map is made and the result is null.
  if (GetToUnicode() && !*m_toUnicode) m_toUnicode = std::make_unique<CToUnicode>(GetEncoding());
  return m_toUnicode->get();
}

double CFont::GetUsualWidth() const {
  constexpr double Typewriter = 600, Proportional = 278;
  return GetDescriptorFlags() & FontFlag::FixedPitch ? Typewriter : Proportional;
}

CFontDescriptor* CFont::GetFontDescriptor() const {
  // A null descriptor is kept as well, which saves looking for it again.
  if (!m_descriptor) m_descriptor.emplace(ReadFontDescriptor());
  return *m_descriptor;
}

CFontDescriptor* CFont::ReadFontDescriptor() const {
  const PDF::CObjectPtr descriptor = Get("FontDescriptor");
  return descriptor->IsDictionary() ? CFontDescriptor::Create(m_document, this, descriptor) : nullptr;
}

uint32_t CFont::GetDescriptorFlags() const {
  const CFontDescriptor* descriptor = GetFontDescriptor();
  return descriptor ? descriptor->GetFlags() : 0;
}

CFontProgram* CFont::GetFontProgram() const {
  CFontDescriptor* descriptor = GetFontDescriptor();
  CFontFile* file = descriptor ? descriptor->GetFontFile(this) : nullptr;
  CFontProgram* program = file ? file->GetProgram() : nullptr;
  // A font without an embedded file is normal and passes silently; only a file that gives no
  // program is reported.
  if (file && !program) {
    const PDF::CObjectPtr name = descriptor->Get("FontName");
    BSE::Trace("E", "PDF Font", "Couldn't read font program for font %s.", name->IsName() ? name->GetName() : "");
  }
  return program;
}

bool CFont::IsSymbolic() const {
  if (!m_symbolic) m_symbolic = ReadSymbolic();
  return *m_symbolic;
}

bool CFont::ReadSymbolic() const {
  const uint32_t descriptorFlags = GetDescriptorFlags();
  if (IsSubtype("TrueType")) return IsTrueTypeSymbolic(descriptorFlags);
  // Flags of 0 also stand for a missing descriptor and tell nothing, so the name decides then.
  return descriptorFlags ? descriptorFlags & FontFlag::Symbolic : IsSymbolicByName();
}

// The Nonsymbolic flag or MacRomanEncoding settles the matter at once. With WinAnsiEncoding the
// font is symbolic only if it is flagged so and its TrueType program lacks a Windows Unicode map.
// The program is not loaded for an unflagged font.
bool CFont::IsTrueTypeSymbolic(uint32_t descriptorFlags) const {
  const PDF::CObjectPtr encoding = Get("Encoding");
  if (descriptorFlags & FontFlag::Nonsymbolic || EqualsName(encoding, "MacRomanEncoding")) return false;
  const bool isFlagged = descriptorFlags & FontFlag::Symbolic;
  if (!EqualsName(encoding, "WinAnsiEncoding")) return isFlagged || IsSymbolicByName();
  // The flag and the encoding contradict each other: the program shows which of them it was made for.
  CFontProgram* program = isFlagged ? GetFontProgram() : nullptr;
  return program && program->GetProgramType() == CFontProgram::TrueTypeProgram && !program->HasWindowsUnicodeMap();
}

bool CFont::IsSymbolicByName() const {
  const int standard = CStandardFontTable::Find(RemoveSubsetTag(GetUnicodeName()));
  // Of the standard fonts only Symbol and ZapfDingbats are symbolic. Any other name counts as
  // symbolic when the dictionary has no Encoding.
  return standard >= 0 ? standard == Symbol || standard == ZapfDingbats : !Get("Encoding");
}

const std::vector<uint16_t>& CFont::GetGlyphTable() const {
  if (!m_glyphTable) {
    m_glyphTable = ReadGlyphTable();
    // An empty table means that there is none and must stay empty. Otherwise it is fitted to the
    // given count: 300 entries and a count of 320 add 20 times NoGlyph.
    if (m_givenCodeCount && !m_glyphTable->empty()) m_glyphTable->resize(*m_givenCodeCount, NoGlyph);
  }
  return *m_glyphTable;
}

const uint16_t* CFont::GetGlyphIndexTable() const {
  const std::vector<uint16_t>& table = GetGlyphTable();
  return table.empty() ? nullptr : table.data();
}

std::vector<uint16_t> CFont::GetGlyphsOfCodes() const {
  const uint16_t* table = GetGlyphIndexTable();
  std::vector<uint16_t> glyphs(GetCodeCount());
  // The table is read up to GetCodeCount(), so a subclass whose ReadGlyphTable gives entries must
  // give at least CountCodes() of them.
  for (size_t code = 0; code < glyphs.size(); ++code) glyphs[code] = table ? table[code] : uint16_t(code);
  return glyphs;
}

uint32_t CFont::GetCodeCount() const { return m_givenCodeCount ? *m_givenCodeCount : CountCodes(); }

void CFont::SetCodeCount(uint32_t oldCount, uint32_t newCount) {
  if (newCount > oldCount) {
    // Empty flags mean that nobody has asked for them yet; GetUsageFlags sizes them later by the
    // new count. Existing flags keep their values, and the added codes start as unused.
    if (!m_usageFlags.empty()) m_usageFlags.resize(newCount);
    m_glyphTable.reset();
  }
  m_givenCodeCount = newCount;
}

void CFont::ForgetGlyphTable() {
  m_glyphTable.reset();
  // From here on CountCodes decides again. The usage flags stay as they are.
  m_givenCodeCount.reset();
}

std::vector<uint8_t>& CFont::GetUsageFlags() {
  // At least one entry is made, so that the vector is not taken for an unrequested one at the next
  // call. Once it exists, IsChanged is true and the cache keeps the font.
  if (m_usageFlags.empty()) m_usageFlags.resize(std::max(GetCodeCount(), 1u));
  return m_usageFlags;
}

}  // namespace PDF
