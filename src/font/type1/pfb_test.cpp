/*
 * Builds small Type 1 fonts in memory and checks what the reader, the glyph interpreter, the
 * copier, the generator and the shared cipher make of them. Outlines are compared as text: the
 * advance width, then the points in absolute coordinates. Glyph 0 is .notdef, so the first glyph
 * given to MakeType1 is number 1.
 */
#include "font/type1/pfb.h"

#include <gmock/gmock.h>
#include <thread>

#include "font/type1/char_string_copier.h"
#include "font/type1/cipher.h"
#include "test_fonts.h"

namespace {

// The side bearing starts the path at x = 10, 20 vmoveto leads to 10,20, and the two lines to
// 110,20 and 110,120.
const STestGlyph Triangle = {"A", "10 500 hsbw 20 vmoveto 100 hlineto 100 vlineto closepath endchar"};
constexpr const char* TrianglePoints = "500: 10,20 110,20 110,120";

// Subroutine 1 begins the flex, 2 takes a point after each move, and 0 ends it. The first move
// goes to the reference point 50,0, which isn't part of the outline; the second goes back from
// there to 10,0, where the first curve has its first control point.
const std::string Flex =
    "0 500 hsbw 0 hmoveto 1 callsubr 50 0 rmoveto 2 callsubr -40 0 rmoveto 2 callsubr 20 5 rmoveto 2 callsubr "
    "20 0 rmoveto 2 callsubr 20 0 rmoveto 2 callsubr 20 -5 rmoveto 2 callsubr 10 0 rmoveto 2 callsubr "
    "50 100 0 0 callsubr 50 vlineto closepath endchar";

// lenIV is the number of lead bytes in each program: 0 still encrypts, -1 doesn't.
TEST(Type1, EveryFormOfFileGivesTheSameFont) {
  for (EType1Form form :
       {EType1Form::PFB, EType1Form::SplitPFB, EType1Form::Binary, EType1Form::Hex, EType1Form::NoTrailer})
    for (int lenIV : {4, 1, 0, -1})
      EXPECT_EQ(DrawGlyph(MakeType1({Triangle}, {.form = form, .lenIV = lenIV}), 1), TrianglePoints)
          << int(form) << " " << lenIV;
}

TEST(Type1, DictionaryValues) {
  const std::string file = MakeType1(
      {Triangle}, {.entries = "/FontInfo 3 dict dup begin /Weight (Bold) readonly def /ItalicAngle -12 def end def "
                              "/Encoding 256 array 0 1 255 {1 index exch /.notdef put} for dup 7 /A put readonly def",
                   .privateEntries = "/StdVW [80] def /StemSnapH [" + Repeated("9 ", 40) + "] def"});
  PFB::CPFB font;
  ASSERT_TRUE(font.Read(ToFontData(file), true));
  EXPECT_STREQ(font.FontName, "Sample");
  EXPECT_STREQ(font.Weight, "Bold");
  EXPECT_STREQ(font.Encoding[7], "A");
  EXPECT_STREQ(font.Encoding['A'], "");
  EXPECT_EQ(font.ItalicAngle, -12);
  EXPECT_EQ(font.StdVW, 80);
  // Of the 40 numbers, the field takes as many as it has room for.
  EXPECT_EQ(font.StemSnapH.count, 12);
  EXPECT_THAT(std::span(font.BlueValues.begin(), font.BlueValues.end()), testing::ElementsAre(-10, 0, 700, 710));
  // Three segments have headers of 6 bytes, and the end marker is 2 bytes without a length; with
  // the three parts they make up the whole file.
  EXPECT_EQ(6 * 3 + 2 + font.clearTextLength + font.encryptedLength + font.trailerLength, int64_t(file.size()));
}

TEST(Type1, EachMasterGetsItsOwnValues) {
  const std::string file = MakeType1(
      {Triangle},
      {.entries = "/FontInfo 3 dict dup begin /BlendAxisTypes [/Weight] def /BlendDesignPositions [[0] [1]] def "
                  "/BlendDesignMap [[[200 0] [900 1]]] def end def /DesignVector [375] def "
                  "/WeightVector [0.75 0.25] def /Blend 3 dict dup begin "
                  "/FontBBox [[-1 -2] [-3 -4] [500 600] [700 800]] def "
                  "/FontInfo 1 dict dup begin /ItalicAngle [0 -9] def end def end def"});
  PFB::CPFB font;
  ASSERT_TRUE(font.Read(ToFontData(file), true));
  EXPECT_THAT(font.WeightVector, testing::ElementsAre(testing::DoubleEq(0.75), testing::DoubleEq(0.25)));
  EXPECT_THAT(font.BlendDesignMap, testing::ElementsAre(200, 0, 900, 1));
  ASSERT_EQ(font.masters.size(), 2u);
  // Each pair holds one edge for both masters, so a master's box is a column of the array.
  EXPECT_THAT(font.masters[0].FontBBox, testing::ElementsAre(-1, -3, 500, 700));
  EXPECT_THAT(font.masters[1].FontBBox, testing::ElementsAre(-2, -4, 600, 800));
  EXPECT_EQ(font.masters[1].ItalicAngle, -9);
}

TEST(Type1, GlyphProgramsKeepTheirShapeInCFF) {
  // These become subroutines 4 and 5, behind those for flex and hints. The weights serve the blend
  // case: 10 + 0.75 * 4 = 13 and 20 + 0.75 * 8 = 26.
  const SType1Options options = {.subrs = {"100 hlineto return", "0 20 hstem return"},
                                 .entries = "/WeightVector [0.25 0.75] def"};
  // In the seac case the accent's origin is 10 - 10 + 200 = 200, so its first point is at 200 + 10
  // = 210 and 300 + 20 = 320. Of the damaged programs, one calls a subroutine that doesn't exist,
  // one has no operands for its curve, and one pushes 121 numbers where 120 fit. The width
  // survives in each.
  const std::pair<std::string, const char*> cases[] = {
      {"0 600 hsbw 0 hmoveto 4 callsubr 1001 10 div vlineto closepath endchar", "600: 0,0 100,0 100,100"},
      {"0 500 hsbw 0 hmoveto 9 hlineto 5 1 3 callothersubr pop callsubr 9 vlineto endchar", "500: 0,0 9,0 9,9"},
      {Flex, "500: 0,0 10,0 30,5 50,5 70,5 90,0 100,0 100,50"},
      // A path may go on without a move.
      {"5 500 hsbw 9 hlineto 9 vlineto closepath 9 hlineto 9 vlineto endchar", "500: 5,0 14,0 14,9 14,9 23,9 23,18"},
      {"10 700 hsbw 10 200 300 65 65 seac", "700: 210,320 310,320 310,420 10,20 110,20 110,120"},
      {"0 500 hsbw 10 20 4 8 4 15 callothersubr pop pop rmoveto 9 hlineto 9 vlineto endchar", "500: 13,26 22,26 22,35"},
      {"0 500 hsbw 0 hmoveto 9 hlineto 9 vlineto endchar unknown", "500: 0,0 9,0 9,9"},
      // Damage costs the glyph its outline.
      {"0 400 hsbw 0 hmoveto 9 hlineto 9 vlineto 77 callsubr endchar", "400:"},
      {"0 400 hsbw 0 hmoveto 9 hlineto 9 vlineto rrcurveto endchar", "400:"},
      {"0 400 hsbw " + Repeated("1 ", 121) + "endchar", "400:"},
  };
  for (const auto& [program, points] : cases) {
    const std::string file = MakeType1({Triangle, {"B", program}}, options);
    EXPECT_EQ(DrawGlyph(file, 2), points) << program;
    // Damage in B must not spread to its neighbour.
    EXPECT_EQ(DrawGlyph(file, 1), TrianglePoints) << program;
  }
}

TEST(Type1, GlyphsSurviveAProgramThatDoesNotRun) {
  // Without a trailer, the cut of 120 bytes below falls into the encrypted part.
  const std::string whole = MakeType1({Triangle, {"B", Flex}}, {.form = EType1Form::NoTrailer});
  std::string wrongSegment = MakeType1({Triangle});
  // This is the lowest byte of the first segment's length, behind the marker and the kind.
  wrongSegment[2] += 9;
  const std::string files[] = {
      MakeType1({Triangle}, {.entries = "vendorspecial"}),
      MakeType1({Triangle}, {.privateEntries = "save pop", .lenIV = 1}),
      MakeType1({Triangle}, {.privateEntries = "/Notice (never closed def"}),
      MakeType1({Triangle}, {.privateEntries = "/Data 999999 RD"}),
      whole.substr(0, whole.size() - 120),
      "\r\n" + whole,
      wrongSegment,
  };
  for (const std::string& file : files) {
    // On failure the message gives the file's index in the array.
    ASSERT_EQ(DrawGlyph(file, 1), TrianglePoints) << &file - files;
    EXPECT_STREQ(OpenFontProgram(file)->GetEncoding()['A'], "A");
  }
  // Salvage has its limits: a bare header line or the first 400 bytes alone are refused, not
  // opened as an empty font.
  EXPECT_EQ(DrawGlyph("%!PS-AdobeFont-1.0: no secret part", 0), "refused");
  EXPECT_EQ(DrawGlyph(whole.substr(0, 400), 0), "refused");
}

TEST(Type1, CopiesHaveNoSubroutines) {
  PFB::CPFB font;
  const std::string file =
      MakeType1({{"A", "0 500 hsbw 1 2 div 0 rmoveto 4 callsubr 0 1 2 3 4 0 rrcurveto 1 2 3 0 callsubr"}},
                {.subrs = {"0 7 rlineto return"}});
  ASSERT_TRUE(font.Read(ToFontData(file), true));
  CFF::CData copy;
  EXPECT_EQ(PFB::CType1CharStringCopier(&font).Copy(font.glyphs[1].program, copy), 0);
  // The division is worked out to 0.5, moves and curves take the short operators where a component
  // is 0, and the line of subroutine 4 stands in place of its call. The call of subroutine 0
  // becomes the callothersubr sequence inside it.
  EXPECT_EQ(ToString(copy.GetBytes()), AssembleType1("0 500 hsbw 0.5 hmoveto 7 vlineto 1 2 3 4 vhcurveto "
                                                     "1 2 3 3 0 callothersubr pop pop setcurrentpoint"));
}

TEST(Type1Generator, GoesOnAfterItsProgramWasTakenAway) {
  PFB::CType1CharStringGenerator generator;
  generator.MoveTo(5, 0);
  // Room is asked for in the middle of a program, so what was written before must survive it.
  generator.Reserve(5000);
  generator.EndChar();
  const CFF::CData first = generator.Detach();
  // Points are absolute, and the generator still stands at 5,0 after Detach: the step is 0,7,
  // hence 7 vlineto. A point set back to 0,0 would give a slanted line.
  generator.LineTo(5, 7);
  EXPECT_EQ(ToString(first.GetBytes()), AssembleType1("5 hmoveto endchar"));
  EXPECT_EQ(ToString(generator.Detach().GetBytes()), AssembleType1("7 vlineto"));
}

TEST(PFB, TheSharedCipherBeginsAnewInEachThread) {
  const auto inNewThread = [](std::string text, unsigned char (*step)(unsigned char)) {
    std::thread([&] { std::ranges::transform(text, text.begin(), step); }).join();
    return text;
  };
  // The key begins at 0, so the first letter stays "s"; from the second on, the key depends on the
  // bytes before. Decrypting in the same thread would go on with the key that encryption left.
  const std::string secret = inNewThread("some text", CFF::Encrypt);
  EXPECT_NE(secret, "some text");
  EXPECT_EQ(inNewThread(secret, CFF::Decrypt), "some text");
}

}  // namespace
