#include "font/installed/built_in_fonts.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_MULTIPLE_MASTERS_H

#include <algorithm>

#include "bse/system/trace.h"
#include "font/base/built_in_data.h"
#include "font/base/font_engine.h"
#include "font/base/font_flags.h"
#include "font/cff/cff.h"
#include "font/cff/data.h"
#include "font/cff/static_font.h"
#include "font/encoding/encoding.h"
#include "font/encoding/glyph_list.h"
#include "font/encoding/unicode.h"
#include "font/pdf/font.h"

VORLUX_BUILT_IN_DATA(BuiltInDingbats, "fonts/D050000L.ttf");
VORLUX_BUILT_IN_DATA(BuiltInSymbol, "fonts/BuiltInSymbol.ttf");
VORLUX_BUILT_IN_DATA(BuiltInSans, "fonts/NotoSans.ttf");
VORLUX_BUILT_IN_DATA(BuiltInSansItalic, "fonts/NotoSans-Italic.ttf");
VORLUX_BUILT_IN_DATA(BuiltInSerif, "fonts/NotoSerif.ttf");
VORLUX_BUILT_IN_DATA(BuiltInSerifItalic, "fonts/NotoSerif-Italic.ttf");

namespace PDF {

namespace {

constexpr char Component[] = "PdfFontProgram";

struct STextFont {
  const char* name;
  const unsigned char *begin, *end;
  bool isSerif, isItalic;
  double narrowest;  // the width of text at the lower end of the axis, as a part of the regular width
};

constexpr STextFont TextFonts[] = {{"NotoSans", BuiltInSans, BuiltInSansEnd, false, false, 0.74},
                                   {"NotoSans-Italic", BuiltInSansItalic, BuiltInSansItalicEnd, false, true, 0.72},
                                   {"NotoSerif", BuiltInSerif, BuiltInSerifEnd, true, false, 0.80},
                                   {"NotoSerif-Italic", BuiltInSerifItalic, BuiltInSerifItalicEnd, true, true, 0.82}};

const STextFont& ChooseTextFont(const CFontCharacteristics& requested) {
  return TextFonts[2 * requested.IsSerif + (requested.IsItalic || requested.ItalicAngle != 0)];
}

CInstalledFontPtr MakeInstalledFont(const STextFont& source, const FONT::CFontData& program) {
  auto font = BSE::MakeObject<CInstalledFont>();
  font->Name = BSE::Utf8ToWide(source.name);
  font->Program = program;
  font->IsSerif = source.isSerif;
  font->IsItalic = source.isItalic;
  return font;
}

// The room that a document gives its letters and digits, as a part of what they take in the face. The average width
// that descriptors state is too unreliable for this, and subsets have too few letters to compute it from.
double GetRelativeWidth(FT_Face face, std::span<const uint32_t> characters, std::span<const double> widths) {
  double wanted = 0, own = 0;
  for (size_t code = 0; code < characters.size(); ++code) {
    const bool isCommon = characters[code] >= '0' && characters[code] <= 'z';
    FT_Fixed advance;
    if (!isCommon || widths[code] <= 0 ||
        FT_Get_Advance(face, FT_Get_Char_Index(face, characters[code]), FT_LOAD_NO_SCALE, &advance))
      continue;
    wanted += widths[code];
    own += double(advance) / face->units_per_EM;
  }
  return own > 0 ? wanted / own : 1;
}

// The place on the width axis at which text takes that room.
double ChooseWidth(const STextFont& source, double weight, double relativeWidth) {
  constexpr double Narrowest = 62.5, Widest = 100, GrowthPerWeight = 0.00023;
  const double atRegularWeight = relativeWidth - GrowthPerWeight * (weight - RegularWeight);
  const double part = (atRegularWeight - source.narrowest) / (1 - source.narrowest);
  return Narrowest + (Widest - Narrowest) * std::clamp(part, 0.0, 1.0);
}

// The character that a code shows. The encoding comes first: a Unicode map tells what text means, not how it looks.
uint32_t GetCharacter(const CFont& font, uint32_t code) {
  const CEncoding& encoding = *font.GetEncoding();
  if (const uint32_t character = GetUnicodeCodePoint(encoding, code)) return character;
  const char* name = encoding.GetGlyphName(code);
  if (const uint32_t character = InterpretGlyphName(name)) return character;
  return GetUnicodeCodePoint(*font.GetToUnicode(), code);
}

// A text font open in a FreeType library of its own, so that no thread shares anything with another.
class CVariableFace {
public:
  explicit CVariableFace(const STextFont& source) {
    if (!m_engine.Get())
      BSE::Trace("E", Component, "Failed to initialize FreeType for variable font substitution.");
    else if (FT_New_Memory_Face(m_engine.Get(), source.begin, source.end - source.begin, 0, &m_face))
      BSE::Trace("E", Component, "Failed to load variable font.");
  }

  FT_Face Get() const { return m_face; }
  // The axes of all four fonts are these two, in this order.
  void SetDesign(double weight, double width) {
    FT_Fixed coordinates[] = {FT_Fixed(weight * 0x10000), FT_Fixed(width * 0x10000)};
    FT_Set_Var_Design_Coordinates(m_face, std::size(coordinates), coordinates);
  }

private:
  FONT::CFontEngine m_engine;
  FT_Face m_face = nullptr;
};

}  // namespace

FONT::CFontData GetBuiltInDingbatsFont() { return {nullptr, {BuiltInDingbats, BuiltInDingbatsEnd}}; }
FONT::CFontData GetBuiltInSymbolFont() { return {nullptr, {BuiltInSymbol, BuiltInSymbolEnd}}; }

CInstalledFontPtr GetBuiltInTextFont(const CFontCharacteristics& requested) {
  const STextFont& source = ChooseTextFont(requested);
  return MakeInstalledFont(source, {nullptr, {source.begin, source.end}});
}

BSE::CWString GetBuiltInName(const CInstalledFont& font) { return BSE::CWString(u"BuiltIn") + font.Name; }

std::vector<CInstalledFontPtr> GetBuiltInTextFonts() {
  std::vector<CInstalledFontPtr> fonts;
  for (const STextFont& source : TextFonts) {
    fonts.push_back(MakeInstalledFont(source, {nullptr, {source.begin, source.end}}));
    fonts.back()->Name = GetBuiltInName(*fonts.back());
  }
  return fonts;
}

CInstalledFontPtr MakeVariableSubstitute(const CFont& font, const CFontCharacteristics& requested,
                                         bool mustBeComplete) {
  constexpr double Thinnest = 100, Heaviest = 900;
  const STextFont& source = ChooseTextFont(requested);
  CVariableFace face(source);
  if (!face.Get()) return nullptr;
  std::vector<uint32_t> characters;
  std::vector<double> widths;
  for (uint32_t code = 0; code < font.GetCodeCount(); ++code) {
    characters.push_back(GetCharacter(font, code));
    widths.push_back(font.GetWidth(code) / 1000);
    // Controls draw nothing, and no other font has what the maker of this one put into the private area.
    if (mustBeComplete && widths[code] > 0 && Unicode::IsPublicCharacter(characters[code]) &&
        !FT_Get_Char_Index(face.Get(), characters[code])) {
      BSE::Trace("D", Component, "Variable font does not cover all glyphs needed by font %s, falling back.",
                 font.GetName());
      return nullptr;
    }
  }
  const double weight = std::clamp(requested.Weight, Thinnest, Heaviest);
  const double width = ChooseWidth(source, weight, GetRelativeWidth(face.Get(), characters, widths));
  face.SetDesign(weight, width);
  BSE::Trace("D", Component,
             "Font %s replaced by static CFF from variable font (wght=%d, wdth=%f, serif=%d, italic=%d).",
             font.GetName(), int(weight), width, int(source.isSerif), int(source.isItalic));
  const auto set = CFF::CreateStaticFont(face.Get(), source.name, characters, widths);
  const auto file = std::make_shared<CFF::CData>();
  if (!set || !set->Write(*file)) {
    BSE::Trace("E", Component, "Failed to build CFF from variable font outlines.");
    return nullptr;
  }
  CInstalledFontPtr made = MakeInstalledFont(source, {file, file->GetBytes()});
  made->IsVariableSubstitute = true;
  return made;
}

}  // namespace PDF
