// What all encodings and Unicode maps of fonts have in common.
//
// A code is the byte of a simple font or the CID of a composite one. Lookups that find nothing answer NoCode.
#pragma once

#include <cstdint>
#include <memory>

#include "bse/text/cstring.h"

namespace PDF {

class CFont;
class CObject;

inline constexpr uint32_t NoCode = 0xFFFFFFFF;
inline constexpr uint32_t MaxCID = 0xFFFF;

// 128 bits, one for each block of Unicode as the OS/2 table of fonts numbers them.
using CUnicodeRangeBits = uint32_t[4];

class IToUnicode {
public:
  virtual ~IToUnicode() = default;

  // Whether any code maps to Unicode.
  virtual bool HasUnicode() const = 0;
  // Writes the UTF-16 units of a code, at most `capacity`, and returns their number; 0 when it has none. With a
  // capacity of 0 the result still tells whether there are any.
  virtual int GetUnicode(uint32_t code, BSE::WChar* units, int capacity) const = 0;
  // Sets a value for each code below `count`, 0 for none. False when no code has one.
  virtual bool GetUnicodeTable(uint32_t* values, int count) const = 0;
  // The blocks of the values that the object produces; replaces the bits.
  virtual void GetUnicodeRanges(CUnicodeRangeBits& bits) const = 0;
  // The code of a value, or NoCode.
  virtual uint32_t GetCode(BSE::WChar unicode) const = 0;
};

class CEncoding : public IToUnicode {
public:
  // Whether each code is its own CID.
  virtual bool IsIdentity() const = 0;
  virtual const char* GetName() const = 0;
  // 1 for vertical writing, else 0.
  virtual int GetWMode() const { return 0; }
  // CID of a one-byte and of a two-byte code. Only the low 16 bits count: 0xFFFF there means that there is no such
  // code.
  virtual uint32_t GetCID1(uint32_t code) const = 0;
  virtual uint32_t GetCID2(uint32_t code) const = 0;
  // The code of a CID, low byte first. Returns its length, 0 when there is none.
  virtual int GetCodeBytes(uint32_t cid, unsigned char (&bytes)[2]) const = 0;
  // Attaches the character collection of that ordering, through which CIDs get their Unicode values.
  virtual void SetOrdering(const char* name) {}
  virtual const char* GetOrdering() const { return "Identity"; }
  // 1 or 2 when all codes have that many bytes, else 0.
  virtual int GetCodeLength() const = 0;
  // NoCode when no code has the name; 0 for a null name.
  virtual uint32_t GetCodeByGlyphName(const char* name) const { return 0; }
  virtual const char* GetGlyphName(uint32_t code) const { return nullptr; }
  // 256 names, or null for the encodings of composite fonts. A code without a glyph has the empty name.
  virtual const char* const* GetGlyphNames() const { return nullptr; }
  virtual int GetCodeCount() const = 0;

  // The encoding of a name: one of the seven standard ones (StandardEncoding for any other name), or with `cmap` the
  // predefined CMap (Identity-H for an unknown name). Never null.
  static std::unique_ptr<CEncoding> Create(const char* name, bool cmap);
  // The encoding that an /Encoding entry stands for: a name, a dictionary with differences or, with `cmap`, a CMap
  // stream. Null for anything else. `font` may be null.
  static std::unique_ptr<CEncoding> CreateFromObject(CObject* object, const CFont* font, bool cmap);
  // The encoding of a simple font without /Encoding. Never null.
  static std::unique_ptr<CEncoding> CreateDefault(const CFont* font);

  // The code of a value, also by way of its look-alikes and of the private values of symbolic fonts.
  static uint32_t FindCode(const IToUnicode& encoding, BSE::WChar unicode);
};

// The first code point of a code; 0 when it has none.
uint32_t GetUnicodeCodePoint(const IToUnicode& map, uint32_t code);
// Whether a code stands for text: something else than a control, a private value or half a pair. False for a null map.
bool HasMeaningfulUnicode(const IToUnicode* map, uint32_t code);
// Sets the bits of the blocks in which a range begins and ends.
void SetUnicodeRangeBits(uint32_t first, uint32_t last, CUnicodeRangeBits& bits);

}  // namespace PDF
