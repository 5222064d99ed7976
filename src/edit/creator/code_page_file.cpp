/*
 * Builds the glyph names of a simple font and the matching /Encoding entry. ReadCodePage fills the
 * table from WinAnsiEncoding, lets the lines of a text file replace single names, and describes
 * the result by its differences from that base.
 */
#include "edit/creator/code_page_file.h"

#include <algorithm>
#include <cstdio>

#include "bse/file/file_stream.h"
#include "bse/stream/buffered_stream.h"
#include "bse/system/trace.h"
#include "font/encoding/glyph_list.h"
#include "font/encoding/simple_encoding.h"
#include "font/encoding/unicode_to_glyph_name_map.h"
#include "font/pdf/font_dictionaries.h"
#include "font/program/font_program.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

// The name may have come from outside: it must not lead into another folder.
CStreamPtr OpenCodePageFile(std::string_view name) {
  // As unsigned char, bytes from 0x80 up don't compare as less than a space, so names with such
  // letters are accepted.
  const auto isUnsafe = [](unsigned char c) { return c == '/' || c < ' ' || c == 0x7F; };
  if (std::ranges::any_of(name, isUnsafe)) return nullptr;
  return new BSE::CFileStream((std::string(name) + ".txt").c_str(), BSE::CFileStream::ForReading);
}

// The name that the program itself has for the character comes first, as it leads to a glyph of
// this program; the general list is next. Empty names count as missing.
const char* ChooseGlyphName(const CUnicodeToGlyphNameMap& ofProgram, uint16_t unicode) {
  if (const char* own = ofProgram.Find(unicode); own && *own) return own;
  const char* listed = GetGlyphNameForUnicode(unicode);
  return listed && *listed ? listed : ".notdef";
}

void ReadAssignments(BSE::IStream* file, CFontProgram& program, CGlyphNameTable& names) {
  const std::vector<BSE::WChar>& unicodes = program.GetUnicodes();
  const std::vector<const char*>& glyphNames = program.GetGlyphNames();
  // The two tables are matched by glyph number, so only the length they have in common can be
  // used.
  const CUnicodeToGlyphNameMap ofProgram(std::min(unicodes.size(), glyphNames.size()), unicodes.data(),
                                         glyphNames.data());
  const auto input = BSE::MakeObject<BSE::CBufferedInputStream>(file);
  for (char line[1024]; input->PeekByte() >= 0;) {
    input->ReadLine(line, sizeof line);
    unsigned code, unicode;
    // Lines of another form are skipped, and codes that no line assigns keep their names.
    if (sscanf(line, "0x%02X 0x%04X", &code, &unicode) != 2 || code >= names.size()) continue;
    // A name that already means the character stays, which keeps it out of the differences: "0x80
    // 0x20AC" changes nothing where the base has the Euro at 0x80.
    if (GetGlyphNameUnicode(names[code]) != unicode) names[code] = ChooseGlyphName(ofProgram, unicode);
  }
}

}  // namespace

CObjectPtr ReadCodePage(const char* encoding, CFontProgram& program, CGlyphNameTable& names) {
  const CWinAnsiEncoding& base = GetWinAnsiEncoding();
  const CObjectPtr baseName = MakeName(base.GetName());
  // The table is filled before anything can fail, so that it agrees with the base name on each
  // early return.
  std::copy_n(base.GetGlyphNames(), names.size(), names.begin());
  if (EqualsName(baseName, encoding)) return baseName;
  const CStreamPtr file = OpenCodePageFile(encoding);
  if (!BSE::IsValidStream(file.Get())) {
    fprintf(stderr, "Cannot open codepage file %s.\n", encoding);
    BSE::Trace("E", "PDF Creator", "Cannot open codepage file %s.", encoding);
    return baseName;
  }
  ReadAssignments(file, program, names);
  const CObjectPtr differences = MakeDifferences([&](int code) {
    // Names are compared by their text, since equal ones may come from different tables. Codes
    // below the space are not listed, even if the file has changed their names in the table.
    return code >= ' ' && std::string_view(names[code]) != base.GetGlyphName(code) ? names[code] : nullptr;
  });
  return MakeDictionary({{"Type", MakeName("Encoding")}, {"BaseEncoding", baseName}, {"Differences", differences}});
}

}  // namespace PDF
