/*
 * Turns what a document's font tells about itself into numbers, and measures how far an installed
 * face is from them. SetFromFont takes the descriptor's values first, lets words in the font's
 * name correct them, and measures the letters when the average width is still unknown. GetDistance
 * adds up penalties for the differences, so the face with the smallest sum is the best match. Both
 * sides share one struct, in which a metric of 0 means unknown.
 */
#include "font/installed/font_characteristics.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "font/encoding/encoding.h"
#include "font/pdf/font.h"
#include "font/pdf/font_descriptor.h"

namespace PDF {

namespace {

// The name of a font in lower case, to be searched for words.
class CLowerName {
public:
  explicit CLowerName(const CFont& font) {
    BSE::CWString name = NormalizeFontName(font.GetUnicodeName());
    name.MakeLower();
    m_text = BSE::WideToUtf8(name.GetView());
  }
  // Null words are skipped, so that a row of words may leave its second one out.
  bool Has(auto... words) const { return ((words && m_text.Contains(words)) || ...); }

private:
  BSE::CString m_text;
};

// Words for a bold weight can only raise the stated one, those for a light weight only lower it.
double GetWeight(double stated, const CLowerName& name) {
  constexpr struct {
    double weight;
    const char *word, *otherWord;
  } Words[] = {{900, "black", "heavy"},  {800, "extrabold", "ultrabold"}, {700, "bold", "fett"},
               {500, "medium", nullptr}, {300, "light", nullptr},         {200, "extralight", "ultralight"},
               {100, "thin", nullptr}};
  // "extrabold" has to be tried before the "bold" that it contains: with it a stated 400 becomes
  // 800. A stated 700 stays when the name says "bold", since 700 is not below 700.
  for (const auto& [weight, word, otherWord] : Words) {
    if ((weight > RegularWeight ? stated < weight : stated > weight) && name.Has(word, otherWord)) return weight;
  }
  return stated;
}

// Sets the average width of English text, and notices when all letters are equally wide.
void MeasureLetters(const CFont& font, CFontCharacteristics& result) {
  constexpr std::string_view Letters = "abcdefghijklmnopqrstuvwxyz ";
  constexpr int Frequencies[Letters.size()] = {64, 14, 27, 35, 100, 20, 14, 42, 63, 3, 6,  35, 20, 56,
                                               56, 17, 4,  49, 56,  71, 31, 10, 18, 3, 18, 2,  166};
  double sum = 0, total = 0, firstWidth = 0;
  bool areEqual = true;
  for (size_t i = 0; i < Letters.size(); ++i) {
    const uint32_t code = CEncoding::FindCode(*font.GetEncoding(), Letters[i]);
    const double width = code == NoCode ? 0 : font.GetWidth(code);
    // A letter without a code or a width is left out of both sums, so that it doesn't pull the
    // average down. With just an "e" of 500 and a space of 250 the result is (500 * 100 + 250 *
    // 166) / 266, about 344.
    if (width == 0) continue;
    sum += width * Frequencies[i];
    total += Frequencies[i];
    // The space counts for the average, but its width does not decide whether the letters are
    // equally wide.
    if (Letters[i] == ' ') continue;
    if (firstWidth == 0) firstWidth = width;
    areEqual &= width == firstWidth;
  }
  result.IsFixedPitch |= areEqual;
  if (total) result.AvgWidth = sum / total;
}

void ReadDescriptor(const CFontDescriptor& descriptor, CFontCharacteristics& result) {
  const uint32_t flags = descriptor.GetFlags();
  result.IsFixedPitch = flags & FontFlag::FixedPitch;
  result.IsSerif = flags & FontFlag::Serif;
  result.IsScript = flags & FontFlag::Script;
  result.IsItalic = flags & FontFlag::Italic;
  result.ItalicAngle = descriptor.GetItalicAngle();
  result.Weight = descriptor.GetFontWeight();
  // 0 means that no weight is stated; the flag is then the hint that is left.
  if (result.Weight == 0) result.Weight = flags & FontFlag::ForceBold ? BoldWeight : RegularWeight;
  result.AvgWidth = descriptor.GetAvgWidth();
  result.Ascent = descriptor.GetAscent();
  result.Descent = descriptor.GetDescent();
  result.XHeight = descriptor.GetXHeight();
  result.CapHeight = descriptor.GetCapHeight();
}

// A metric that one side lacks must not count as a difference of its full size.
double GetDifferenceIfKnown(double a, double b) { return a != 0 && b != 0 ? std::abs(a - b) : 0; }

}  // namespace

// Many files flag every font as symbolic that has an encoding of its own.
bool CFontCharacteristics::IsTextFont(const CFont& font) {
  return !font.IsComposite() && (!font.IsSymbolic() || font.GetEncoding()->GetCode('e') != NoCode);
}

uint32_t CFontCharacteristics::GetCodePages(const CFont& font) {
  const std::string_view ordering = font.GetEncoding() ? font.GetEncoding()->GetOrdering() : "";
  if (ordering == "Japan1") return CodePageLatin | CodePageJapanese;
  if (ordering == "Korea1") return CodePageLatin | CodePageKorean;
  if (ordering == "CNS1") return CodePageLatin | CodePageTraditionalChinese;
  if (ordering == "GB1") return CodePageLatin | CodePageSimplifiedChinese;
  return CodePageLatin;
}

void CFontCharacteristics::SetFromFont(const CFont* font) {
  constexpr double UsualSlant = -15, TypewriterWidth = 600, ProportionalWidth = 400;
  if (!font) return;
  CodePageRange1 = GetCodePages(*font);
  CodePageRange2 = 0;
  // Clears the default of 600, which would pass for a known width and prevent the measuring below.
  AvgWidth = 0;
  if (const CFontDescriptor* descriptor = font->GetFontDescriptor()) {
    ReadDescriptor(*descriptor, *this);
    IsSymbolic = font->IsSymbolic();
  }
  const CLowerName name(*font);
  IsFixedPitch |= name.Has("courier", "console");
  // The first three words overrule even a serif flag of the descriptor. "sans" must win over
  // "serif", since "sansserif" contains both.
  IsSerif = !name.Has("helvetica", "arial", "sans") && (IsSerif || name.Has("times", "book", "serif"));
  IsItalic |= name.Has("italic", "oblique");
  if (IsItalic && ItalicAngle == 0) ItalicAngle = UsualSlant;
  Weight = GetWeight(Weight, name);
  // Follows the corrected weight, so that "bold" in the name counts even if the descriptor states
  // 400.
  IsBold = Weight >= SemiboldWeight;
  if (AvgWidth == 0 && IsTextFont(*font)) MeasureLetters(*font, *this);
  if (AvgWidth == 0) AvgWidth = IsFixedPitch ? TypewriterWidth : ProportionalWidth;
}

bool CFontCharacteristics::HasCodePages(const CFontCharacteristics& requested) const {
  // One requested bit that is missing here is enough to fail; a request without bits is met by any
  // face.
  return !(requested.CodePageRange1 & ~CodePageRange1) && !(requested.CodePageRange2 & ~CodePageRange2);
}

double CFontCharacteristics::GetDistance(const CFontCharacteristics& requested) const {
  constexpr double NoFixedPitch = 15000, OtherDesign = 9000, OtherStyle = 350;
  constexpr double PerWeight = 30, PerFixedWidth = 50, PerMetric = 0.1;
  // Unfit is added and not returned at once, so that unfit faces can still be ranked among
  // themselves.
  double distance = IsSymbolic || !HasCodePages(requested) ? Unfit : 0;
  distance += OtherDesign *
              (HasOtherClass + HasOldstyleClass + (IsSerif != requested.IsSerif) + (IsScript != requested.IsScript));
  // Not symmetric: a proportional face in place of a fixed one costs 15000, the reverse 350.
  if (IsFixedPitch != requested.IsFixedPitch) distance += IsFixedPitch ? OtherStyle : NoFixedPitch;
  if (IsItalic != requested.IsItalic) distance += OtherStyle;
  if (IsItalic && requested.IsItalic) distance += std::abs(ItalicAngle - requested.ItalicAngle);
  // At 30 a unit, a face of 400 for a requested 700 costs 9000, as much as one difference of
  // design. A face of unknown weight pays nothing.
  if (Weight != 0) distance += PerWeight * std::abs(Weight - requested.Weight);
  // Between two fixed-pitch faces, 550 against 600 costs 50 * 50 = 2500; in other pairs the same
  // difference costs 5.
  distance += (IsFixedPitch && requested.IsFixedPitch ? PerFixedWidth : PerMetric) *
              GetDifferenceIfKnown(AvgWidth, requested.AvgWidth);
  for (auto metric : {&CFontCharacteristics::Ascent, &CFontCharacteristics::Descent, &CFontCharacteristics::XHeight,
                      &CFontCharacteristics::CapHeight})
    distance += PerMetric * GetDifferenceIfKnown(this->*metric, requested.*metric);
  return distance;
}

}  // namespace PDF
