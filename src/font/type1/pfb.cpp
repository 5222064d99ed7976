/*
 * Copies texts and programs into the font's arena, so that its fields can be plain pointers and
 * views, and looks glyphs up by name or standard code. Interning one text twice takes the space
 * twice, except for ".notdef". A lookup goes through the glyphs one by one.
 */
#include "font/type1/pfb.h"

#include <algorithm>
#include <cstring>

#include "font/cff/standard_strings.h"

namespace PFB {

// InternString gives null for empty text, so the empty name has to be caught here to stay "".
const char* CPFB::InternName(const char* name) {
  if (!name) return nullptr;
  if (!*name) return "";
  return InternString(name);
}

const char* CPFB::InternString(std::string_view text) {
  if (text.empty()) return nullptr;
  if (text == NotDefName) return NotDefName;
  char* copy = reinterpret_cast<char*>(m_arena->Allocate(text.size() + 1));
  memcpy(copy, text.data(), text.size());
  copy[text.size()] = 0;
  return copy;
}

FONT::CBytes CPFB::InternProgram(FONT::CBytes program) {
  if (program.empty()) return {};
  unsigned char* copy = m_arena->Allocate(program.size());
  memcpy(copy, program.data(), program.size());
  return {copy, program.size()};
}

void CPFB::SetFontName(const char* familyName, const char* fontName) {
  if (fontName) {
    FontName = FullName = InternName(fontName);
    if (IsCIDKeyed()) CIDFontName = FontName;
  }
  if (familyName) FamilyName = InternName(familyName);
}

void CPFB::SetEncoding(const char* const* names) {
  for (size_t code = 0; code < std::size(Encoding); ++code) Encoding[code] = names[code] ? InternName(names[code]) : "";
}

int CPFB::FindGlyph(std::string_view name) const {
  for (size_t i = 0; i < glyphs.size(); ++i)
    if (glyphs[i].name && glyphs[i].name == name) return int(i);
  return -1;
}

// The code is turned into a name first, so the font's own Encoding plays no part.
int CPFB::FindStandardGlyph(int code) const {
  return code >= 0 && code < 256
             ? FindGlyph(CFF::GetStandardString(CFF::GetPredefinedEncoding(CFF::StandardEncodingID)[code]))
             : -1;
}

// `values` must have as many numbers as WeightVector. Weights 0.25 and 0.75 with values 4 and 8
// give 7.
double CPFB::Blend(const double* values) const {
  double sum = 0;
  for (size_t i = 0; i < WeightVector.size(); ++i) sum += WeightVector[i] * values[i];
  return sum;
}

}  // namespace PFB
