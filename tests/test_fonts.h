// Small font programs of each kind, made from a few words, and what FreeType sees in them.
//
//   std::string file = MakeType1({{"A", "0 500 hsbw 10 hmoveto 100 hlineto 100 vlineto closepath endchar"}});
//   EXPECT_EQ(DrawGlyph(file, 1), "500: 10,0 110,0 110,100");
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "font/cff/cff.h"
#include "font/program/font_program.h"
#include "sample_pdf.h"

FONT::CFontData ToFontData(const std::string& bytes);
std::string ToString(FONT::CBytes bytes);
// Null when the program is refused.
std::unique_ptr<PDF::CFontProgram> OpenFontProgram(const std::string& file);
// Advance and points of a glyph in font units, after the program has been read and handed to FreeType. "refused",
// "no face" or "no glyph" tell where that failed.
std::string DrawGlyph(const std::string& file, int glyph);

struct STestGlyph {
  std::string name, program;  // numbers and the names of operators
};

std::string AssembleType1(const std::string& program);
std::string AssembleType2(const std::string& program);

enum class EType1Form { PFB, SplitPFB, Binary, Hex, NoTrailer };
struct SType1Options {
  EType1Form form = EType1Form::PFB;
  std::vector<std::string> subrs = {};  // from number 4 on; the first are those of flex and hint replacement
  std::string entries = "";             // PostScript for the font dictionary
  std::string privateEntries = "";
  int lenIV = 4;
};
// The glyphs follow .notdef. The encoding is the standard one.
std::string MakeType1(const std::vector<STestGlyph>& glyphs, const SType1Options& options = {});

// The glyphs follow .notdef. The first local subroutine is called by -107.
std::unique_ptr<CFF::CCFF> MakeFontSet(const std::vector<STestGlyph>& glyphs,
                                       const std::vector<std::string>& subrs = {});
std::string WriteFontSet(CFF::CCFF& set);

// Numbers of 16 bits, as the tables of TrueType fonts have them.
std::string Words(const std::vector<int>& values);

using CSfntTables = std::map<std::string, std::string>;
// Data of a square glyph with its lower left corner at (10, 0), and of a glyph made of others.
std::string SquareGlyph(int size);
std::string CompositeGlyph(const std::vector<int>& components);
// All tables that TrueType fonts must have but cmap. The em has 1000 units, each glyph 600; loca has long offsets.
CSfntTables MakeTrueTypeTables(const std::vector<std::string>& glyphs);
struct STestSubtable {
  int platform, encoding;
  std::string data;
};
std::string MakeCharacterMap(const std::vector<STestSubtable>& subtables);
std::string MakeFormat4(const std::map<int, int>& glyphsByCode);
std::string MakePostTable(const std::vector<std::string>& glyphNames);
// The file; `start` is where it is going to lie in a collection.
std::string MakeSfnt(const CSfntTables& tables, const std::string& version = Words({1, 0}), size_t start = 0);
