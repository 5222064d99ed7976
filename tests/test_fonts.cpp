/*
 * Builds fonts out of short programs in words and reads glyphs back through FreeType. Charstrings
 * are assembled first; a Type 1 font can encrypt each of them and then encrypts the private part
 * around them, while a CFF set stores them as they are. TrueType fonts start as a map of tables,
 * to which callers can add a character map or names before the directory is written.
 */
#include "test_fonts.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <sstream>

#include "bse/big_endian.h"
#include "font/base/text_bytes.h"
#include "font/cff/char_string_generator.h"
#include "font/type1/cipher.h"

namespace {

using CFF::CCharStringGenerator;

namespace Op = CFF::Op;

// clang-format off
const std::map<std::string, int> Operators = {
  {"hstem", Op::HStem},                 {"vstem", Op::VStem},                 {"vmoveto", Op::VMoveTo},
  {"rlineto", Op::RLineTo},             {"hlineto", Op::HLineTo},             {"vlineto", Op::VLineTo},
  {"rrcurveto", Op::RRCurveTo},         {"callsubr", Op::CallSubr},           {"return", Op::Return},
  {"endchar", Op::EndChar},             {"rmoveto", Op::RMoveTo},             {"hmoveto", Op::HMoveTo},
  {"vhcurveto", Op::VHCurveTo},         {"hvcurveto", Op::HVCurveTo},         {"div", Op::Div},
  {"closepath", Op::ClosePath},         {"hsbw", Op::HSbw},                   {"seac", Op::Seac},
  {"callothersubr", Op::CallOtherSubr}, {"pop", Op::Pop},                     {"setcurrentpoint", Op::SetCurrentPoint},
  {"hintmask", Op::HintMask},           {"rcurveline", Op::RCurveLine},       {"rlinecurve", Op::RLineCurve},
  {"vvcurveto", Op::VVCurveTo},         {"hhcurveto", Op::HHCurveTo},         {"hflex", Op::HFlex},
  {"flex", Op::Flex},                   {"hflex1", Op::HFlex1},               {"flex1", Op::Flex1},
  {"unknown", 2},
};
// clang-format on

std::string Assemble(const std::string& program, CCharStringGenerator::EMode mode) {
  CFF::CData bytes;
  CCharStringGenerator generator(bytes, mode);
  std::istringstream words(program);
  for (std::string word; words >> word;) {
    // A word that is no operator is read as a number, so a misspelt name such as "rmovto" makes
    // std::stod throw.
    if (const auto found = Operators.find(word); found != Operators.end())
      generator.PutOperator(found->second);
    else
      generator.PutReal(std::stod(word));
  }
  generator.Finish();
  return ToString(bytes.GetBytes());
}

std::string Encrypt(const std::string& text, uint16_t key, int randomBytes) {
  // Readers drop these leading bytes after decrypting. Being constant, they keep the files the
  // same in each run. The count must not be negative, as it becomes a size.
  std::string result = std::string(randomBytes, '\x80') + text;
  PFB::CCipher cipher(key);
  for (char& c : result) c = char(cipher.Encrypt(c));
  return result;
}

std::string Segment(char type, const std::string& data) {
  const size_t size = data.size();
  // The length has its lowest byte first: 300 gives 2C 01 00 00.
  return std::string{'\x80', type, char(size), char(size >> 8), char(size >> 16), char(size >> 24)} + data;
}

std::string ToHex(const std::string& bytes) {
  std::string text;
  for (unsigned char byte : bytes) {
    text += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    // A line has 64 digits and its break, 65 characters, so the break is due where the remainder
    // is 64.
    if (text.size() % 65 == 64) text += '\n';
  }
  return text;
}

std::string MakePrivatePart(const std::vector<STestGlyph>& glyphs, const SType1Options& options) {
  auto store = [&](const std::string& program) {
    std::string bytes = AssembleType1(program);
    // A negative lenIV leaves the program plain. Otherwise the length below counts the extra bytes
    // too, since RD reads exactly that many after one space.
    if (options.lenIV >= 0) bytes = Encrypt(bytes, PFB::CCipher::ProgramKey, options.lenIV);
    return " " + std::to_string(bytes.size()) + " RD " + bytes;
  };
  std::vector<std::string> subrs = {"3 0 callothersubr pop pop setcurrentpoint return", "0 1 callothersubr return",
                                    "0 2 callothersubr return", "return"};
  subrs.insert(subrs.end(), options.subrs.begin(), options.subrs.end());
  std::string text =
      "dup /Private 9 dict dup begin /RD {string currentfile exch readstring pop} executeonly def\n"
      "/ND {noaccess def} executeonly def /NP {noaccess put} executeonly def /BlueValues [-10 0 700 710] def\n/lenIV " +
      std::to_string(options.lenIV) + " def " + options.privateEntries + "\n/Subrs " + std::to_string(subrs.size()) +
      " array\n";
  for (size_t i = 0; i < subrs.size(); ++i) text += "dup " + std::to_string(i) + store(subrs[i]) + " NP\n";
  text += "ND 2 index /CharStrings 9 dict dup begin\n/.notdef" + store("0 250 hsbw endchar") + " ND\n";
  for (const STestGlyph& glyph : glyphs) text += "/" + glyph.name + store(glyph.program) + " ND\n";
  return text + "end end readonly put noaccess put dup /FontName get exch definefont pop mark currentfile closefile\n";
}

// The high half comes first. Words keeps the low 16 bits of each number, so 65636 becomes 1 and
// 100.
std::string Long(size_t value) { return Words({int(value >> 16), int(value)}); }

}  // namespace

FONT::CFontData ToFontData(const std::string& bytes) { return FONT::CFontData::Copy(FONT::ToBytes(bytes)); }

std::string ToString(FONT::CBytes bytes) { return std::string(FONT::ToText(bytes)); }

std::unique_ptr<PDF::CFontProgram> OpenFontProgram(const std::string& file) {
  return PDF::CFontProgram::Create(ToFontData(file), nullptr, true);
}

std::string DrawGlyph(const std::string& file, int glyph) {
  const auto program = OpenFontProgram(file);
  if (!program) return "refused";
  // FreeType does not copy the memory of a face, so the data must outlive it. Declared before the
  // owner of the library, it is destroyed later.
  const FONT::CFontData data = program->GetRenderingData();
  FT_Library library;
  FT_Init_FreeType(&library);
  const std::shared_ptr<FT_LibraryRec_> owner(library, FT_Done_FreeType);
  FT_Face face;
  if (FT_New_Memory_Face(library, data.GetData(), FT_Long(data.GetSize()), 0, &face)) return "no face";
  if (!program->IsSafeToDraw(glyph) || FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE)) return "no glyph";
  std::string text = std::to_string(face->glyph->advance.x) + ":";
  for (const FT_Vector& point : std::span(face->glyph->outline.points, face->glyph->outline.n_points))
    text += " " + std::to_string(point.x) + "," + std::to_string(point.y);
  return text;
}

std::string AssembleType1(const std::string& program) { return Assemble(program, CCharStringGenerator::Type1); }
std::string AssembleType2(const std::string& program) { return Assemble(program, CCharStringGenerator::Type2); }

std::string MakeType1(const std::vector<STestGlyph>& glyphs, const SType1Options& options) {
  const std::string text =
      "%!PS-AdobeFont-1.0: Sample\n% The part behind eexec is secret.\n11 dict begin /FontName /Sample def\n"
      "/FontMatrix [0.001 0 0 0.001 0 0] readonly def /FontBBox {0 -200 1000 650} readonly def\n"
      "/Encoding StandardEncoding def " +
      options.entries + "\ncurrentdict end currentfile eexec\n";
  // The 4 belongs to eexec and is fixed; lenIV counts only for the programs inside.
  const std::string secret = Encrypt(MakePrivatePart(glyphs, options), PFB::CCipher::EexecKey, 4);
  const std::string trailer = "\n" + Repeated(std::string(64, '0') + "\n", 8) + "cleartomark\n";
  switch (options.form) {
    case EType1Form::PFB:
      return Segment(1, text) + Segment(2, secret) + Segment(1, trailer) + "\x80\x03";
    case EType1Form::SplitPFB:
      // The cut at 99 takes no heed of what lies there, so a reader must join both segments before
      // it decrypts.
      return Segment(1, text) + Segment(2, secret.substr(0, 99)) + Segment(2, secret.substr(99));
    case EType1Form::Binary:
      return text + secret + trailer;
    case EType1Form::Hex:
      return text + ToHex(secret) + trailer;
    default:
      return text + secret;
  }
}

std::unique_ptr<CFF::CCFF> MakeFontSet(const std::vector<STestGlyph>& glyphs, const std::vector<std::string>& subrs) {
  auto set = std::make_unique<CFF::CCFF>();
  CFF::CDictionary& font = *set->CreateFont(0, "Sample");
  font.defaultWidthX = 500;
  font.nominalWidthX = 100;
  // Charset and CharStrings must grow together, as one index means the same glyph in both.
  font.charset = {0};
  font.CharStrings.Add(FONT::ToBytes(AssembleType2("endchar")));
  for (const STestGlyph& glyph : glyphs) {
    font.charset.push_back(set->GetSID(glyph.name));
    font.CharStrings.Add(FONT::ToBytes(AssembleType2(glyph.program)));
  }
  for (const std::string& subr : subrs) font.Subrs.Add(FONT::ToBytes(AssembleType2(subr)));
  return set;
}

std::string WriteFontSet(CFF::CCFF& set) {
  CFF::CData file;
  return set.Write(file) ? ToString(file.GetBytes()) : "";
}

std::string Words(const std::vector<int>& values) {
  std::string bytes;
  for (int value : values) BSE::AppendNumber(bytes, value, 2);
  return bytes;
}

std::string SquareGlyph(int size) {
  // One contour, its box, 3 as the last point and no instructions; then four flags of 1, for
  // points on the curve, in two words. With these flags each step takes 16 bits: x goes 10, 0,
  // size, 0 and y 0, size, 0, -size.
  return Words({1, 10, 0, 10 + size, size, 3, 0, 0x0101, 0x0101, 10, 0, size, 0, 0, size, 0, -size});
}

std::string CompositeGlyph(const std::vector<int>& components) {
  std::string data = Words({-1, 10, 0, 500, 500});
  // Flag 0x20 announces another component and must be missing on the last. Addresses are compared,
  // not values, since a glyph may occur twice; hence the reference in the loop.
  for (const int& glyph : components) data += Words({&glyph == &components.back() ? 0x03 : 0x23, glyph, 0, 5});
  return data;
}

CSfntTables MakeTrueTypeTables(const std::vector<std::string>& glyphs) {
  const int count = int(glyphs.size());
  CSfntTables tables = {{"head", Words({1, 0, 1, 0, 0, 0, 0x5F0F, 0x3CF5, 0, 1000, 0, 0, 0, 0,
                                        0, 0, 0, 0, 0, 0, 999,    999,    0, 8,    2, 1, 0})},
                        {"hhea", Words({1, 0, 800, -200, 0, 600, 0, 0, 999, 1, 0, 0, 0, 0, 0, 0, 0, count})},
                        {"maxp", Words({1, 0, count, 4, 1, 8, 2, 2, 0, 0, 0, 0, 0, 0, 2, 1})},
                        {"hmtx", Repeated(Words({600, 10}), count)},
                        {"loca", Long(0)}};
  // Each offset is the size of glyf after its glyph, so loca has one entry more than there are
  // glyphs: two of 34 bytes give 0, 34, 68. An empty string gives a glyph without outline.
  for (const std::string& glyph : glyphs) tables["loca"] += Long((tables["glyf"] += glyph).size());
  return tables;
}

std::string MakeCharacterMap(const std::vector<STestSubtable>& subtables) {
  std::string records = Words({0, int(subtables.size())}), data;
  for (const STestSubtable& subtable : subtables) {
    // Offsets count from the start of the table, past 4 bytes and 8 for each record: with two
    // subtables the first lies at 20.
    records += Words({subtable.platform, subtable.encoding}) + Long(4 + 8 * subtables.size() + data.size());
    data += subtable.data;
  }
  return records + data;
}

std::string MakeFormat4(const std::map<int, int>& glyphsByCode) {
  std::string codes, deltas;
  for (auto [code, glyph] : glyphsByCode) {
    codes += Words({code});
    // Each code is a segment of its own, with the delta that leads to its glyph: 65 to 1 takes
    // -64. The map keeps the codes ascending, as the format demands.
    deltas += Words({glyph - code});
  }
  codes += Words({0xFFFF});
  const int size = int(codes.size());
  // The size of one array in bytes is also twice the number of segments. Header and padding take
  // 16 bytes, the four arrays 4 * size. The closing segment 0xFFFF has delta 1 and so wraps to
  // glyph 0.
  return Words({4, 16 + 4 * size, 0, size, 0, 0, 0}) + codes + Words({0}) + codes + deltas + Words({1}) +
         std::string(size, '\0');
}

std::string MakePostTable(const std::vector<std::string>& glyphNames) {
  std::string table = Words({2}) + std::string(30, '\0') + Words({int(glyphNames.size())});
  // Numbers below 258 mean the standard Macintosh names, so those stored here start at 258. A
  // length takes one byte, which limits a name to 255.
  for (size_t i = 0; i < glyphNames.size(); ++i) table += Words({258 + int(i)});
  for (const std::string& name : glyphNames) table += char(name.size()) + name;
  return table;
}

std::string MakeSfnt(const CSfntTables& tables, const std::string& version, size_t start) {
  std::string records = version + Words({int(tables.size()), 0, 0, 0}), data;
  for (const auto& [tag, table] : tables) {
    // The first table lies behind 12 bytes and 16 for each record, which needs a version of 4
    // bytes.
    records += tag + Long(0) + Long(start + 12 + 16 * tables.size() + data.size()) + Long(table.size());
    // Unsigned negation wraps, so this fills up to a multiple of 4: 34 bytes get 2 more, 36 none.
    // The record keeps the length without them.
    data += table + std::string(-table.size() % 4, '\0');
  }
  return records + data;
}
