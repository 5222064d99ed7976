// Whole fonts from one form into another.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>

#include "font/base/text_bytes.h"
#include "font/cff/cff.h"
#include "font/cff/data.h"
#include "font/cff/type2_converters.h"
#include "font/convert/type1_to_type2.h"
#include "font/convert/type2_to_type1.h"
#include "font/type1/pfm.h"

namespace CFF {

namespace {

// Most glyphs of most fonts are near this width; the others carry the difference.
constexpr double ConvertedWidth = 600;
// Subroutines are written out, so a small font could become any size. Glyphs beyond this stay empty.
constexpr size_t MaxConvertedSize = 32 << 20;

// The same for the other way, where the largest fonts there are come to a quarter of it.
constexpr size_t MaxExpandedSize = 256 << 20;

void FillMetrics(PFM::CPFM& metrics, const CDictionary& font) {
  metrics.faceName = metrics.driverInfo = font.owner->names.GetText(0);
  CType2WidthParser widths(&font);
  // Codes of a CID-keyed font do not lead to glyphs by name, so its widths are left as they were,
  // as are those of codes without a glyph.
  for (size_t code = 0; code < std::size(font.encoding) && !font.IsCIDKeyed(); ++code)
    if (const int glyph = font.FindGlyph(font.encoding[code]); glyph >= 0)
      metrics.widths[code] = ToInt(widths.Parse(glyph));
  metrics.dfFirstChar = 0;
  metrics.dfLastChar = UINT8_MAX;
  metrics.dfAscent = ToInt(font.FontBBox[3]);
  // What the font box is higher than the em of 1000 units. Each edge is cut to an integer by
  // itself: 950.6 and -250.6 give 950 + 250 - 1000 = 200.
  metrics.dfInternalLeading = ToInt(std::trunc(font.FontBBox[3]) - std::trunc(font.FontBBox[1]) - 1000);
  metrics.dfItalic = ToInt(font.ItalicAngle) != 0;
  metrics.dfPitchAndFamily = !font.isFixedPitch;  // the bit means proportional
  // Fonts may have fewer zones; with four values index 2 is read, while index 6 gives 0.
  const auto getZoneEdge = [&](int index) { return index < font.BlueValues.count ? ToInt(font.BlueValues[index]) : 0; };
  metrics.etmCapHeight = getZoneEdge(6);
  metrics.etmXHeight = getZoneEdge(2);
}

}  // namespace

bool CCFF::CreateFromType1(const PFB::CPFB& font) {
  const char* name = font.FullName ? font.FullName : font.FontName ? font.FontName : font.FamilyName;
  return CreateFont(0, FONT::ToText(name))->LoadFromType1(font);
}

// False also when single glyphs were damaged; the dictionary is then still filled for all glyphs,
// while passing the size limit ends the work early.
bool CDictionary::LoadFromType1(const PFB::CPFB& font) {
  if (font.IsCIDKeyed()) return false;
  // Copies just the part that both kinds of font share. Names are texts there and SIDs here, so
  // they follow one by one.
  static_cast<SDictionaryValues&>(*this) = font;
  hasFontMatrix = true;

  // .notdef has the fixed SID 0 in CFF and must not be added as a new string.
  auto getSID = [&](const char* text) {
    const std::string_view view = FONT::ToText(text);
    return view == PFB::NotDefName ? uint16_t(0) : owner->GetSID(view);
  };
  Copyright = getSID(font.Copyright);
  FamilyName = getSID(font.FamilyName);
  FullName = getSID(font.FullName);
  Notice = getSID(font.Notice);
  version = getSID(font.version);
  Weight = getSID(font.Weight);
  std::ranges::transform(font.Encoding, encoding, getSID);

  // To be set before the conversion, as the converter reads both from this dictionary: a glyph 600
  // wide then stores no width, one 650 wide stores 50.
  defaultWidthX = nominalWidthX = ConvertedWidth;
  // CFF counts glyphs in 16 bits, so those beyond 65535 are dropped.
  const int count = std::min<int>(int(font.glyphs.size()), UINT16_MAX);
  charset.resize(count);
  CharStrings.SetCount(count);
  CType1ToType2Converter converter(&font, this);
  CData program;
  bool isSound = true;
  size_t size = 0;
  for (int glyph = 0; glyph < count; ++glyph) {
    // Tested before each glyph, so the total can pass the limit by one program.
    if (size >= MaxConvertedSize) return false;
    charset[glyph] = getSID(font.glyphs[glyph].name);
    isSound &= converter.Convert(glyph, program);
    size += program.GetSize();
    CharStrings.Set(glyph, program.GetBytes());
  }
  return isSound;
}

// Serves the font itself as well as each font DICT of a CID-keyed one, so encoding and glyphs are
// left to the caller. A SID has meaning only with its owner's strings, hence the lookup of each as
// text.
void CDictionary::ExportToType1(PFB::CPFB& font) const {
  static_cast<SDictionaryValues&>(font) = *this;
  auto getText = [&](uint16_t sid) { return font.InternName(owner->GetString(sid)); };
  font.version = getText(version);
  font.Notice = getText(Notice);
  font.Copyright = getText(Copyright);
  font.FullName = getText(FullName);
  font.FamilyName = getText(FamilyName);
  font.Weight = getText(Weight);
}

bool CDictionary::ConvertToType1(PFB::CPFB& font, PFM::CPFM& metrics) const {
  font.Reset();
  ExportToType1(font);
  // Unlike the texts above, a glyph name must not be missing, so a SID without a string becomes
  // .notdef.
  auto getName = [&](uint16_t sid) {
    const char* name = owner->GetString(sid);
    return name ? font.InternName(name) : PFB::NotDefName;
  };
  font.FontName = font.InternName(owner->names.GetText(0));
  if (IsCIDKeyed()) {
    font.Registry = getName(Registry);
    font.Ordering = getName(Ordering);
    font.Supplement = Supplement;
    font.CIDFontVersion = CIDFontVersion;
    font.CIDFontRevision = CIDFontRevision;
    font.CIDFontType = CIDFontType;
    font.CIDCount = CIDCount;
    for (const CDictionary& dict : FDArray) dict.ExportToType1(font.FDArray.emplace_back());
    font.FDSelect = FDSelect;
  } else {
    std::ranges::transform(encoding, font.Encoding, getName);
  }
  // Converted glyphs call these subroutines by the numbers 0 to 2, so nothing else may be put into
  // Subrs before them.
  CType2ToType1Converter::AddFlexSubrs(font);
  CData program;
  CType2ToType1Converter converter(this, program);
  bool isSound = true;
  size_t size = 0;
  for (int glyph = 0; glyph < GetGlyphCount(); ++glyph) {
    // The program still holds the glyph before this one, so sizes are added one round late: the
    // first round adds 0, and the last program is not counted.
    if ((size += program.GetSize()) > MaxExpandedSize) return false;
    if (CharstringType == 1)
      program.Assign(CharStrings[glyph]);
    else
      isSound &= converter.Convert(glyph);
    // The charset of a CID-keyed font holds CIDs instead of SIDs, so its glyphs get no name. The
    // bytes are interned because the next round reuses the program.
    font.glyphs.push_back({IsCIDKeyed() ? nullptr : getName(charset[glyph]), font.InternProgram(program.GetBytes())});
  }
  FillMetrics(metrics, *this);
  return isSound;
}

void CCFF::ConvertToCIDKeyed() {
  for (int i = 0; i < std::min(topDicts.GetCount(), MaxFonts); ++i) {
    CDictionary* font = GetFont(i);
    // Fonts that are CID-keyed already are passed over, so a second call changes nothing in them.
    if (!font || font->IsCIDKeyed()) continue;
    const int count = font->GetGlyphCount();
    CData program;
    CIndex programs;  // replaced ones, as their parts are still looked up by name
    programs.SetCount(count);
    // Accented glyphs may name their two parts by character code, which is resolved through the
    // glyph names. These are about to go, so such glyphs must be written out first.
    CType2SeacReplacer replacer(font, program);
    for (int glyph = 0; glyph < count; ++glyph)
      if (replacer.Convert(glyph)) programs.Set(glyph, program.GetBytes());
    // An empty entry means that the glyph was not replaced and keeps its program.
    for (int glyph = 0; glyph < count; ++glyph)
      if (!programs[glyph].empty()) font->CharStrings.Set(glyph, programs[glyph]);

    // From here on the names are gone and the CID of a glyph is its index, 0 to count - 1.
    font->charset.resize(count);
    std::iota(font->charset.begin(), font->charset.end(), uint16_t(0));
    // The font DICT takes over what such a DICT holds; the values above it start anew.
    CDictionary dict = *font;
    // The copy was of everything, but glyphs and their charset belong to the top level alone.
    dict.charset.clear();
    dict.CharStrings = CIndex();
    std::ranges::fill(dict.encoding, uint16_t(0));
    dict.version = dict.Notice = dict.Copyright = dict.FullName = dict.FamilyName = dict.Weight = dict.FontName = 0;
    dict.XUID.Clear();
    dict.charsetOffset = dict.EncodingOffset = dict.CharStringsOffset = 0;
    // The copy has kept its flag, so the matrix now stands in the font DICT alone; given on both
    // levels, it would be applied twice.
    font->hasFontMatrix = false;
    font->FontName = font->BaseFontName;
    font->Registry = GetSID("Adobe");
    font->Ordering = GetSID("Identity");
    font->Supplement = font->CIDFontVersion = 1;
    font->CIDFontRevision = font->CIDFontType = font->UIDBase = 0;
    font->CIDCount = count;
    font->FDArray.clear();
    font->FDArray.push_back(std::move(dict));
    // Each glyph selects font DICT 0, the single one there is.
    font->FDSelect.assign(count, 0);
  }
}

}  // namespace CFF
