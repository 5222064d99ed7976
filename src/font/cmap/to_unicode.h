// The Unicode map of a font: texts for its codes (CIDs for composite fonts), as a /ToUnicode entry, a font program or
// the maker of the font gives them. Codes that it lacks are left to a base, usually the font's encoding.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "font/base/font_data.h"
#include "font/cmap/cjk_tables.h"
#include "font/encoding/encoding.h"

namespace PDF {

class CFontProgram;

class CToUnicode : public IToUnicode {
public:
  static constexpr size_t MaxTextLength = 32;  // units of one code that are read and written

  // The base may be null; it outlives the map.
  explicit CToUnicode(const IToUnicode* base) : m_base(base) {}
  // The map of a /ToUnicode entry over an encoding: a stream, or a name that begins with "Identity". Null for anything
  // else, and for a stream that is unfit.
  static std::unique_ptr<CToUnicode> Create(const CObject* object, const CEncoding* encoding);
  // The map that a stream holds; null when it is unfit. (to_unicode_reader.cpp)
  static std::unique_ptr<CToUnicode> Read(const CObject& stream, const CEncoding& encoding);

  bool HasUnicode() const override;
  int GetUnicode(uint32_t code, BSE::WChar* units, int capacity) const override;
  bool GetUnicodeTable(uint32_t* values, int count) const override;
  void GetUnicodeRanges(CUnicodeRangeBits& bits) const override;
  uint32_t GetCode(BSE::WChar unicode) const override;

  // The text is that of the first code; its last unit counts up from there. The letters of the five Latin ligatures
  // become their one character. False when the codes are out of order or had other characters before.
  bool AddRange(uint16_t first, uint16_t last, std::span<const BSE::WChar> text);
  void SetUnicode(uint16_t code, BSE::WChar unicode) { m_characters.AddRange(code, code, unicode, true); }
  // Gives a code a text of any length in place of what it had.
  void Replace(uint16_t code, std::span<const BSE::WChar> text);
  // The SetFrom functions replace the whole map. A value of 0 in the table stands for none.
  // `codes` lead from characters to codes, where that is more than the reverse of the table.
  void SetFromTable(std::span<const BSE::WChar> unicodes, CRangeArray codes = {});
  void SetFromFontProgram(CFontProgram& program);
  // Where CIDs that have no text of their own are looked up first; null for nowhere.
  void SetCollection(const SCharacterCollection* collection) { m_collection = collection; }
  void Clear() { *this = CToUnicode(m_base); }
  // Joins ranges that continue each other. Lookups do not depend on it.
  void Compact() { m_characters.Normalize(); }

  // Writes the map as the CMap of a /ToUnicode stream: the first `count` codes (0: all that the encoding has), and of
  // these only the flagged ones where there are flags. `skipPlaceholders` leaves out the private characters that only
  // repeat a code. False when the base is no encoding or the stream fails; a null stream only asks for the former.
  // (to_unicode_writer.cpp)
  bool Write(BSE::IStream* stream, const BSE::WChar* fontName, std::span<const uint8_t> usedCodes = {}, int count = 0,
             bool skipPlaceholders = false) const;

  bool HasTexts() const { return !m_texts.empty(); }
  bool HasText(uint32_t code) const { return FindRange(m_texts, code); }  // one of another length than one unit
  // The codes whose text is one unit.
  const CRangeArray& GetRanges() const { return m_characters; }

private:
  struct STextRange {
    uint16_t first, last;
    uint16_t origin;  // the code that has the text as it stands in the pool
    uint32_t offset;

    STextRange From(uint16_t code) const { return {code, last, origin, offset}; }
  };

  void AddCodesOf(const CEncoding& encoding);

  const IToUnicode* m_base;
  CRangeArray m_characters;
  CRangeArray m_codes;  // from characters to codes, where a font program has told them
  std::vector<STextRange> m_texts;
  std::vector<BSE::WChar> m_pool;  // texts with their terminators
  const SCharacterCollection* m_collection = nullptr;
};

}  // namespace PDF
