// The "ToUnicode" CMap of a font. It knows no glyph names.
#pragma once

#include <unordered_map>

#include "linearizer/text/encoding.h"

class PDScan;

class PDUnicodeEncoding : public PDEncoding {
public:
  static constexpr int SingleByte = INT32_MIN;  // a flag on codes that are written as one byte

  void ReadCMap(const PDString& program);                                    // what does not fit is skipped
  void SetEncodingName(PDString name) { m_encodingName = std::move(name); }  // the font's "Encoding", with its "/"

  int AppendUnicode(int code, PDString& text) const override;
  int CodeFromUnicode(int value) const override;  // may have SingleByte
  const char* GetGlyphName(int code) const override { return nullptr; }
  int GetCode(const char* name) const override { return 0; }

private:
  using Destination = std::u16string;
  struct Character {
    uint32_t code;
    Destination text;
  };
  struct Range {
    int64_t first, last;
    PDArr<Destination> destinations;  // one for each code, or just one whose last unit counts up
  };

  static Destination ReadDestination(const PDString& token);
  static int AppendDestination(const Destination& destination, PDString& text, int64_t offset);
  // These read one record. False where the section or the data ends.
  bool ReadCodeSpace(PDScan& scan);
  bool ReadCharacter(PDScan& scan);
  bool ReadRange(PDScan& scan);
  int64_t FindCode(char16_t unit) const;

  PDArr<std::pair<uint32_t, uint32_t>> m_codeSpaces;
  PDArr<Range> m_ranges;  // these go before the characters
  PDArr<Character> m_characters;
  std::unordered_map<uint32_t, size_t> m_characterOfCode;
  PDString m_encodingName;
};
