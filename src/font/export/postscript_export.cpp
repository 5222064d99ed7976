// Type 1 and CFF programs as font files. Type 1 files are made of copies, so the programs stay as they are.
#include <cstdio>

#include "bse/file/file_stream.h"
#include "font/base/text_bytes.h"
#include "font/encoding/encoding.h"
#include "font/encoding/glyph_list.h"
#include "font/encoding/unicode.h"
#include "font/export/file_kinds.h"
#include "font/pdf/font.h"
#include "font/program/charstring_outline.h"
#include "font/program/font_program_type1.h"
#include "font/program/font_program_type1c.h"
#include "font/type1/pfm.h"

namespace PDF {

namespace {

// A box without width or height says nothing, so it is worked out from the glyphs, which all go
// through the same converter and box.
void SupplyBox(PFB::CPFB& target) {
  double(&box)[4] = target.FontBBox;
  if (box[0] != box[2] && box[1] != box[3]) return;
  CType1CharstringToBBoxConverter converter(&target);
  for (const PFB::CPFB::SGlyph& glyph : target.glyphs) converter.GetBBox(glyph.program, box);
}

// Systems find the characters of glyphs by their names. A name that is taken already can't be given again.
void NameGlyphsByUnicode(PFB::CPFB& target, const IToUnicode& texts) {
  for (size_t code = 0; code < std::size(target.Encoding); ++code) {
    const std::string_view old = target.Encoding[code];
    const uint32_t character = GetUnicodeCodePoint(texts, uint32_t(code));
    // Names from the glyph list already tell their character. Four hex digits have no room for
    // characters above 0xFFFF, and half a pair is no character.
    if (FindGlyphName(old.data()) >= 0 || !character || character > UINT16_MAX || Unicode::IsSurrogate(character))
      continue;
    char spelled[16];
    // A glyph "g12" at a code for the character 0x41 becomes "uni0041".
    snprintf(spelled, sizeof(spelled), "uni%04X", character);
    if (target.FindGlyph(spelled) >= 0) continue;
    const char* name = target.InternName(spelled);
    // Glyphs and codes are tied by name alone, so both sides have to change together, including
    // other codes that use the same glyph.
    for (PFB::CPFB::SGlyph& glyph : target.glyphs)
      if (glyph.name == old) glyph.name = name;
    std::ranges::replace_if(
        target.Encoding, [&](const char* entry) { return entry == old; }, name);
  }
}

// The names are made from the target's encoding, so the PDF font's encoding has to be set before.
// Composite fonts have no table of 256 names and keep what the program has.
void FitToFont(PFB::CPFB& target, const CFont* font, bool byUnicode) {
  SupplyBox(target);
  if (!font || font->IsComposite()) return;
  target.SetEncoding(font->GetEncoding()->GetGlyphNames());
  if (byUnicode) NameGlyphsByUnicode(target, *font->GetToUnicode());
}

void SetWidthsOfCodes(PFM::CPFM& metrics, const PFB::CPFB& font, const std::vector<double>& widths) {
  // A code whose name has no glyph gets the width of glyph 0, which is what will be drawn for it.
  for (size_t code = 0; code < std::size(font.Encoding); ++code)
    if (const size_t glyph = std::max(font.FindGlyph(font.Encoding[code]), 0); glyph < widths.size())
      metrics.widths[code] = CFF::ToInt(widths[glyph] + 0.5);
}

// `written` has the program's glyphs with the encoding of the file.
PFM::CPFM MakeMetrics(CFontProgram& program, const PFB::CPFB& written) {
  PFM::CPFM metrics;
  metrics.faceName = metrics.driverInfo = FONT::ToText(written.FontName);
  // The box may reach higher than the stated ascent, and the greater of the two is taken.
  metrics.dfAscent = CFF::ToInt(std::max(program.GetAscent(), written.FontBBox[3]));
  metrics.dfAvgWidth = CFF::ToInt(program.GetAverageWidth());
  metrics.dfMaxWidth = CFF::ToInt(program.GetMaxWidth());
  metrics.dfItalic = CFF::ToInt(program.GetItalicAngle()) != 0;
  metrics.etmCapHeight = CFF::ToInt(program.GetCapHeight());
  metrics.etmXHeight = CFF::ToInt(program.GetXHeight());
  metrics.dfFirstChar = 0;
  while (metrics.dfLastChar > 0 && !PFB::NamesGlyph(written.Encoding[metrics.dfLastChar])) --metrics.dfLastChar;
  // Both ends move inwards to the nearest code with a glyph name. The first stops at the last, so
  // an encoding without such names leaves both at 0.
  while (metrics.dfFirstChar < metrics.dfLastChar && !PFB::NamesGlyph(written.Encoding[metrics.dfFirstChar]))
    ++metrics.dfFirstChar;
  SetWidthsOfCodes(metrics, written, program.GetWidths());
  return metrics;
}

// Beside the font file, if that has a name.
bool WriteMetricsFile(PFM::CPFM& metrics, BSE::IStream& fontFile) {
  const std::string_view name = FONT::ToText(fontFile.GetName());
  // Without a name there is no place beside the file, and that counts as success.
  if (name.empty()) return true;
  // Without a slash, rfind gives npos and the sum wraps to 0, the start of the name. A dot in a
  // folder is no extension: "out/a.b/font" has its last dot at 5 and its name from 8, so it
  // becomes "out/a.b/font.pfm".
  const size_t dot = name.rfind('.'), start = name.rfind('/') + 1;
  const std::string path = std::string(name.substr(0, dot > start ? dot : name.npos)) + ".pfm";
  const auto file = BSE::MakeObject<BSE::CFileStream>(path.c_str(), BSE::CFileStream::ForWriting);
  return metrics.Write(file) && file->Close();
}

// A Type 1 file has names, and one matrix and one set of hints for all glyphs. False when the glyphs differ in scale.
bool NameGlyphsByCID(PFB::CPFB& target, const CFontProgramType1C& program) {
  const CFF::CDictionary& source = program.GetFont();
  // Glyph 0 is the mark for missing characters and may have hints of its own kind, so glyph 1
  // speaks for the font if there is one.
  const CFF::CDictionary& first = source.GetPrivate(std::min(source.GetGlyphCount() - 1, 1));
  std::tie(target.BlueValues, target.OtherBlues, target.StdHW, target.StdVW, target.LanguageGroup) =
      std::tie(first.BlueValues, first.OtherBlues, first.StdHW, first.StdVW, first.LanguageGroup);
  target.Registry = nullptr;
  // Glyph 0 sets the matrix for the file, and the others must equal it exactly.
  program.GetGlyphMatrix(0, target.FontMatrix);
  for (size_t glyph = 0; glyph < target.glyphs.size(); ++glyph) {
    double matrix[6];
    program.GetGlyphMatrix(int(glyph), matrix);
    if (!std::ranges::equal(matrix, target.FontMatrix)) return false;
    // The number comes from the charset, not from the glyph's place: glyph 5 with CID 120 is
    // "cid120". Glyph 0 keeps the name that Type 1 requires.
    target.glyphs[glyph].name =
        glyph ? target.InternString("cid" + std::to_string(source.charset[glyph])) : PFB::NotDefName;
  }
  return true;
}

}  // namespace

// The extension in the name chooses the format; any name that asks for neither TrueType nor
// OpenType gives Type 1. Without a name the copy is written without being fitted to the PDF font.
bool CFontProgramType1::Export(BSE::IStream* stream, CFont* font, const char* fileName, bool installable,
                               bool byUnicode) {
  if (!IsWhole()) return false;
  if (AsksFor(fileName, ".ttf")) return ExportAsTrueType(*this, stream, font, byUnicode);
  PFB::CPFB copy = m_font;
  if (installable) copy.Weight = nullptr;
  if (!fileName) return copy.Write(stream, installable);
  if (AsksFor(fileName, ".otf")) {
    CFF::CCFF outlines;
    if (!outlines.CreateFromType1(copy)) return false;
    if (copy.FontName) outlines.names.Set(0, FONT::ToBytes(copy.FontName));
    return ExportAsOpenType(*this, outlines, stream, font, byUnicode);
  }
  FitToFont(copy, font, byUnicode);
  // Comes after the fitting, because the metrics read the box and the encoding that it sets.
  PFM::CPFM metrics = MakeMetrics(*this, copy);
  return copy.Write(stream, installable) && (!installable || WriteMetricsFile(metrics, *stream));
}

// A name that asks for no known format, or no name, gives an OpenType font if it is to be
// installed, else the bare CFF data.
bool CFontProgramType1C::Export(BSE::IStream* stream, CFont* font, const char* fileName, bool installable,
                                bool byUnicode) {
  if (AsksFor(fileName, ".pfb")) {
    PFB::CPFB converted;
    PFM::CPFM metrics;
    // Glyphs of a CID-keyed program have no names, which Type 1 can't do without, so they are
    // named before the encoding is set.
    if (!GetFont().ConvertToType1(converted, metrics) || (IsCIDKeyed() && !NameGlyphsByCID(converted, *this)))
      return false;
    FitToFont(converted, font, byUnicode);
    // The conversion made its metrics before the encoding was replaced, so the widths are assigned
    // to the codes once more.
    SetWidthsOfCodes(metrics, converted, GetWidths());
    return converted.Write(stream, true) && (!installable || WriteMetricsFile(metrics, *stream));
  }
  if (AsksFor(fileName, ".otf")) return ExportAsOpenType(*this, m_set, stream, font, byUnicode);
  if (AsksFor(fileName, ".ttf")) return ExportAsTrueType(*this, stream, font, byUnicode);
  return installable ? ExportAsOpenType(*this, m_set, stream, font, byUnicode) : Write(stream);
}

}  // namespace PDF
