/*
 * Reads the name and the looks of one face from a font file. The constructor goes by the version
 * at the given offset: TrueType and OpenType fonts are read from four of their tables, everything
 * else is tried as a font program that yields just a name. An empty Name is the sign of failure,
 * which ReadFaces checks. A face read from a file keeps the path and is mapped again on demand,
 * while one from a stream holds its bytes.
 */
#include "font/installed/installed_font.h"

#include "bse/file/file_stream.h"
#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"
#include "font/pdf/font.h"
#include "font/program/font_program.h"
#include "font/ps/scanner.h"
#include "font/truetype/offset_table.h"
#include "font/truetype/tables.h"
#include "font/type1/pfb.h"

namespace PDF {

namespace {

template <class Table>
void Parse(Table& table, const FONT::CFontData& bytes) {
  // Parse reads from the bytes that Refer has set, so the order is fixed.
  table.Refer(bytes);
  table.Parse(nullptr);
}

// The name that the clear text of a Type 1 font defines; empty when it is not done in the usual way. That spares the
// decrypting of every such font on the machine.
BSE::CWString FindType1Name(const FONT::CFontData& file) {
  constexpr size_t ClearTextSize = 8192;
  if (!CFontProgram::IsType1Stream(file.GetBytes())) return {};
  const size_t start = file.GetData()[0] == PFB::SegmentMarker ? PFB::SegmentHeaderSize : 0;
  PS::CScanner scanner(file.GetPart(start, ClearTextSize).GetBytes());
  // Looks for two literal names in a row, as in "/FontName /Courier", and returns the second. Any
  // other token in between clears isAfterKey, and the search goes on to the next "FontName".
  for (bool isAfterKey = false; scanner.GetToken();) {
    const std::string_view name(scanner.name, scanner.kind == PS::LiteralName ? scanner.nameLength : 0);
    if (isAfterKey && !name.empty()) return BSE::Utf8ToWide(name);
    isAfterKey = name == "FontName";
  }
  return {};
}

// Creating the font program is the expensive way and is left for files whose clear text gives no
// name.
BSE::CWString ReadProgramName(const FONT::CFontData& file) {
  if (BSE::CWString name = FindType1Name(file); !name.IsEmpty()) return name;
  const auto program = CFontProgram::Create(file, nullptr, true);
  return program ? program->GetFontName() : nullptr;
}

}  // namespace

CInstalledFont::CInstalledFont(const FONT::CFontData& file, const std::string& path, uint32_t offset) {
  const char* source = path.empty() ? "stream" : path.c_str();
  const TTF::COffsetTable tables(file, offset);
  const uint32_t version = tables.GetVersion();
  if (version == TTF::TrueTypeVersion || version == TTF::AppleVersion || version == TTF::OpenTypeVersion) {
    ReadTables(tables, source);
  } else {
    // The looks keep their defaults here, also the empty code pages. GetDistance therefore counts
    // such a face as unfit for any request that includes Latin.
    Name = ReadProgramName(file);
    if (Name.IsEmpty()) BSE::Trace("E", FontCollectionTrace, "Unable to extract font name of font %s.", source);
  }
  // A face without a name gets neither path nor bytes.
  if (Name.IsEmpty()) return;
  Path = path;
  if (path.empty()) Program = file;
}

void CInstalledFont::ReadTables(const TTF::COffsetTable& tables, const char* source) {
  const FONT::CFontData nameBytes = tables.Find(TTF::Tag("name")), os2Bytes = tables.Find(TTF::Tag("OS/2")),
                        headBytes = tables.Find(TTF::Tag("head")), postBytes = tables.Find(TTF::Tag("post"));
  // Returning before the names are read leaves Name empty, which marks the face as unusable.
  if (!nameBytes || !os2Bytes || !headBytes || !postBytes)
    return BSE::Trace("E", FontCollectionTrace, "Font %s is missing required tables.", source);
  TTF::CHead head;
  Parse(head, headBytes);
  // scale divides by this value below.
  if (head.unitsPerEm == 0) return BSE::Trace("E", FontCollectionTrace, "Font%s has invalid head table.", source);

  TTF::CName names;
  Parse(names, nameBytes);
  // GetNames may have filled Name before it failed, so it is emptied again.
  if (!names.GetNames(Family, Style, Name, Aliases)) return Name.Empty();
  // Names are looked up without blanks, so they must be stored in that form.
  Name = RemoveBlanks(Name);
  for (BSE::CWString& alias : Aliases) alias = RemoveBlanks(alias);

  TTF::COS_2 os2;
  Parse(os2, os2Bytes);
  // Converts font units to 1/1000 em and drops the fraction: 1466 of 2048 units become 1466 * 1000
  // / 2048 = 715.
  const auto scale = [&](int value) { return value * 1000 / head.unitsPerEm; };
  Ascent = scale(os2.sTypoAscender);
  Descent = scale(os2.sTypoDescender);
  XHeight = scale(os2.sxHeight);
  CapHeight = scale(os2.sCapHeight);
  AvgWidth = scale(os2.xAvgCharWidth);
  Weight = os2.usWeightClass;
  CodePageRange1 = os2.ulCodePageRange1;
  CodePageRange2 = os2.ulCodePageRange2;
  constexpr int SelectsItalic = 1, MacItalic = 2, FixedPitchOffset = 12;
  IsBold = Weight >= SemiboldWeight;
  // Either table may say so; one of the two bits is enough.
  IsItalic = os2.fsSelection & SelectsItalic || head.macStyle & MacItalic;
  SetFamilyClass(os2.sFamilyClass);

  TTF::CTable post;  // not parsed: most of it is the names of all glyphs
  post.Refer(postBytes);
  post.position = FixedPitchOffset;
  // Any value other than 0 stands for fixed pitch.
  IsFixedPitch = post.ReadUInt32() != 0;
}

// The high byte is the class. 0x0302 is Modern with subclass 2 and sets both IsSerif and IsScript.
// A class of 0 sets HasOtherClass, which costs the face 9000 in GetDistance.
void CInstalledFont::SetFamilyClass(int16_t familyClass) {
  enum { Oldstyle = 1, Modern = 3, Clarendon = 4, Slab = 5, Freeform = 7, Sans = 8, Script = 10, Symbolic = 12 };
  constexpr int ModernScript = 2;
  const int kind = familyClass >> 8, subclass = familyClass & 7;
  const bool isUsualSerif = kind == Oldstyle || kind == Modern || kind == Clarendon || kind == Slab;
  IsSerif = isUsualSerif || kind == Freeform;
  IsScript = kind == Script || (kind == Modern && subclass == ModernScript);
  IsSymbolic = kind == Symbolic;
  HasOldstyleClass = kind == Oldstyle;
  HasOtherClass = subclass == 0 || !(isUsualSerif || kind == Sans || kind == Script || kind == Symbolic);
}

// A face with a path is mapped anew by each call, so callers should keep the result while they
// work with it.
FONT::CFontData CInstalledFont::GetData() const { return Path.empty() ? Program : FONT::CFontData::Map(Path.c_str()); }

BSE::CObjectPtr<BSE::IStream> OpenInstalledFontStream(const CInstalledFont& font, BSE::IErrorContext* context) {
  // Every call makes a stream of its own, so that callers don't share a position.
  if (!font.Path.empty()) return new BSE::CFileStream(font.Path.c_str(), BSE::CFileStream::ForReading, context);
  return font.Program ? new BSE::CMemoryStream(font.Program.GetData(), font.Program.GetSize()) : nullptr;
}

}  // namespace PDF
