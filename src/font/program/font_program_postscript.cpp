#include "font/program/font_program_postscript.h"

#include "font/cff/cff.h"
#include "font/cff/data.h"
#include "font/encoding/simple_encoding.h"
#include "font/program/glyph_names.h"

#include <algorithm>

namespace PDF {

bool CFontProgramPostScript::IsEncoded(int code) {
  const char* const* names = GetEncoding();
  return names && *names[code] && std::string_view(names[code]) != ".notdef";
}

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
  for (int top = 3; top < zones.count; top += 2) ascent = std::max(ascent, zones[top]);
  return ascent;
}

double CFontProgramPostScript::GetDescent() const {
  const auto& zones = GetFont().OtherBlues;
  double descent = std::min(GetFont().FontBBox[1], 0.0);
  for (int bottom = 0; bottom < zones.count; bottom += 2) descent = std::min(descent, zones[bottom]);
  return descent;
}

std::vector<uint16_t> CFontProgramPostScript::FindGlyphs(int count, const char* const* names) {
  std::vector<uint16_t> glyphs(std::max(count, 0), NoGlyph);
  MapNotDef(names, glyphs);
  FindGlyphsByName(GetGlyphNames(), names, glyphs);
  FindGlyphsByCharacter(GetGlyphNames(), names, glyphs);
  return glyphs;
}

const BSE::WChar* CFontProgramPostScript::ConvertFontName(const char* name) {
  size_t length = 0;
  for (; name && name[length] && length + 1 < std::size(m_fontName); ++length)
    m_fontName[length] = GetPDFDocEncoding().GetUnicode(static_cast<unsigned char>(name[length]));
  m_fontName[length] = 0;
  return m_fontName;
}

FONT::CFontData CFontProgramPostScript::WriteToMemory(CFF::CCFF& set) {
  auto file = std::make_shared<CFF::CData>();
  if (!set.Write(*file)) return {};
  return {file, file->GetBytes()};
}

}  // namespace PDF
