/*
 * Maps words to tokens and back through one table that is indexed by the token's number, so its
 * order must be that of EToken. Words of up to three bytes are packed into an integer and looked
 * up in a hash table built at compile time; longer ones are searched for one by one among the
 * keywords before the operators.
 */
#include "pdf/object/token.h"

#include <algorithm>
#include <cstdint>

namespace PDF {

namespace {

// By token.
// clang-format off
constexpr std::string_view Keywords[] = {
  "",
  "null", "false", "true", "", "", "", "",
  "", "", "", "",
  "stream", "endstream", "R", "obj", "endobj", "xref", "trailer", "startxref",
  "", "", "",
  "'", "\"", "B", "B*", "BDC", "BI", "BMC", "BT", "BX", "CS", "Do", "DP", "EI", "EMC", "ET", "EX", "F", "G", "I",
  "ID", "J", "K", "M", "MP", "Q", "RG", "S", "SC", "SCN", "T*", "TD", "TJ", "TL", "Tc", "Td", "Tf", "Tj", "Tm", "Tr",
  "Ts", "Tw", "Tz", "W*", "W", "b", "b*", "c", "cm", "cs", "d", "d0", "d1", "f", "f*", "g", "gs", "h", "i", "j", "k",
  "l", "m", "n", "q", "re", "rg", "ri", "rl", "s", "sc", "scn", "sh", "v", "w", "y",
};
// clang-format on
static_assert(std::size(Keywords) == TokCount);

// All operators are this short, and content has millions of them.
constexpr size_t MaxPackedLength = 3;

// Up to four bytes fit without loss: "BT" gives 0x4254.
constexpr uint32_t Pack(std::string_view word) {
  uint32_t value = 0;
  for (char c : word) value = value << 8 | static_cast<unsigned char>(c);
  return value;
}

// Open addressing over the packed words; found at the first or second look.
class CShortKeywords {
public:
  constexpr CShortKeywords() {
    for (int token = 0; token < TokCount; ++token) {
      // An empty word packs to 0, which marks a free slot, so it must stay out.
      if (Keywords[token].empty() || Keywords[token].size() > MaxPackedLength) continue;
      const uint32_t word = Pack(Keywords[token]);
      unsigned slot = GetSlot(word);
      while (m_words[slot]) slot = (slot + 1) % Size;
      m_words[slot] = word;
      m_tokens[slot] = EToken(token);
    }
  }

  EToken Find(uint32_t word) const {
    // Ends at a free slot at the latest; there are far fewer keywords than slots, so one is always
    // met.
    for (unsigned slot = GetSlot(word); m_words[slot]; slot = (slot + 1) % Size)
      if (m_words[slot] == word) return m_tokens[slot];
    return TokUnknown;
  }

private:
  static constexpr unsigned Size = 256;
  // The top 8 bits of the product give 0 to 255, which matches Size; change the two together.
  static constexpr unsigned GetSlot(uint32_t word) { return (word * 0x9E3779B1u) >> 24; }

  uint32_t m_words[Size] = {};
  EToken m_tokens[Size] = {};
};

constexpr CShortKeywords ShortKeywords;

}  // namespace

EToken FindKeyword(std::string_view word) {
  if (word.size() <= MaxPackedLength) return ShortKeywords.Find(Pack(word));
  const auto found = std::find(Keywords, Keywords + FirstOperator, word);
  return found == Keywords + FirstOperator ? TokUnknown : EToken(found - Keywords);
}

std::string_view GetKeyword(int token) { return Keywords[token]; }

}  // namespace PDF
