// Whole fonts from one form into another.
#include <algorithm>
#include <cstring>
#include <numeric>

#include "font/cff/cff.h"
#include "font/cff/data.h"
#include "font/cff/type1_to_type2.h"
#include "font/cff/type2_converters.h"

namespace CFF {

namespace {

// Most glyphs of most fonts are near this width; the others carry the difference.
constexpr double ConvertedWidth = 600;

std::string_view View(const char* text) { return text ? text : ""; }

}  // namespace

// The first name present wins: FullName, FontName, then FamilyName. The result is false for a
// CID-keyed source.
bool CCFF::CreateFromType1(const PFB::CPFB& font) {
  const char* name = font.FullName ? font.FullName : font.FontName ? font.FontName : font.FamilyName;
  return CreateFont(0, View(name))->LoadFromType1(font);
}

bool CDictionary::LoadFromType1(const PFB::CPFB& font) {
  // Checked before any field is written, so a refused font leaves the values of the record as they
  // were.
  if (font.IsCIDKeyed()) return false;
  ForceBold = font.ForceBold;
  BlueScale = font.BlueScale;
  ExpansionFactor = font.ExpansionFactor;
  isFixedPitch = font.isFixedPitch;
  std::ranges::copy(font.FontBBox, FontBBox);
  std::ranges::copy(font.FontMatrix, FontMatrix);
  hasFontMatrix = true;
  ItalicAngle = font.ItalicAngle;
  StdHW = font.StdHW;
  StdVW = font.StdVW;
  StemSnapH = font.StemSnapH;
  StemSnapV = font.StemSnapV;
  StrokeWidth = font.StrokeWidth;
  UnderlinePosition = font.UnderlinePosition;
  UnderlineThickness = font.UnderlineThickness;
  BlueFuzz = font.BlueFuzz;
  BlueShift = font.BlueShift;
  BlueValues = font.BlueValues;
  OtherBlues = font.OtherBlues;
  FamilyBlues = font.FamilyBlues;
  FamilyOtherBlues = font.FamilyOtherBlues;
  FID = font.FID;
  FontType = font.FontType;
  LanguageGroup = font.LanguageGroup;
  lenIV = font.lenIV;
  PaintType = font.PaintType;
  UIDBase = font.UIDBase;
  UniqueID = font.UniqueID;

  // Maps PFB::NotDefName to SID 0 and treats a null text as an empty one. Other texts go to the
  // set's strings, so owner must not be null here.
  auto getSID = [&](const char* text) {
    const std::string_view view = View(text);
    return view == PFB::NotDefName ? uint16_t(0) : owner->GetSID(view);
  };
  Copyright = getSID(font.Copyright);
  FamilyName = getSID(font.FamilyName);
  FullName = getSID(font.FullName);
  Notice = getSID(font.Notice);
  version = getSID(font.version);
  Weight = getSID(font.Weight);
  std::ranges::transform(font.Encoding, encoding, getSID);

  // Set before the converter gets this record. By the Type 2 rules a glyph 600 wide then needs no
  // width, and one 650 wide stores 50.
  defaultWidthX = nominalWidthX = ConvertedWidth;
  // The format counts glyphs in 16 bits, so glyphs beyond this number are left out.
  const int count = std::min<int>(int(font.glyphs.size()), 65535);
  charset.resize(count);
  CharStrings.SetCount(count);
  CType1ToType2Converter converter(&font, this);
  CData program;
  for (int glyph = 0; glyph < count; ++glyph) {
    charset[glyph] = getSID(font.glyphs[glyph].name);
    converter.Convert(glyph, program);
    CharStrings.Set(glyph, program.GetBytes());
  }
  return true;
}

// Gives each name-keyed font a single font DICT and makes glyph numbers its CIDs. Fonts that are
// CID-keyed already are skipped, so a second call leaves them alone.
void CCFF::ConvertToCIDKeyed() {
  for (int i = 0; i < std::min(topDicts.GetCount(), MaxFonts); ++i) {
    CDictionary* font = GetFont(i);
    if (!font || font->IsCIDKeyed()) continue;
    const int count = font->GetGlyphCount();
    CData program;
    CIndex programs;  // replaced ones, as their parts are still looked up by name
    programs.SetCount(count);
    // Accented glyphs find their parts through glyph names, which are gone once the charset holds
    // CIDs.
    CType2SeacReplacer replacer(font, program);
    for (int glyph = 0; glyph < count; ++glyph)
      if (replacer.Convert(glyph)) programs.Set(glyph, program.GetBytes());
    // An empty entry means that the glyph was not replaced and keeps its program.
    for (int glyph = 0; glyph < count; ++glyph)
      if (!programs[glyph].empty()) font->CharStrings.Set(glyph, programs[glyph]);

    font->charset.resize(count);
    std::iota(font->charset.begin(), font->charset.end(), uint16_t(0));
    // The font DICT takes over what such a DICT holds; the values above it start anew.
    CDictionary dict = *font;
    dict.charset.clear();
    dict.CharStrings = CIndex();
    std::ranges::fill(dict.encoding, uint16_t(0));
    dict.version = dict.Notice = dict.Copyright = dict.FullName = dict.FamilyName = dict.Weight = dict.FontName = 0;
    dict.XUID.Clear();
    dict.charsetOffset = dict.EncodingOffset = dict.CharStringsOffset = 0;
    // The copy in dict keeps its flag, so the matrix goes with the font DICT and not with the Top
    // DICT as well.
    font->hasFontMatrix = false;
    font->FontName = font->BaseFontName;
    // A Registry makes the font CID-keyed. It is set after the copy, so that the font DICT itself
    // does not count as CID-keyed.
    font->Registry = GetSID("Adobe");
    font->Ordering = GetSID("Identity");
    font->Supplement = font->CIDFontVersion = 1;
    font->CIDFontRevision = font->CIDFontType = font->UIDBase = 0;
    font->CIDCount = count;
    font->FDArray.clear();
    font->FDArray.push_back(std::move(dict));
    // Sends each glyph to FDArray[0], whose Private values and local subroutines came with the
    // copy.
    font->FDSelect.assign(count, 0);
  }
}

}  // namespace CFF
