/*
 * Turns the words of a content stream into token codes, and operator codes back into names and
 * groups. One table holds the operators; a hash table is built from it at compile time.
 * FindKeyword looks up words of up to three bytes there, and compares whatever is not found, or is
 * longer, with the few remaining keywords.
 */
#include "pdf/content/operators.h"

#include <algorithm>
#include <cstddef>
#include <string_view>

#include "pdf/content/operand.h"

namespace PDF {
namespace {

struct SEntry {
  const char* name;
  EOperatorClass kind;
};

// The row number plus FirstOperator is the code, so the rows must stand in the order of EOperator,
// with "W*" before "W". The assertion below compares only the number of rows, not their order.
constexpr SEntry Entries[] = {
    {"'", TextShowing},       {"\"", TextShowing},     {"B", PathPainting},     {"B*", PathPainting},
    {"BDC", MarkedContent},   {"BI", InlineImage},     {"BMC", MarkedContent},  {"BT", TextObject},
    {"BX", Compatibility},    {"CS", ColorOperator},   {"Do", XObject},         {"DP", MarkedContent},
    {"EI", InlineImage},      {"EMC", MarkedContent},  {"ET", TextObject},      {"EX", Compatibility},
    {"F", PathPainting},      {"G", ColorOperator},    {"I", GeneralState},     {"ID", InlineImage},
    {"J", GeneralState},      {"K", ColorOperator},    {"M", GeneralState},     {"MP", MarkedContent},
    {"Q", SpecialState},      {"RG", ColorOperator},   {"S", PathPainting},     {"SC", ColorOperator},
    {"SCN", ColorOperator},   {"T*", TextPositioning}, {"TD", TextPositioning}, {"TJ", TextShowing},
    {"TL", TextState},        {"Tc", TextState},       {"Td", TextPositioning}, {"Tf", TextState},
    {"Tj", TextShowing},      {"Tm", TextPositioning}, {"Tr", TextState},       {"Ts", TextState},
    {"Tw", TextState},        {"Tz", TextState},       {"W*", Clipping},        {"W", Clipping},
    {"b", PathPainting},      {"b*", PathPainting},    {"c", PathConstruction}, {"cm", SpecialState},
    {"cs", ColorOperator},    {"d", GeneralState},     {"d0", Type3Glyph},      {"d1", Type3Glyph},
    {"f", PathPainting},      {"f*", PathPainting},    {"g", ColorOperator},    {"gs", GeneralState},
    {"h", PathConstruction},  {"i", GeneralState},     {"j", GeneralState},     {"k", ColorOperator},
    {"l", PathConstruction},  {"m", PathConstruction}, {"n", PathPainting},     {"q", SpecialState},
    {"re", PathConstruction}, {"rg", ColorOperator},   {"ri", GeneralState},    {"rl", GeneralState},
    {"s", PathPainting},      {"sc", ColorOperator},   {"scn", ColorOperator},  {"sh", ShadingOperator},
    {"v", PathConstruction},  {"w", GeneralState},     {"y", PathConstruction}};
static_assert(std::size(Entries) == OperatorCount);

// Up to three bytes of a word in one number.
constexpr uint32_t Pack(std::string_view word) {
  uint32_t value = 0;
  // "re" becomes 0x7265. The cast keeps bytes above 127 from spreading their sign over the bytes
  // before them.
  for (char c : word) value = value << 8 | static_cast<unsigned char>(c);
  return value;
}

// Open addressing over the packed words; found at the first or second look.
struct SHashTable {
  static constexpr unsigned Size = 256;
  uint32_t words[Size] = {};
  uint8_t codes[Size] = {};

  // The top eight bits of the product, 0 to 255; the shift has to change together with Size.
  static constexpr unsigned GetSlot(uint32_t word) { return (word * 0x9E3779B1u) >> 24; }

  // A word of 0 marks a free slot, which no operator packs to. With 75 operators in 256 slots,
  // every search comes to a free one and ends.
  constexpr SHashTable() {
    for (int i = 0; i < OperatorCount; ++i) {
      uint32_t word = Pack(Entries[i].name);
      unsigned slot = GetSlot(word);
      while (words[slot]) slot = (slot + 1) % Size;
      words[slot] = word;
      codes[slot] = static_cast<uint8_t>(FirstOperator + i);
    }
  }
};
constexpr SHashTable Table;

// The order gives the codes: "endobj" at index 4 is 12 + 4 = 16. Eight entries fill 12 to 19,
// right up to TokenUnknown.
constexpr std::string_view Keywords[] = {"stream", "endstream", "R", "obj", "endobj", "xref", "trailer", "startxref"};

uint32_t FindLongKeyword(std::string_view word) {
  if (word == "null") return TokenNull;
  if (word == "false") return TokenFalse;
  if (word == "true") return TokenTrue;
  auto keyword = std::find(std::begin(Keywords), std::end(Keywords), word);
  return keyword == std::end(Keywords) ? uint32_t(TokenUnknown) : TokenFileKeyword + uint32_t(keyword - Keywords);
}

}  // namespace

// The code must lie between FirstOperator and OpEnd - 1; 97, for "y", reads row 74, the last.
const char* GetOperatorName(int op) { return Entries[op - FirstOperator].name; }
EOperatorClass GetOperatorClass(int op) { return Entries[op - FirstOperator].kind; }

uint32_t FindKeyword(const char* text, size_t length) {
  // No operator is longer than three bytes. Short words that are none, like "R" and "obj", drop
  // out at a free slot and are looked for among the others; an empty word packs to 0, matches
  // nothing and ends as TokenUnknown.
  if (length <= 3) {
    uint32_t word = Pack({text, length});
    for (unsigned slot = SHashTable::GetSlot(word); Table.words[slot]; slot = (slot + 1) % SHashTable::Size)
      if (Table.words[slot] == word) return Table.codes[slot];
  }
  return FindLongKeyword({text, length});
}

}  // namespace PDF
