// The built-in tables for East Asian text: the 75 CMaps that PDF files may use by name, and the Unicode values of the
// characters of the four collections that those refer to. All of it is constant data.
#pragma once

#include <cstdint>

#include "bse/text/cstring.h"
#include "font/cmap/range_array.h"

namespace PDF {

// A sorted list in the built-in data.
struct SCJKList {
  uint32_t offset = 0, count = 0;

  const uint16_t* GetNumbers() const;
  const BSE::WChar* GetText(size_t place) const { return reinterpret_cast<const BSE::WChar*>(GetNumbers()) + place; }
  CCodeRanges GetRanges() const { return {reinterpret_cast<const SCodeRange*>(GetNumbers()), count}; }
};

struct SPredefinedCMap {
  char name[17];
  char ordering[9];
  char parent[17];  // the CMap that has the codes which this one lacks; empty for none
  uint8_t writingMode;
  SCJKList cids[2];     // of one-byte and of two-byte codes
  SCJKList notdefs[2];  // likewise; all codes of a range have the same CID
};

struct SCharacterCollection {
  char ordering[9];
  SCJKList unicodes;  // CIDs that are one UTF-16 unit
  SCJKList strings;   // the others; the value is the place of the text in the pool
  SCJKList pool;

  // As IToUnicode::GetUnicode.
  int GetUnicode(uint32_t cid, BSE::WChar* units, int capacity) const;
};

class CCJKTables {
public:
  // Null for a null or unknown name.
  static const SPredefinedCMap* FindCMap(const char* name);
  // "Identity" is a collection without any Unicode value.
  static const SCharacterCollection* FindCollection(const char* ordering);
};

// Writes the text of a code that lies `distance` after the one which `text` stands for: the last unit counts up and
// carries into those before it. Returns the number of units, at most `capacity` unless that is 0.
int GetTextInRange(const BSE::WChar* text, uint32_t code, uint32_t distance, BSE::WChar* units, int capacity);
// Adds to a text as to a number of 16-bit digits. False when that runs over.
bool CountTextUp(std::span<BSE::WChar> units, uint32_t distance);

}  // namespace PDF
