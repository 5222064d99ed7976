/*
 * Answers questions about metrics, flags and names from the dictionary values that GetFont
 * supplies, and changes them through EditFont. Codes become glyphs by way of glyph names, first by
 * equal names and, when guessing, by the characters the names stand for. Font names are converted
 * between bytes in PDFDocEncoding and Unicode.
 */
#include "font/program/font_program_postscript.h"

#include "font/cff/cff.h"
#include "font/cff/data.h"
#include "font/encoding/simple_encoding.h"
#include "font/program/glyph_names.h"
#include "font/type1/pfb.h"

#include <algorithm>

namespace PDF {

// The code isn't checked and must be below SimpleCodeCount.
bool CFontProgramPostScript::IsEncoded(int code) {
  const char* const* names = GetEncoding();
  return names && PFB::NamesGlyph(names[code]);
}

// If no code names a glyph, this returns the last code and GetLastChar returns 0, so the range
// comes out reversed.
int CFontProgramPostScript::GetFirstChar() {
  int code = 0;
  while (code < SimpleCodeCount - 1 && !IsEncoded(code)) ++code;
  return code;
}

int CFontProgramPostScript::GetLastChar() {
  int code = SimpleCodeCount - 1;
  while (code > 0 && !IsEncoded(code)) --code;
  return code;
}

bool CFontProgramPostScript::GetFontMatrix(double (&matrix)[6]) const {
  std::ranges::copy(GetFont().FontMatrix, matrix);
  return true;
}

bool CFontProgramPostScript::GetFontBBox(double (&box)[4]) const {
  std::ranges::copy(GetFont().FontBBox, box);
  return true;
}

uint32_t CFontProgramPostScript::GetFlags() const {
  uint32_t flags = IsCIDKeyed() ? FontFlag::Symbolic : FontFlag::Nonsymbolic;
  if (GetFont().isFixedPitch) flags |= FontFlag::FixedPitch;
  if (GetFont().ItalicAngle != 0) flags |= FontFlag::Italic;
  if (GetFont().ForceBold) flags |= FontFlag::ForceBold;
  return flags;
}

// The first pair of BlueValues is the base line.
double CFontProgramPostScript::GetAscent() const {
  const auto& zones = GetFont().BlueValues;
  double ascent = std::max(GetFont().FontBBox[3], 0.0);
  // Tops of zones have odd indices, and 3 is the first one above the base line. Zones of -10, 0,
  // 700, 710 with a box top of 650 give 710.
  for (int top = 3; top < zones.count; top += 2) ascent = std::max(ascent, zones[top]);
  return ascent;
}

double CFontProgramPostScript::GetDescent() const {
  const auto& zones = GetFont().OtherBlues;
  double descent = std::min(GetFont().FontBBox[1], 0.0);
  // Here the bottoms count, which have even indices. The start value keeps the result from rising
  // above 0.
  for (int bottom = 0; bottom < zones.count; bottom += 2) descent = std::min(descent, zones[bottom]);
  return descent;
}

std::vector<uint16_t> CFontProgramPostScript::FindGlyphs(int count, const char* const* names) {
  std::vector<uint16_t> glyphs(std::max(count, 0), NoGlyph);
  MapNotDef(names, glyphs);
  FindGlyphsByName(GetGlyphNames(), names, glyphs);
  return glyphs;
}

std::vector<uint16_t> CFontProgramPostScript::GuessCodeToGlyphMap(int count, bool symbolic, const char* const* names,
                                                                  const CCharacterOf&) {
  std::vector<uint16_t> glyphs = GetCodeToGlyphMap(count, symbolic, names);
  if (names) FindGlyphsByCharacter(GetGlyphNames(), names, glyphs);
  return glyphs;
}

bool CFontProgramPostScript::SetFlags(uint32_t flags) {
  // Flags are only ever turned on; a bit that is missing leaves the value as it was.
  if (flags & FontFlag::FixedPitch) EditFont().isFixedPitch = true;
  if (flags & FontFlag::ForceBold) EditFont().ForceBold = true;
  return true;
}

bool CFontProgramPostScript::AddFontBBox(const double (&box)[4]) {
  double(&own)[4] = EditFont().FontBBox;
  // Index 0 handles left and right, index 1 bottom and top, so the box can grow but not shrink.
  for (int low : {0, 1}) {
    own[low] = std::min(own[low], box[low]);
    own[low + 2] = std::max(own[low + 2], box[low + 2]);
  }
  return true;
}

std::string CFontProgramPostScript::EncodeFontName(const BSE::WChar* name) {
  std::string bytes;
  // The name must not be null. What exceeds MaxNameLength is cut off.
  for (; *name && bytes.size() < MaxNameLength; ++name) {
    const uint32_t code = CEncoding::FindCode(GetPDFDocEncoding(), *name);
    bytes += code == NoCode ? '?' : char(code);
  }
  return bytes;
}

const BSE::WChar* CFontProgramPostScript::ConvertFontName(const char* name) {
  size_t length = 0;
  // A null name becomes an empty string, and one place is kept for the closing zero.
  for (; name && name[length] && length + 1 < std::size(m_fontName); ++length)
    m_fontName[length] = GetPDFDocEncoding().GetUnicode(static_cast<unsigned char>(name[length]));
  m_fontName[length] = 0;
  return m_fontName;
}

FONT::CFontData CFontProgramPostScript::WriteToMemory(CFF::CCFF& set) {
  auto file = std::make_shared<CFF::CData>();
  if (!set.Write(*file)) return {};
  // The result shares ownership of the file, which keeps the bytes it refers to alive.
  return {file, file->GetBytes()};
}

}  // namespace PDF
