// The 14 fonts that every PDF viewer has, and the 70 names by which files ask for them.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "bse/text/cstring.h"

namespace PDF {

enum EStandardFont {
  Courier,
  CourierBold,
  CourierBoldOblique,
  CourierOblique,
  Helvetica,
  HelveticaBold,
  HelveticaBoldOblique,
  HelveticaOblique,
  Symbol,
  TimesBold,
  TimesBoldItalic,
  TimesItalic,
  TimesRoman,
  ZapfDingbats
};

struct SGlyphWidth {
  uint16_t width;  // in 1/1000 em
  uint16_t glyph;  // position in the glyph list
};

struct SStandardFont {
  const char* name;
  const char* family;
  const char* alternativeName;          // as TrueType fonts are called: "Arial,Bold"
  const char* shortName;                // for the resources of a form: "HeBo"
  const char* encoding;                 // name of the built-in one
  std::span<const SGlyphWidth> widths;  // sorted by glyph
  int weight;
  uint32_t flags;  // as in font descriptors
  double box[4], italicAngle, ascent, descent, capHeight, xHeight, stemV, stemH;

  std::optional<int> FindWidth(const char* glyphName) const;
};

class CStandardFontTable {
public:
  static constexpr int Count = 14;
  static const SStandardFont& Get(int index);
  // The font that a name stands for (letter case counts), or -1.
  static int Find(const BSE::WChar* name);
  static std::vector<const BSE::WChar*> GetAliases(EStandardFont font);  // all names that stand for it, sorted
  // Another member of the family of Courier, Helvetica or TimesRoman; the two symbol fonts have none.
  static EStandardFont GetStyle(EStandardFont regular, bool bold, bool italic);
};

}  // namespace PDF
