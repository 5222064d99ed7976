#include "pdf/content/operators.h"

#include <algorithm>
#include <cstddef>
#include <string_view>

#include "pdf/content/operand.h"

namespace PDF {
namespace {

struct CEntry {
  const char* name;
  EOperatorClass kind;
};

constexpr CEntry kEntries[] = {
    {"'", kTextShowing},       {"\"", kTextShowing},     {"B", kPathPainting},     {"B*", kPathPainting},
    {"BDC", kMarkedContent},   {"BI", kInlineImage},     {"BMC", kMarkedContent},  {"BT", kTextObject},
    {"BX", kCompatibility},    {"CS", kColorOperator},   {"Do", kXObject},         {"DP", kMarkedContent},
    {"EI", kInlineImage},      {"EMC", kMarkedContent},  {"ET", kTextObject},      {"EX", kCompatibility},
    {"F", kPathPainting},      {"G", kColorOperator},    {"I", kGeneralState},     {"ID", kInlineImage},
    {"J", kGeneralState},      {"K", kColorOperator},    {"M", kGeneralState},     {"MP", kMarkedContent},
    {"Q", kSpecialState},      {"RG", kColorOperator},   {"S", kPathPainting},     {"SC", kColorOperator},
    {"SCN", kColorOperator},   {"T*", kTextPositioning}, {"TD", kTextPositioning}, {"TJ", kTextShowing},
    {"TL", kTextState},        {"Tc", kTextState},       {"Td", kTextPositioning}, {"Tf", kTextState},
    {"Tj", kTextShowing},      {"Tm", kTextPositioning}, {"Tr", kTextState},       {"Ts", kTextState},
    {"Tw", kTextState},        {"Tz", kTextState},       {"W*", kClipping},        {"W", kClipping},
    {"b", kPathPainting},      {"b*", kPathPainting},    {"c", kPathConstruction}, {"cm", kSpecialState},
    {"cs", kColorOperator},    {"d", kGeneralState},     {"d0", kType3Glyph},      {"d1", kType3Glyph},
    {"f", kPathPainting},      {"f*", kPathPainting},    {"g", kColorOperator},    {"gs", kGeneralState},
    {"h", kPathConstruction},  {"i", kGeneralState},     {"j", kGeneralState},     {"k", kColorOperator},
    {"l", kPathConstruction},  {"m", kPathConstruction}, {"n", kPathPainting},     {"q", kSpecialState},
    {"re", kPathConstruction}, {"rg", kColorOperator},   {"ri", kGeneralState},    {"rl", kGeneralState},
    {"s", kPathPainting},      {"sc", kColorOperator},   {"scn", kColorOperator},  {"sh", kShadingOperator},
    {"v", kPathConstruction},  {"w", kGeneralState},     {"y", kPathConstruction}};
static_assert(std::size(kEntries) == kOperatorCount);

// Up to three bytes of a word in one number.
constexpr uint32_t Pack(std::string_view word) {
  uint32_t value = 0;
  for (char c : word) value = value << 8 | static_cast<unsigned char>(c);
  return value;
}

// Open addressing over the packed words; found at the first or second look.
struct CHashTable {
  static constexpr unsigned kSize = 256;
  uint32_t words[kSize] = {};
  uint8_t codes[kSize] = {};

  static constexpr unsigned GetSlot(uint32_t word) { return (word * 0x9E3779B1u) >> 24; }

  constexpr CHashTable() {
    for (int i = 0; i < kOperatorCount; ++i) {
      uint32_t word = Pack(kEntries[i].name);
      unsigned slot = GetSlot(word);
      while (words[slot]) slot = (slot + 1) % kSize;
      words[slot] = word;
      codes[slot] = static_cast<uint8_t>(kFirstOperator + i);
    }
  }
};
constexpr CHashTable kTable;

constexpr std::string_view kKeywords[] = {"stream", "endstream", "R", "obj", "endobj", "xref", "trailer", "startxref"};

uint32_t FindLongKeyword(std::string_view word) {
  if (word == "null") return kTokenNull;
  if (word == "false") return kTokenFalse;
  if (word == "true") return kTokenTrue;
  auto keyword = std::find(std::begin(kKeywords), std::end(kKeywords), word);
  return keyword == std::end(kKeywords) ? uint32_t(kTokenUnknown) : kTokenFileKeyword + uint32_t(keyword - kKeywords);
}

}  // namespace

const char* GetOperatorName(int op) { return kEntries[op - kFirstOperator].name; }
EOperatorClass GetOperatorClass(int op) { return kEntries[op - kFirstOperator].kind; }

uint32_t FindKeyword(const char* text, size_t length) {
  if (length <= 3) {
    uint32_t word = Pack({text, length});
    for (unsigned slot = CHashTable::GetSlot(word); kTable.words[slot]; slot = (slot + 1) % CHashTable::kSize)
      if (kTable.words[slot] == word) return kTable.codes[slot];
  }
  return FindLongKeyword({text, length});
}

}  // namespace PDF
