/*
 * Fills a map from codes to glyphs by comparing the names of both, either as text or by character.
 * Each function touches only entries that are still NoGlyph, so the caller starts with a map full
 * of NoGlyph, and a match found by an earlier call outranks later ones.
 */
#include "font/program/glyph_names.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <string_view>
#include <vector>

#include "font/encoding/glyph_list.h"
#include "font/program/font_program.h"

namespace PDF {

namespace {

constexpr std::string_view NotDef = ".notdef";

size_t GetCodeCount(std::span<uint16_t> glyphs) {
  return std::min<size_t>(glyphs.size(), CFontProgram::SimpleCodeCount);
}

// Matches codes and glyphs whose names have the same key; an empty key matches nothing. A font may have thousands of
// glyphs, so it is the few codes that are put into a hash table.
template <class Key>
void Match(std::span<const char* const> glyphNames, const char* const* codeNames, std::span<uint16_t> glyphs,
           auto&& getKey) {
  constexpr size_t BucketCount = 1024;
  struct SWanted {
    Key key;
    uint16_t code, next;  // next: 1 + the position of another one in the bucket, or 0
  };
  std::vector<SWanted> wanted;
  wanted.reserve(GetCodeCount(glyphs));
  std::array<uint16_t, BucketCount> buckets{};
  auto getBucket = [&](const Key& key) -> uint16_t& { return buckets[std::hash<Key>()(key) % BucketCount]; };
  for (uint16_t code = 0; code < GetCodeCount(glyphs); ++code) {
    // Codes named .notdef are left to MapNotDef.
    if (glyphs[code] != NoGlyph || !codeNames[code] || codeNames[code] == NotDef) continue;
    const Key key = getKey(codeNames[code]);
    if (key == Key()) continue;
    uint16_t& bucket = getBucket(key);
    wanted.push_back({key, code, bucket});
    // Chains the entries of a bucket through their positions. The first one gets next 0 and the
    // bucket holds 1; a second one gets next 1 and the bucket holds 2. Positions start at 1 so
    // that 0 can end the chain.
    bucket = uint16_t(wanted.size());
  }
  size_t missing = wanted.size();
  // Stops as soon as each wanted code has its glyph, which spares the rest of a large font.
  for (size_t glyph = 0; missing && glyph < std::min<size_t>(glyphNames.size(), NoGlyph); ++glyph) {
    if (!glyphNames[glyph]) continue;
    const Key key = getKey(glyphNames[glyph]);
    for (uint16_t i = getBucket(key); i; i = wanted[i - 1].next) {
      uint16_t& entry = glyphs[wanted[i - 1].code];
      // Different keys can share a bucket, so the key itself is compared. An entry already filled
      // is kept, so the first glyph of a name wins. The walk goes on after a match, because
      // several codes may want the same glyph.
      if (entry != NoGlyph || wanted[i - 1].key != key) continue;
      entry = uint16_t(glyph);
      --missing;
    }
  }
}

}  // namespace

void MapNotDef(const char* const* codeNames, std::span<uint16_t> glyphs) {
  // Glyph 0 is assigned without a look at the font's own names.
  for (size_t code = 0; code < GetCodeCount(glyphs); ++code)
    if (glyphs[code] == NoGlyph && codeNames[code] && codeNames[code] == NotDef) glyphs[code] = 0;
}

void FindGlyphsByName(std::span<const char* const> glyphNames, const char* const* codeNames,
                      std::span<uint16_t> glyphs) {
  Match<std::string_view>(glyphNames, codeNames, glyphs, [](const char* name) { return std::string_view(name); });
}

void FindGlyphsByCharacter(std::span<const char* const> glyphNames, const char* const* codeNames,
                           std::span<uint16_t> glyphs) {
  // Names without a character have the key 0, which Match skips, so unknown names are not matched
  // with each other.
  Match<uint16_t>(glyphNames, codeNames, glyphs, GetListedOrSpelledUnicode);
}

}  // namespace PDF
