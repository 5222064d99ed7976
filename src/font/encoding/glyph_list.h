// The published list of glyph names with the Unicode value of each: 4,484 names in byte order, the empty one first.
#pragma once

#include <cstdint>

namespace PDF {

inline constexpr int GlyphListSize = 4484;

// The name at a position of the list. The text lives as long as the process.
const char* GetGlyphListName(int index);
// The value at a position of the list; 0 for none.
uint16_t GetGlyphListUnicode(int index);

// Position of a name, or -1 for a null or unknown name.
int FindGlyphName(const char* name);
// Unicode value of a name; 0 for a null or unknown name.
uint16_t GetGlyphNameUnicode(const char* name);
// Unicode value of a name that is listed or spells its value as "uni20AC": enough to tell which glyph a name means.
uint16_t GetListedOrSpelledUnicode(const char* name);
// The character that a name stands for, also when it is like "u20AC" or names a variant ("a.sc").
uint16_t InterpretGlyphName(const char* name);

// The shortest name of a Unicode value, or null.
const char* GetGlyphNameForUnicode(uint16_t unicode);

}  // namespace PDF
