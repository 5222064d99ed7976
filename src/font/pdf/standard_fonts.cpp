/*
 * Describes the standard fonts without opening any font file. Find turns a name into an index by a
 * binary search in Aliases, Get turns the index into a record of Fonts, and the record's FindWidth
 * searches its widths for a glyph. The tables are compile-time constants, so nothing has to be set
 * up first, and the references and name pointers handed out stay valid while the program runs. Two
 * orders carry it all: Aliases is sorted by name, and the rows of Fonts follow EStandardFont,
 * whose values serve as indices.
 */
#include "font/pdf/standard_fonts.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "font/base/font_flags.h"
#include "font/encoding/glyph_list.h"

namespace PDF {

namespace {

#include "font/pdf/standard_widths_table.inc"

// No flag says "sans serif": such a font is Nonsymbolic without the Serif bit, which the Times
// rows add.
constexpr uint32_t Sans = FontFlag::Nonsymbolic, Serif = Sans | FontFlag::Serif;
// Built on Sans, so the Courier rows carry no Serif bit.
constexpr uint32_t Mono = Sans | FontFlag::FixedPitch;
// Italic is added to the other flags of a row, while Symbolic stands alone in the rows of Symbol
// and ZapfDingbats, without Nonsymbolic.
constexpr uint32_t Italic = FontFlag::Italic, Symbolic = FontFlag::Symbolic;
// Shared by the twelve text fonts; Symbol and ZapfDingbats name encodings of their own.
constexpr char Latin[] = "StandardEncoding";

// clang-format off
constexpr SStandardFont Fonts[CStandardFontTable::Count] = {
    {"Courier", "Courier", "CourierNew", "Cour", Latin, CourierWidths,
     400, Mono, {-23, -250, 715, 805}, 0, 629, -157, 562, 426, 51, 51},
    {"Courier-Bold", "Courier", "CourierNew,Bold", "CoBo", Latin, CourierWidths,
     700, Mono, {-113, -250, 749, 801}, 0, 629, -157, 562, 439, 106, 84},
    {"Courier-BoldOblique", "Courier", "CourierNew,BoldItalic", "CoBO", Latin, CourierWidths,
     700, Mono | Italic, {-57, -250, 869, 801}, -12, 629, -157, 562, 439, 106, 84},
    {"Courier-Oblique", "Courier", "CourierNew,Italic", "CoOb", Latin, CourierWidths,
     400, Mono | Italic, {-27, -250, 849, 805}, -12, 629, -157, 562, 426, 51, 51},
    {"Helvetica", "Helvetica", "Arial", "Helv", Latin, HelveticaWidths,
     400, Sans, {-166, -225, 1000, 931}, 0, 718, -207, 718, 523, 88, 76},
    {"Helvetica-Bold", "Helvetica", "Arial,Bold", "HeBo", Latin, HelveticaBoldWidths,
     700, Sans, {-170, -228, 1003, 962}, 0, 718, -207, 718, 532, 140, 118},
    {"Helvetica-BoldOblique", "Helvetica", "Arial,BoldItalic", "HeBO", Latin, HelveticaBoldWidths,
     700, Sans | Italic, {-174, -228, 1114, 962}, -12, 718, -207, 718, 532, 140, 118},
    {"Helvetica-Oblique", "Helvetica", "Arial,Italic", "HeOb", Latin, HelveticaWidths,
     400, Sans | Italic, {-170, -225, 1116, 931}, -12, 718, -207, 718, 523, 88, 76},
    {"Symbol", "Symbol", "Symbol", "Symb", "SymbolEncoding", SymbolWidths,
     400, Symbolic, {-180, -293, 1090, 1010}, 0, 1010, -293, 700, 500, 85, 92},
    {"Times-Bold", "Times", "TimesNewRoman,Bold", "TiBo", Latin, TimesBoldWidths,
     700, Serif, {-168, -218, 1000, 935}, 0, 683, -217, 676, 461, 139, 44},
    {"Times-BoldItalic", "Times", "TimesNewRoman,BoldItalic", "TiBI", Latin, TimesBoldItalicWidths,
     700, Serif | Italic, {-200, -218, 996, 921}, -15, 683, -217, 669, 462, 121, 42},
    {"Times-Italic", "Times", "TimesNewRoman,Italic", "TiIt", Latin, TimesItalicWidths,
     400, Serif | Italic, {-169, -217, 1010, 883}, -15, 683, -217, 653, 441, 76, 32},
    {"Times-Roman", "Times", "TimesNewRoman", "TiRo", Latin, TimesRomanWidths,
     400, Serif, {-168, -218, 1000, 898}, 0, 683, -217, 662, 450, 84, 28},
    {"ZapfDingbats", "ZapfDingbats", "ZapfDingbats", "ZaDb", "ZapfDingbatsEncoding", ZapfDingbatsWidths,
     400, Symbolic, {-1, -143, 981, 820}, 0, 820, -143, 0, 0, 90, 28},
};
// clang-format on

struct SAlias {
  // Just large enough for the longest name, "TimesNewRomanPS-BoldItalicMT", with 28 characters and
  // the closing zero. A longer alias does not compile until the size grows.
  char16_t name[29];
  // Find returns this value as an int, so it must equal the row of the font in Fonts.
  EStandardFont font;

  // The view ends at the first zero, so the zeros that pad a short name take no part in
  // comparisons.
  std::u16string_view GetName() const { return name; }
};

// Sorted.
constexpr SAlias Aliases[] = {{u"Arial", Helvetica},
                              {u"Arial,Bold", HelveticaBold},
                              {u"Arial,BoldItalic", HelveticaBoldOblique},
                              {u"Arial,Italic", HelveticaOblique},
                              {u"Arial-Bold", HelveticaBold},
                              {u"Arial-BoldItalic", HelveticaBoldOblique},
                              {u"Arial-BoldItalicMT", HelveticaBoldOblique},
                              {u"Arial-BoldMT", HelveticaBold},
                              {u"Arial-Italic", HelveticaOblique},
                              {u"Arial-ItalicMT", HelveticaOblique},
                              {u"ArialMT", Helvetica},
                              {u"ArialMT,Bold", HelveticaBold},
                              {u"ArialMT,BoldItalic", HelveticaBoldOblique},
                              {u"ArialMT,Italic", HelveticaOblique},
                              {u"Courier", Courier},
                              {u"Courier,Bold", CourierBold},
                              {u"Courier,BoldItalic", CourierBoldOblique},
                              {u"Courier,BoldOblique", CourierBoldOblique},
                              {u"Courier,Italic", CourierOblique},
                              {u"Courier,Oblique", CourierOblique},
                              {u"Courier-Bold", CourierBold},
                              {u"Courier-BoldOblique", CourierBoldOblique},
                              {u"Courier-Oblique", CourierOblique},
                              {u"CourierNew", Courier},
                              {u"CourierNew,Bold", CourierBold},
                              {u"CourierNew,BoldItalic", CourierBoldOblique},
                              {u"CourierNew,Italic", CourierOblique},
                              {u"CourierNew-Bold", CourierBold},
                              {u"CourierNew-BoldItalic", CourierBoldOblique},
                              {u"CourierNew-Italic", CourierOblique},
                              {u"CourierNewPS-BoldItalicMT", CourierBoldOblique},
                              {u"CourierNewPS-BoldMT", CourierBold},
                              {u"CourierNewPS-ItalicMT", CourierOblique},
                              {u"CourierNewPSMT", Courier},
                              {u"Helvetica", Helvetica},
                              {u"Helvetica,Bold", HelveticaBold},
                              {u"Helvetica,BoldItalic", HelveticaBoldOblique},
                              {u"Helvetica,BoldOblique", HelveticaBoldOblique},
                              {u"Helvetica,Italic", HelveticaOblique},
                              {u"Helvetica,Oblique", HelveticaOblique},
                              {u"Helvetica-Bold", HelveticaBold},
                              {u"Helvetica-BoldItalic", HelveticaBoldOblique},
                              {u"Helvetica-BoldOblique", HelveticaBoldOblique},
                              {u"Helvetica-Italic", HelveticaOblique},
                              {u"Helvetica-Oblique", HelveticaOblique},
                              {u"Symbol", Symbol},
                              {u"SymbolMT", Symbol},
                              {u"Times,Bold", TimesBold},
                              {u"Times,BoldItalic", TimesBoldItalic},
                              {u"Times,Italic", TimesItalic},
                              {u"Times-Bold", TimesBold},
                              {u"Times-BoldItalic", TimesBoldItalic},
                              {u"Times-Italic", TimesItalic},
                              {u"Times-Roman", TimesRoman},
                              {u"TimesNewRoman", TimesRoman},
                              {u"TimesNewRoman,Bold", TimesBold},
                              {u"TimesNewRoman,BoldItalic", TimesBoldItalic},
                              {u"TimesNewRoman,Italic", TimesItalic},
                              {u"TimesNewRoman-Bold", TimesBold},
                              {u"TimesNewRoman-BoldItalic", TimesBoldItalic},
                              {u"TimesNewRoman-Italic", TimesItalic},
                              {u"TimesNewRomanPS", TimesRoman},
                              {u"TimesNewRomanPS-Bold", TimesBold},
                              {u"TimesNewRomanPS-BoldItalic", TimesBoldItalic},
                              {u"TimesNewRomanPS-BoldItalicMT", TimesBoldItalic},
                              {u"TimesNewRomanPS-BoldMT", TimesBold},
                              {u"TimesNewRomanPS-Italic", TimesItalic},
                              {u"TimesNewRomanPS-ItalicMT", TimesItalic},
                              {u"TimesNewRomanPSMT", TimesRoman},
                              {u"ZapfDingbats", ZapfDingbats}};

}  // namespace

// Goes from the name to its position in the glyph list, then to the entry with that position. A
// glyph that the font lacks gives nullopt, which callers can tell from a width of 0. A negative
// position matches no entry either, since the stored ones are unsigned.
std::optional<int> SStandardFont::FindWidth(const char* glyphName) const {
  const int glyph = FindGlyphName(glyphName);
  // Needs the widths sorted by glyph; in another order, entries that exist would be missed.
  const auto found = std::ranges::lower_bound(widths, glyph, {}, &SGlyphWidth::glyph);
  // The search stops at the first entry that is not smaller, which may belong to the next glyph,
  // hence the test for equality. The test for the end has to come before it.
  return found != widths.end() && found->glyph == glyph ? std::optional<int>(found->width) : std::nullopt;
}

// The index must lie between 0 and Count - 1, so the -1 of Find has to be handled before this
// call.
const SStandardFont& CStandardFontTable::Get(int index) { return Fonts[index]; }

// Only an exact match counts: "Arial,Bold" gives HelveticaBold, which is 5 and so the row
// "Helvetica-Bold". "Times" alone is no alias; the search stops at "Times,Bold", the comparison
// fails and the result is -1. An empty name ends the same way at "Arial".
int CStandardFontTable::Find(const BSE::WChar* name) {
  // Must come first, because a string view cannot be made from a null pointer.
  if (!name) return -1;
  const std::u16string_view text = name;
  // The order is that of the character values: the comma comes before the hyphen, and both before
  // letters. "Arial,Italic" therefore precedes "Arial-Bold", which precedes "ArialMT". New aliases
  // have to keep to this.
  const SAlias* found = std::ranges::lower_bound(Aliases, text, {}, &SAlias::GetName);
  return found != std::end(Aliases) && found->GetName() == text ? found->font : -1;
}

// Looks through the whole list, since the names of one font need not be neighbours. Symbol, for
// example, gives "Symbol" and "SymbolMT". The pointers lead into Aliases, so the caller frees
// nothing.
std::vector<const BSE::WChar*> CStandardFontTable::GetAliases(EStandardFont font) {
  std::vector<const BSE::WChar*> names;
  // Has to be a reference: the name in a copy would be gone after each round, and the pointer to
  // it with it.
  for (const SAlias& alias : Aliases)
    if (alias.font == font) names.push_back(alias.name);
  return names;
}

// Finds the row that begins with the given font and picks the column by style.
EStandardFont CStandardFontTable::GetStyle(EStandardFont regular, bool bold, bool italic) {
  // Columns are regular, italic, bold, bold italic, as the index 2 * bold + italic requires.
  // Helvetica with bold alone gives column 2, HelveticaBold; with both, column 3,
  // HelveticaBoldOblique.
  constexpr EStandardFont Families[][4] = {{Courier, CourierOblique, CourierBold, CourierBoldOblique},
                                           {Helvetica, HelveticaOblique, HelveticaBold, HelveticaBoldOblique},
                                           {TimesRoman, TimesItalic, TimesBold, TimesBoldItalic}};
  for (const auto& family : Families) {
    // Compares the first column only, so a font that is already bold or italic finds no row.
    if (family[0] == regular) return family[2 * bold + italic];
  }
  // Symbol, ZapfDingbats and fonts that already have a style come back unchanged, whatever style
  // was asked for.
  return regular;
}

}  // namespace PDF
