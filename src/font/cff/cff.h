// A CFF font program (Compact Font Format): up to 16 fonts that share strings and global subroutines.
//
// It is read from embedded "Type1C" fonts and the CFF table of OpenType fonts, built from Type 1 fonts and installed
// faces, edited in place, and written again for FreeType or for embedding.
#pragma once

#include <array>
#include <memory>
#include <string_view>
#include <unordered_map>

#include "font/cff/dictionary.h"

namespace PFB {
class CPFB;
}

namespace CFF {

class CCFF {
public:
  CCFF() = default;
  CCFF(const CCFF&) = delete;
  CCFF& operator=(const CCFF&) = delete;

  // Whether the bytes begin like a font program. Its header, which must be among them, has up to 255.
  static bool HasHeader(FONT::CBytes start);
  // Reads a font program from the stream's start. Damaged values are corrected; false when no glyph can be reached.
  // With validate set, references to missing strings are mended too, and a first font without a single sound glyph is
  // refused, and so is a repaired one of which more is damaged than sound.
  bool Read(BSE::IStream* stream, bool validate);
  // Reads a font program from memory: the font keeps the block alive and refers to it.
  bool Read(const FONT::CFontData& program, bool validate);

  // Writes the font program; false when the stream does not take all of it.
  bool Write(BSE::IStream* stream);
  // Writes the font program into a buffer.
  bool Write(CData& output);

  void Clear();

  static constexpr int MaxFonts = 16;
  // Null for a slot without a font.
  CDictionary* GetFont(int i) { return i >= 0 && i < MaxFonts ? m_fonts[i].get() : nullptr; }
  const CDictionary* GetFont(int i) const { return const_cast<CCFF*>(this)->GetFont(i); }
  // Puts an empty font into slot i, with entries in the Name and Top DICT INDEXes as far as they are missing.
  CDictionary* CreateFont(int i, std::string_view name);

  // The text of a string number; null for 0 and for numbers without a string. Valid until that string is changed.
  const char* GetString(unsigned sid) const;
  // The number of a text, which joins the String INDEX when it is new. 0 for an empty text and when there is no room.
  uint16_t GetSID(std::string_view text);
  bool HasRoomForStrings(int count) const;

  // Makes this a set of one font with the glyphs of a Type 1 font. False for a CID-keyed font, and where glyphs
  // stay empty: damaged ones, and the later ones of a font that grows out of all proportion.
  bool CreateFromType1(const PFB::CPFB& font);
  // Turns every name-keyed font into a CID-keyed one in which a glyph's CID is its number.
  void ConvertToCIDKeyed();

  unsigned char header[4] = {1, 0, 4, 1};  // major, minor, header size, offset size
  CIndex names;                            // one for each font
  CIndex topDicts;                         // refilled by the writer
  CIndex strings;
  CIndex globalSubrs;
  bool repaired = false;  // reading dropped or corrected something

private:
  std::array<std::unique_ptr<CDictionary>, MaxFonts> m_fonts;
  std::unordered_map<std::string_view, uint16_t> m_sids;  // texts of the String INDEX at revision m_sidRevision
  unsigned m_sidRevision = 0;
};

}  // namespace CFF
