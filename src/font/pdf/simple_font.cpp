/*
 * Works out the encoding, glyphs and widths of fonts with one-byte codes. The encoding comes
 * first: its glyph names lead to the glyphs of the embedded program and to the widths of a
 * standard font. Widths come from the dictionary if it has an array, or else from the program,
 * with the standard metrics for what that leaves open. The functions for the space and the average
 * width treat 0 as unknown and go on to the next source.
 */
#include "font/pdf/simple_font.h"

#include <algorithm>

#include "font/encoding/encoding.h"
#include "font/pdf/font_descriptor.h"
#include "font/pdf/standard_fonts.h"
#include "font/program/font_program.h"

namespace PDF {

std::unique_ptr<CEncoding> CSimpleFont::ReadEncoding() const {
  const PDF::CObjectPtr entry = Get("Encoding");
  // Names such as /NULL or /Identity-H say nothing about a simple font.
  const bool isUnknown = entry->IsName() && !std::string_view(entry->GetName()).ends_with("Encoding");
  auto encoding = isUnknown ? nullptr : CEncoding::CreateFromObject(entry, this, false);
  return encoding ? std::move(encoding) : CEncoding::CreateDefault(this);
}

std::vector<uint16_t> CSimpleFont::ReadGlyphTable() const {
  CFontProgram* program = GetFontProgram();
  if (!program) return {};
  const char* const* names = GetEncoding()->GetGlyphNames();
  if (!m_guessesGlyphs) return program->GetCodeToGlyphMap(CodeCount, IsSymbolic(), names);
  // The text of a code helps only if it is a single UTF-16 unit; ligatures and surrogate pairs
  // count as unknown. When the map is the encoding itself, it is passed over, as the names are
  // already given.
  return program->GuessCodeToGlyphMap(CodeCount, IsSymbolic(), names, [this](int code) -> uint32_t {
    BSE::WChar units[2];
    const IToUnicode* map = GetToUnicode();
    return map != GetEncoding() && map->GetUnicode(code, units, std::size(units)) == 1 ? units[0] : 0;
  });
}

// Made at the first call and kept; the pointer is to CodeCount values.
const double* CSimpleFont::GetWidths() const {
  if (!m_widths) {
    const PDF::CObjectPtr array = Get("Widths");
    m_widths = array->IsArray() ? ReadWidths(*array) : GetImpliedWidths();
  }
  return m_widths->data();
}

CSimpleFont::CWidths CSimpleFont::ReadWidths(const PDF::CObject& array) const {
  const PDF::CObjectPtr lastChar = Get("LastChar");
  // The lower limit keeps code - first from overflowing when the file has an extreme number.
  const int64_t first = std::max<int64_t>(Get("FirstChar")->GetIntegerValue(), INT32_MIN);
  const int64_t last =
      lastChar->IsNumber() && lastChar->GetIntegerValue() >= first ? lastChar->GetIntegerValue() : CodeCount - 1;
  CWidths widths;
  widths.fill(GetMissingWidth());
  // The array still counts from a negative /FirstChar: with -2, code 0 gets the third width. Codes
  // outside the range or the array keep the missing width.
  for (int64_t code = std::max<int64_t>(first, 0); code <= last && code < CodeCount; ++code) {
    if (code - first < array.GetSize()) widths[code] = array[static_cast<int>(code - first)]->GetRealValue();
  }
  return widths;
}

// An embedded program knows its widths better than the standard font that resembles it.
CSimpleFont::CWidths CSimpleFont::GetImpliedWidths() const {
  CWidths widths = GetStandardWidths();
  CFontProgram* program = GetFontProgram();
  if (!program) return widths;
  const std::vector<double>& own = program->GetWidths();
  const std::vector<uint16_t>& glyphs = GetGlyphTable();
  // A code whose glyph has no width in the program keeps the standard one.
  for (size_t code = 0; code < std::min(widths.size(), glyphs.size()); ++code)
    if (glyphs[code] < own.size()) widths[code] = own[glyphs[code]];
  return widths;
}

// A font known by name gives codes without a glyph the width of its space. Metrics that are merely
// similar give them 0, so that callers can see that the width is unknown.
CSimpleFont::CWidths CSimpleFont::GetStandardWidths() const {
  const int standard = CStandardFontTable::Find(GetUnicodeName());
  const SStandardFont& metrics = standard >= 0 ? CStandardFontTable::Get(standard) : GetStandardMetrics();
  const int missingWidth = standard >= 0 ? *metrics.FindWidth("space") : 0;
  const char* const* names = GetEncoding()->GetGlyphNames();
  // The two symbol fonts are often given an encoding of letters; their substitutes then go by the code, and so do
  // these.
  const bool isSymbolic = standard == Symbol || standard == ZapfDingbats;
  const auto builtIn = isSymbolic ? CEncoding::Create(metrics.encoding, false) : nullptr;
  CWidths widths;
  for (uint32_t code = 0; code < CodeCount; ++code) {
    std::optional<int> width = metrics.FindWidth(names[code]);
    if (!width && builtIn) width = metrics.FindWidth(builtIn->GetGlyphName(code));
    widths[code] = width.value_or(missingWidth);
  }
  return widths;
}

const SStandardFont& CSimpleFont::GetStandardMetrics() const { return CStandardFontTable::Get(FindStandardFont()); }

double CSimpleFont::GetMissingWidth() const {
  const CFontDescriptor* descriptor = GetFontDescriptor();
  return descriptor ? descriptor->GetMissingWidth() : 0;
}

double CSimpleFont::GetSpaceGlyphWidth() const { return GetWidth(GetEncoding()->GetCodeByGlyphName("space")); }

// The usual width is in thousandths of the em and is converted to the units of the glyphs: with a
// scale of 0.01, a width of 500 becomes 50. A scale of 0 gives 0 instead of a division by zero.
double CSimpleFont::GetLastResortWidth() const {
  if (const double missing = GetMissingWidth()) return missing;
  const double scale = GetGlyphScale() * 1000;
  return scale ? GetUsualWidth() / scale : 0;
}

double CSimpleFont::GetSpaceWidth() const {
  if (const double width = GetSpaceGlyphWidth()) return width;
  if (const double width = GetWidth(' ')) return width;
  return GetLastResortWidth();
}

// Prefers the width of the space. Otherwise zeros are left out of the mean: [500 0 700] gives 600,
// not 400.
double CSimpleFont::GetAverageWidth() const {
  if (const double width = GetSpaceGlyphWidth()) return width;
  const PDF::CObjectPtr array = Get("Widths");
  double sum = 0;
  int count = 0;
  for (int i = 0; i < array->GetSize(); ++i) {
    const double width = array[i]->GetRealValue();
    sum += width;
    count += width != 0;
  }
  return count ? sum / count : GetLastResortWidth();
}

}  // namespace PDF
