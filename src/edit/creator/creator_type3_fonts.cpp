// Fonts whose glyphs are content streams.
#include <algorithm>

#include "edit/creator/creator.h"
#include "font/pdf/font_dictionaries.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

// Sets one width and widens the code range where needed, by building a new array from the old one.
// With FirstChar 65, LastChar 66 and code 70, the new range is 65 to 70, and codes 67 to 69 get
// width 0.
void SetType3Width(const CObjectPtr& font, int code, double width) {
  const int first = std::clamp(GetInteger(font["FirstChar"], 0), 0, UINT8_MAX);
  // The lower bound is first, so the range holds at least one code even if the dictionary has
  // LastChar below FirstChar.
  const int last = std::clamp(GetInteger(font["LastChar"], UINT8_MAX), first, UINT8_MAX);
  const CObjectPtr old = font["Widths"], widths = MakeArray();
  for (int other = std::min(first, code); other <= std::max(last, code); ++other) {
    // Widths may be shorter than the range tells: CreateType3Font starts with 0 to 255 and an
    // empty array. Codes beyond its end count as 0.
    const bool isKnown = other >= first && other <= last && other - first < old->GetSize();
    widths->Add(MakeReal(other == code ? width : isKnown ? GetReal(old[other - first], 0) : 0));
  }
  AddEntries(font, {{"FirstChar", MakeInteger(std::min(first, code))},
                    {"LastChar", MakeInteger(std::max(last, code))},
                    {"Widths", widths}});
}

}  // namespace

CObjectPtr CCreator::CreateType3Font(const BSE::WChar* name, const BSE::CRect& box, const BSE::CMatrix& matrix) {
  return AddEntries(CFontDictionaryWriter(*this).WriteFont("Type3", name),
                    {{"FontBBox", CreateRectArray(box)},
                     {"FontMatrix", CreateMatrixArray(matrix)},
                     {"CharProcs", MakeDictionary()},
                     {"Encoding", MakeDictionary({{"Type", MakeName("Encoding")}, {"Differences", MakeArray()}})},
                     {"FirstChar", MakeInteger(0)},
                     {"LastChar", MakeInteger(UINT8_MAX)},
                     {"Widths", MakeArray()}});
}

void CCreator::AddType3Glyph(const CObjectPtr& font, unsigned char code, const BSE::WChar* glyphName,
                             const CObjectPtr& procedure, double width) {
  SetType3Width(font, code, width);  // which also marks the font as changed
  auto names = ReadDifferences(font["Encoding"]["Differences"]);
  // One name ties the two tables together: Differences leads from the code to it, and CharProcs
  // from it to the procedure.
  names[code] = MakeName(BSE::WideToUtf8(glyphName).GetData());
  font["CharProcs"]->AddEntry(names[code]->GetName(), procedure);
  font["Encoding"]->AddEntry("Differences", MakeDifferences([&](int other) { return names[other]->GetName(); }));
}

}  // namespace PDF
