// The text that the strings of one font stand for, from its Unicode map or else from its encoding.
#pragma once

#include <string>
#include <string_view>

#include "font/edit/cmap_extractors.h"

namespace DOC {

class ICidKeyedFont;
class IFont;
class ISimpleFont;

class CUnicodeDecoder {
public:
  // Throws for a CMap that can't be read; what was read before stays. The context may be null.
  void Build(const IFont& font, BSE::IErrorContext* context);

  // Appends the text of the first code and takes that off the bytes. What is no code of the font gives U+FFFD.
  void Decode(std::u16string& text, CCodeBytes& bytes) const;
  void DecodeAll(std::u16string& text, CCodeBytes bytes) const;

  // The text is that of the first code; its last character counts up from there.
  void AddUnicode(const SCodeRun& codes, std::u16string_view text);
  // Codes whose length is known, but not their text.
  void AddFallback(const SCodeRun& codes) { m_fallback.Insert(codes, false, {}, true); }

private:
  struct SText {
    SText operator+(uint32_t distance) const { return {string, number + distance}; }

    uint32_t string;  // 1 + its place in the list; 0 for a single character
    uint32_t number;  // that character, or what is added to the last unit of the string
  };

  void AddToUnicodeEntry(const CCmapEntry& entry, const SCodeRun& codes);
  void AddEncoding(const ISimpleFont& font);
  void AddOwnEncoding(const ISimpleFont& font);
  void AddTable(const uint16_t* glyphs);
  void AddGlyphNames(const char* const* names);
  void AddCharacter(uint32_t code, char16_t character);
  void AddCids(const ICidKeyedFont& font, BSE::IErrorContext* context);
  void AddCidRange(const PDF::SCharacterCollection& collection, SCodeRun codes, uint32_t cid);

  CCodeMap<SText> m_primary, m_fallback;
  std::vector<std::u16string> m_strings;
};

}  // namespace DOC
