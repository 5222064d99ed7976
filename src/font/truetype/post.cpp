/*
 * Reads and writes the post table and gives glyphs their names. A number in glyphNameIndex below
 * 258 means a standard name, and a higher one means names[number - 258]; version 1 has no list,
 * and there the glyph number itself is the number of the standard name. SetGlyphName and
 * KeepGlyphNames change the list and the names together, and Serialize turns version 2.5 into 2
 * when the list no longer suits it.
 */
#include <algorithm>
#include <array>
#include <cstring>
#include <string_view>
#include <utility>

#include "font/truetype/ttf.h"

namespace TTF {

namespace {

constexpr int StandardNameCount = 258;

constexpr char StandardNames[] =
#include "font/truetype/standard_names_table.inc"
    ;

// Finds at compile time where each name starts, given that the names follow one another with a
// zero after each.
constexpr auto StandardNameOffsets = [] {
  std::array<uint16_t, StandardNameCount> offsets{};
  int position = 0;
  for (uint16_t& offset : offsets) {
    offset = uint16_t(position);
    while (StandardNames[position++]) {
    }
  }
  return offsets;
}();

// The number must be from 0 to 257; it is not checked.
const char* GetStandardName(int number) { return StandardNames + StandardNameOffsets[number]; }

int FindStandardName(std::string_view name) {
  for (int i = 0; i < StandardNameCount; ++i)
    if (name == GetStandardName(i)) return i;
  return -1;
}

}  // namespace

bool CPost::Parse(CTTF*) {
  glyphNameIndex.clear();
  names.clear();
  if (!GetLength()) return false;
  position = 0;
  version = ReadUInt32();
  italicAngle = int32_t(ReadUInt32());
  underlinePosition = ReadInt16();
  underlineThickness = ReadInt16();
  for (uint32_t* field : {&isFixedPitch, &minMemType42, &maxMemType42, &minMemType1, &maxMemType1})
    *field = ReadUInt32();
  if (!ListsGlyphs()) return true;

  // Entries start at zero, so glyphs that a short table does not reach get the first standard
  // name.
  glyphNameIndex.resize(ReadUInt16());
  if (version == Version25) {
    // A signed byte gives the distance from the glyph's own number: glyph 40 with -3 has name 37.
    for (size_t i = 0; i < glyphNameIndex.size() && position < GetLength(); ++i)
      glyphNameIndex[i] = uint16_t(i + int8_t(GetByte()));
    return true;
  }
  for (uint16_t& index : glyphNameIndex) {
    if (position >= GetLength()) break;
    index = ReadUInt16();
  }
  while (position < GetLength() && names.size() < glyphNameIndex.size()) {
    // Names carry their length in front; one that claims more than is left is cut at the end of
    // the table.
    const uint32_t claimed = GetByte();
    const uint32_t size = std::min(claimed, GetLength() - position);
    names.emplace_back(reinterpret_cast<const char*>(GetData()) + position, size);
    position += size;
  }
  return true;
}

bool CPost::Serialize(CTTF*) {
  const uint32_t count = uint32_t(glyphNameIndex.size());
  // The offsets of version 2.5 reach 127 glyphs and no names of the font's own.
  if (version == Version25)
    for (uint32_t i = 0; i < count; ++i) {
      const int distance = int(glyphNameIndex[i]) - int(i);
      if (glyphNameIndex[i] >= StandardNameCount || distance < -128 || distance > 127) version = Version2;
    }
  uint32_t length = HeaderSize;
  if (version == Version2) {
    length += 2 + 2 * count;
    for (const std::string& name : names) length += 1 + std::min<uint32_t>(uint32_t(name.size()), 255);
  } else if (version == Version25) {
    length += 2 + count;
  }
  SetLength(length);
  position = 0;
  WriteUInt32(version);
  WriteUInt32(uint32_t(italicAngle));
  WriteUInt16(uint16_t(underlinePosition));
  WriteUInt16(uint16_t(underlineThickness));
  for (uint32_t field : {isFixedPitch, minMemType42, maxMemType42, minMemType1, maxMemType1}) WriteUInt32(field);
  if (version == Version2) {
    WriteUInt16(uint16_t(count));
    for (uint16_t index : glyphNameIndex) WriteUInt16(index);
    for (const std::string& name : names) {
      const size_t size = std::min<size_t>(name.size(), 255);
      PutByte(uint8_t(size));
      for (size_t i = 0; i < size; ++i) PutByte(uint8_t(name[i]));
    }
  } else if (version == Version25) {
    WriteUInt16(uint16_t(count));
    // A distance of -3 is written as 253, which Parse reads back as -3.
    for (uint32_t i = 0; i < count; ++i) PutByte(uint8_t(glyphNameIndex[i] - i));
  }
  return true;
}

// The pointer to a name of the font's own leads into names and holds until that list changes.
const char* CPost::GetGlyphName(int glyph) const {
  if (glyph < 0) return nullptr;
  if (version == Version1) return glyph < StandardNameCount ? GetStandardName(glyph) : nullptr;
  if (!ListsGlyphs() || size_t(glyph) >= glyphNameIndex.size()) return nullptr;
  const size_t number = glyphNameIndex[glyph];
  if (number < StandardNameCount) return GetStandardName(int(number));
  const size_t own = number - StandardNameCount;
  return own < names.size() && !names[own].empty() ? names[own].c_str() : nullptr;
}

void CPost::SetGlyphName(CTTF* font, int glyph, const char* name) {
  if (!name || glyph < 0 || glyph > 0xFFFF) return;
  int number = FindStandardName(name);
  if (version == Version1) {
    if (number == glyph) return;
    // Version 1 cannot hold another name, so the standard order is written out as a list that can
    // then be changed.
    version = Version2;
    glyphNameIndex.resize(std::min<int>(font->maxp.numGlyphs, StandardNameCount));
    for (size_t i = 0; i < glyphNameIndex.size(); ++i) glyphNameIndex[i] = uint16_t(i);
    names.clear();
  }
  if (!ListsGlyphs()) return;
  if (number < 0) {
    // A name of the font's own that is already there is used again.
    const auto found = std::ranges::find(names, name);
    number = StandardNameCount + int(found - names.begin());
    if (number > 0xFFFF) return;
    if (found == names.end()) names.emplace_back(name);
  }
  if (size_t(glyph) >= glyphNameIndex.size()) glyphNameIndex.resize(glyph + 1);
  glyphNameIndex[glyph] = uint16_t(number);
}

void CPost::KeepGlyphNames(const std::vector<uint8_t>& kept) {
  if (!ListsGlyphs()) return;
  const std::vector<std::string> oldNames = std::exchange(names, {});
  // Zero means not moved yet, which works because moved names have numbers from 258 on. If the one
  // kept glyph with a name of the font's own has number 300, names[42] moves to the front and the
  // glyph gets 258.
  std::vector<uint16_t> newIndex(oldNames.size());
  glyphNameIndex.resize(kept.size());
  for (size_t glyph = 0; glyph < kept.size(); ++glyph) {
    uint16_t& index = glyphNameIndex[glyph];
    if (!kept[glyph] || index >= StandardNameCount + oldNames.size()) index = 0;
    if (index < StandardNameCount) continue;
    uint16_t& moved = newIndex[index - StandardNameCount];
    if (!moved) {
      moved = uint16_t(StandardNameCount + names.size());
      names.push_back(oldNames[index - StandardNameCount]);
    }
    index = moved;
  }
}

}  // namespace TTF
