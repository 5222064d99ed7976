// A Type 1 font program: its dictionaries as fields, its subroutines and glyph programs in clear.
//
// All texts and glyph programs lie in blocks that the font owns; they live as long as the font or a copy of it, and
// are never moved.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "font/base/arena.h"
#include "font/base/dictionary_values.h"
#include "font/base/font_data.h"

namespace PDF {
class CObject;
}

namespace PFB {

// The one text of this name that all fonts share.
inline constexpr const char* NotDefName = ".notdef";

// A PFB file is made of segments, each behind a header: this marker, the kind, and four bytes of length.
inline constexpr int SegmentMarker = 0x80;
enum ESegment { NoSegment = 0, TextSegment = 1, BinarySegment = 2, EndSegment = 3 };
inline constexpr size_t SegmentHeaderSize = 6;

inline bool NamesGlyph(const char* name) { return name && *name && name != std::string_view(NotDefName); }

class CPFB : public FONT::SDictionaryValues {
public:
  struct SGlyph {
    const char* name = nullptr;
    FONT::CBytes program;  // empty for a glyph that cannot be drawn
  };

  CPFB() {
    for (const char*& name : Encoding) name = "";
  }

  // Reads a PFB or PFA font from the stream's start. False when the program defines no font; with validate set, glyphs
  // with damaged programs are emptied.
  bool Read(BSE::IStream* stream, bool validate);
  bool Read(const FONT::CFontData& program, bool validate);
  // Writes the font as PDF files embed it, or with the segment headers of a PFB file, and notes the sizes of its parts.
  // Codes without a glyph become ".notdef", and a glyph with many codes is copied. False, with the font as it was, for
  // a CID-keyed font and when the stream fails.
  bool Write(BSE::IStream* stream, bool asPFB);
  // Takes the values of the font dictionary that a font program has defined.
  void Load(const PDF::CObject* font);
  void Reset() { *this = CPFB(); }

  // A copy of a text that lives as long as the font; null for null. ".notdef" and "" are not copied.
  const char* InternName(const char* name);
  // A copy of bytes, which may contain any value; null for none.
  const char* InternString(std::string_view text);
  // A copy of a glyph program or subroutine.
  FONT::CBytes InternProgram(FONT::CBytes program);
  // Renames the font: either may be null.
  void SetFontName(const char* familyName, const char* fontName);
  void SetEncoding(const char* const* names);  // 256; null stands for no glyph

  // The first glyph of a name, or -1.
  int FindGlyph(std::string_view name) const;
  // The glyph that a code of StandardEncoding names, as accented characters refer to their parts; -1 for none.
  int FindStandardGlyph(int code) const;

  // One number for each entry of WeightVector, weighted; 0 for fonts without masters.
  double Blend(const double* values) const;
  bool IsCIDKeyed() const { return Registry != nullptr; }

  bool isWhole = true;  // false for what was salvaged of a damaged program
  bool readAsPFB = false;
  bool eexecHex = false;

  const char* FontName = nullptr;
  const char* Encoding[256];   // never null; "" and ".notdef" are codes without a glyph
  std::vector<SGlyph> glyphs;  // the first one is ".notdef"

  const char* version = nullptr;
  const char* Notice = nullptr;
  const char* Copyright = nullptr;
  const char* FullName = nullptr;
  const char* FamilyName = nullptr;
  const char* Weight = nullptr;

  std::vector<FONT::CBytes> Subrs;

  // CID-keyed form: a Registry makes the font one.
  const char* CIDFontName = nullptr;
  const char* Registry = nullptr;
  const char* Ordering = nullptr;
  uint32_t Supplement = 0, CIDFontVersion = 0, CIDFontRevision = 0, CIDFontType = 0;
  uint32_t CIDCount = 8720;
  std::vector<CPFB> FDArray;
  std::vector<uint8_t> FDSelect;

  // Multiple-master fonts: values for each master, and what the masters weigh.
  static constexpr int MaxMasters = 16;
  static constexpr int MaxAxes = 4;
  int axisCount = 0;
  std::vector<CPFB> masters;
  std::vector<double> WeightVector;
  std::vector<double> BlendDesignPositions;  // a row of axes for each master
  std::vector<double> BlendDesignMap;        // two pairs (design, normalised) for each axis
  std::vector<const char*> BlendAxisTypes;
  double ForceBoldThreshold = 0;
  double DesignVector[MaxAxes] = {};

  // Sizes of the three parts of the font program.
  int64_t clearTextLength = 0, encryptedLength = 0, trailerLength = 0;

private:
  void LoadInfo(const PDF::CObject& info);
  void LoadPrivate(const PDF::CObject& dict);
  void LoadCharStrings(const PDF::CObject& dict);
  void LoadBlend(const PDF::CObject& font);
  void LoadMaster(const PDF::CObject& blend, int number);
  FONT::CBytes Decrypt(FONT::CBytes stored);
  void EmptyDamagedGlyphs();
  bool Run(FONT::CBytes program);

  std::shared_ptr<FONT::CArena> m_arena = std::make_shared<FONT::CArena>();
  size_t m_programsSize = 0;  // as loaded
};

}  // namespace PFB
