/*
 * Checks how fonts are read from dictionaries and made for a document: their class, names,
 * encoding, widths and glyphs, and how the cache shares them. Most tests write a few PDF objects
 * as text, open them in a CFontTestDocument and compare what the font answers with values worked
 * out by hand. The objects are numbered from 6 in the order of the list, so that references such
 * as 7 0 R in the texts depend on that order. The last tests start with a document without fonts
 * and create standard or installed ones in it.
 */
#include "font/installed/built_in_fonts.h"
#include "font/pdf/composite_font.h"
#include "font/pdf/font_cache.h"
#include "font/pdf/font_descriptor.h"
#include "font/pdf/font_test_tools.h"
#include "font/program/font_program.h"

namespace PDF {
namespace {

using testing::ElementsAre;
using testing::FieldsAre;

// Has the characters of Unicode, in 203 glyphs.
std::string MakeTrueTypeStream() { return MakeStream(ToString(GetBuiltInDingbatsFont())); }

// The types expected are 2 for TrueType outlines, 1 for Type 1, 0 for a Type 0 font without a
// usable descendant and -1 for Type 3. Object 7 is a TrueType program, 8 is junk that leaves the
// decision to the subtype, and 9 starts like a Type 1 program. The third case has both kinds of
// file, and /FontFile wins. In the last one the font is its own descendant, which must not lead to
// endless recursion.
TEST(Font, ClassFollowsTheEmbeddedProgramBeforeTheSubtype) {
  const std::pair<const char*, int> cases[] = {
      {"<</Subtype/Type1/FontDescriptor<</FontFile3 7 0 R>>>>", 2},
      {"<</Subtype/TrueType/FontDescriptor<</FontFile2 8 0 R>>>>", 2},
      {"<</Subtype/TrueType/FontDescriptor<</FontFile2 7 0 R/FontFile 9 0 R>>>>", 1},
      {"<</Subtype/Foo/BaseFont/Helvetica>>", 1},
      {"<</Subtype/Type3>>", -1},
      {"<</Subtype/Type0>>", 0},
      {"<</Subtype/Type1/DescendantFonts[<</Subtype/CIDFontType2>>]>>", 2},
      {"<</Subtype/Type0/DescendantFonts[6 0 R]>>", 0}};
  for (const auto& [font, type] : cases) {
    CFontTestDocument document({font, MakeTrueTypeStream(), MakeStream("junk"), MakeStream("%!PS-AdobeFont-1.0")});
    EXPECT_EQ(document.GetFont()->GetFontType(), type) << font;
  }
  // Neither the subtype nor a program, /BaseFont or /Encoding suggests a font here, so none is
  // made.
  EXPECT_EQ(CFontTestDocument({"<</Subtype/Foo>>"}).GetFont(), nullptr);
}

// Object 6 is looked up by its number; object 7 holds three direct dictionaries. The first two
// have equal entries and so share a font, and the third differs in /FirstChar.
TEST(Font, IsMadeOnceForEachDictionary) {
  CFontTestDocument document({"<</Subtype/Type1>>",
                              "[<</Subtype/Type1/FirstChar 1>> <</Subtype/Type1/FirstChar 1>> "
                              "<</Subtype/Type1/FirstChar 2>>]"});
  EXPECT_EQ(document.GetFont(), document.GetFont());
  const auto direct = [&](int index) { return CFont::Create(&document, document.GetObject(7)[index]); };
  EXPECT_EQ(direct(0), direct(1));
  EXPECT_NE(direct(0), direct(2));
}

// Fonts 6 and 7 have the same entries, and 8 differs in its encoding. Although all three refer to
// the program in object 10, font 8 gets a CFontProgram of its own.
TEST(Font, SharesItsProgramAndIsDroppedWithItWhenUnused) {
  const std::string font = "<</Subtype/TrueType/FontDescriptor 9 0 R/Encoding";
  CFontTestDocument document({font + "/WinAnsiEncoding>>", font + "/WinAnsiEncoding>>", font + "/MacRomanEncoding>>",
                              "<</FontFile2 10 0 R>>", MakeTrueTypeStream()});
  // This reference keeps font 6 alive when the cache is trimmed, and with it the descriptor and
  // the font file that it uses.
  const BSE::CObjectPtr<CFont> held = document.GetFont(6);
  ASSERT_NE(held->GetFontProgram(), nullptr);
  EXPECT_EQ(document.GetFont(7)->GetFontProgram(), held->GetFontProgram());
  EXPECT_NE(document.GetFont(8)->GetFontProgram(), held->GetFontProgram());
  CFontCache& cache = *CFontCache::Get(&document);
  // Trimming to nothing drops what is not in use. One entry of each kind is left, the ones that
  // the held font needs, and asking for object 6 again finds that font instead of making another.
  cache.Trim(0);
  for (auto kind : {CFontCache::Fonts, CFontCache::Descriptors, CFontCache::FontFiles})
    EXPECT_EQ(cache.GetCount(kind), 1u);
  EXPECT_EQ(document.GetFont(6), held);
}

// The base name loses its subset prefix and has its escapes resolved, while the PDF name keeps
// #20. Font 7 has no name at all. Font 8 falls back on /Name, whose byte 8E is é in
// MacRomanEncoding. The bytes of the last name are Shift-JIS, as the CMap of the font suggests.
TEST(Font, Names) {
  CFontTestDocument document({"<</Subtype/Type1/BaseFont/ABCDEF+Gill#20Sans>>", "<</Subtype/Type1>>",
                              "<</Subtype/Type1/Name/Caf#8E/Encoding/MacRomanEncoding>>",
                              MakeType0Font("/Encoding/90ms-RKSJ-H", "/BaseFont/#96#BE#92#A9")});
  EXPECT_EQ(document.GetFont(6)->GetBaseName().GetView(), "Gill Sans");
  EXPECT_EQ(document.GetFont(6)->GetPdfName(), "Gill#20Sans");
  EXPECT_STREQ(document.GetFont(7)->GetName(), "Unknown");
  EXPECT_EQ(document.GetFont(8)->GetBaseName().GetView(), "Café");
  EXPECT_EQ(document.GetFont(9)->GetBaseName().GetView(), "明朝");
}

// In /Flags, 4 stands for symbolic and 32 for nonsymbolic, so 36 claims both and counts as not
// symbolic. The first three cases have the same flags and differ by program and encoding: a
// Unicode character map overrules the flag, and so does MacRomanEncoding with a symbol map, but
// WinAnsiEncoding does not. Without a descriptor, the name or a named encoding decides, and an
// unknown name such as Foo counts as symbolic.
TEST(Font, IsSymbolic) {
  const std::pair<const char*, bool> cases[] = {
      {"/TrueType/Encoding/WinAnsiEncoding/FontDescriptor<</Flags 4/FontFile2 7 0 R>>", false},
      {"/TrueType/Encoding/WinAnsiEncoding/FontDescriptor<</Flags 4/FontFile2 8 0 R>>", true},
      {"/TrueType/Encoding/MacRomanEncoding/FontDescriptor<</Flags 4/FontFile2 8 0 R>>", false},
      {"/TrueType/FontDescriptor<</Flags 36>>", false},
      {"/TrueType/Encoding<<>>/FontDescriptor<</Flags 4>>", true},
      {"/Type1/BaseFont/Symbol/FontDescriptor<</Flags 2>>", false},
      {"/Type1/BaseFont/ABCDEF+Symbol/Encoding<<>>", true},
      {"/Type1/BaseFont/Arial", false},
      {"/Type1/BaseFont/Foo", true},
      {"/Type1/BaseFont/Foo/Encoding/WinAnsiEncoding", false}};
  // The same program with its character map for platform 3, encoding 1 declared as one for encoding 0.
  std::string symbolic = ToString(GetBuiltInDingbatsFont());
  // A record of the cmap table in big-endian order: platform 3, encoding 1 and the offset 0x1C.
  // The length is given because the zero bytes would otherwise end the string. The byte at record
  // + 3 is the low half of the encoding, so that clearing it turns 1 into 0.
  const std::string windows("\0\3\0\1\0\0\0\x1C", 8);
  const size_t record = symbolic.find(windows);
  ASSERT_NE(record, symbolic.npos);
  symbolic[record + 3] = 0;
  for (const auto& [entries, expected] : cases) {
    CFontTestDocument document(
        {std::string("<</Subtype") + entries + ">>", MakeTrueTypeStream(), MakeStream(symbolic)});
    EXPECT_EQ(document.GetFont()->IsSymbolic(), expected) << entries;
  }
}

// Encoding names that are not known fall back on the default of the font, as with /NULL and
// /Unheard. In [-1/a/b 255/c/d] the names fall on -1, 0, 255 and 256; the first and last are
// dropped, so that code 0 stays b and is not overwritten by d. In the Type 3 font with the unknown
// name mine, even A has no Unicode value. Object 7 names itself as its base encoding, which must
// not recurse without end.
TEST(SimpleFont, Encoding) {
  const struct {
    const char* entries;
    int code;
    const char* name;
    uint32_t unicode;
  } cases[] = {{"/Type1/BaseFont/Helvetica/Encoding/NULL", 0x27, "quoteright", 0x2019},
               {"/Type1/BaseFont/Symbol/Encoding/Unheard", 'a', "alpha", 0x3B1},
               {"/Type1/BaseFont/ZapfDingbats", 0x34, "a20", 0x2714},
               {"/TrueType/BaseFont/ABCDEF+Symbol", 'a', "alpha", 0x3B1},
               {"/TrueType/BaseFont/Tahoma/FontDescriptor<</Flags 4>>", 0xE9, "eacute", 0xE9},
               {"/Type1/BaseFont/Symbol/Encoding<</Differences[1/A]>>", 'a', "alpha", 0x3B1},
               {"/Type1/Encoding<</BaseEncoding/WinAnsiEncoding/Differences[255/a/b]>>", 0x80, "Euro", 0x20AC},
               {"/Type1/Encoding<</Differences[-1/a/b 255/c/d]>>", 0, "b", 'b'},
               {"/Type1/Encoding<</Differences[1/uni0416/mine]>>", 1, "uni0416", 0x416},
               {"/Type3/Encoding<</Differences[1/A/mine]>>", 1, "A", 0},
               {"/Type1/Encoding 7 0 R", 1, "B", 'B'}};
  for (const auto& c : cases) {
    CFontTestDocument document(
        {std::string("<</Subtype") + c.entries + ">>", "<</BaseEncoding 7 0 R/Differences[1/B]>>"});
    const CEncoding& encoding = *document.GetFont()->GetEncoding();
    EXPECT_STREQ(encoding.GetGlyphName(c.code), c.name) << c.entries;
    EXPECT_EQ(GetUnicodeCodePoint(encoding, c.code), c.unicode) << c.entries;
  }
}

// The base already has B at 66, its ASCII code. Looking it up by name or by character must
// nevertheless give 200, the code of the difference.
TEST(SimpleFont, EncodesByADifferenceBeforeTheBase) {
  CFontTestDocument document({"<</Subtype/Type1/Encoding<</Differences[200/B]>>>>"});
  EXPECT_EQ(document.GetFont()->GetEncoding()->GetCodeByGlyphName("B"), 200u);
  EXPECT_EQ(document.GetFont()->GetEncoding()->GetCode('B'), 200u);
}

// The columns are the widths of A, of C, of code 0 and of the space. Dingbats has no glyph named
// A, so its width 692 is found by the code in the built-in encoding. Flags 34 (serif, nonsymbolic)
// and 33 (fixed pitch, nonsymbolic) select the metrics for the unknown Foo fonts. With /FirstChar
// 65, C is the third entry: two widths are too few for it, and /LastChar 66 shuts it out, but a
// /LastChar of 0 lies before the first code and is ignored.
TEST(SimpleFont, Widths) {
  const struct {
    const char* entries;
    double ofA, ofC, ofNull, space;
  } cases[] = {{"/BaseFont/Helvetica", 667, 722, 278, 278},
               {"/BaseFont/ZapfDingbats/Encoding/WinAnsiEncoding", 692, 788, 278, 278},
               {"/BaseFont/Arial,BoldItalic", 722, 722, 278, 278},
               {"/BaseFont/Foo-Semibold/FontDescriptor<</Flags 34>>", 722, 722, 0, 250},
               {"/BaseFont/Foo/FontDescriptor<</Flags 33>>", 600, 600, 0, 600},
               {"/BaseFont/Helvetica/FirstChar 65/LastChar 70/Widths[500 600]/FontDescriptor<</MissingWidth 250>>", 500,
                250, 250, 250},
               {"/FirstChar 65/Widths[1 2 3]", 1, 3, 0, 278},
               {"/FirstChar 65/LastChar 0/Widths[1 2 3]", 1, 3, 0, 278},
               {"/FirstChar 65/LastChar 66/Widths[1 2 3]", 1, 0, 0, 278}};
  for (const auto& c : cases) {
    CFontTestDocument document({std::string("<</Subtype/Type1") + c.entries + ">>"});
    const CFont& font = *document.GetFont();
    EXPECT_THAT((std::array{font.GetWidth('A'), font.GetWidth('C'), font.GetWidth(0), font.GetSpaceWidth()}),
                ElementsAre(c.ofA, c.ofC, c.ofNull, c.space))
        << c.entries;
  }
}

// In /W, CID 15 and CIDs 19 to 30 override parts of the range 10 to 20, so the later entry wins.
// The second width after 65535 has no CID to go to, and the 40 at the end is incomplete; neither
// may do harm. CID 15 has no entry in /W2 and takes the default: height -950, half its width of
// 900 as x, and 900 as y.
TEST(CompositeFont, WidthsAndVerticalMetrics) {
  CFontTestDocument document({MakeType0Font("",
                                            "/DW 800/W[10 20 500 1[300 400] 15 15 900 19 30 700 65535[1 2] 40]"
                                            "/DW2[900 -950]/W2[1[-500 10 20 -600 30 40] 5 6 -700 50 60]")});
  const CFont& font = *document.GetFont();
  const std::pair<int, double> widths[] = {{0, 800}, {2, 400}, {14, 500}, {15, 900}, {18, 500}, {19, 700}, {40, 800}};
  for (const auto& [cid, width] : widths) {
    EXPECT_EQ(font.GetWidth(cid), width) << cid;
    EXPECT_EQ(font.GetWidths()[cid], width) << cid;
  }
  EXPECT_THAT(font.GetVerticalMetrics(2), FieldsAre(-600, 30, 40));
  EXPECT_THAT(font.GetVerticalMetrics(6), FieldsAre(-700, 50, 60));
  EXPECT_THAT(font.GetVerticalMetrics(15), FieldsAre(-950, 450, 900));

  CCIDFont& descendant = *dynamic_cast<const CType0Font&>(font).GetDescendant();
  // The new range cuts into 10 to 18, whose other CIDs keep 500. Since the width table was already
  // read above, this also checks that GetWidths does not go on giving the old values.
  descendant.AddWidthRange(14, 15, 100);
  descendant.AddVerticalRange(6, 7, {-1, 2, 3});
  EXPECT_THAT(std::span(font.GetWidths() + 13, 4), ElementsAre(500, 100, 100, 500));
  EXPECT_THAT(font.GetVerticalMetrics(6), FieldsAre(-1, 2, 3));
}

// The map holds two bytes for each CID, the high one first: 0, 0x7000 and 3. The second exceeds
// the 203 glyphs of the program and becomes 0, and the odd last byte is ignored. Without a map
// there is no table. The map of 200000 zero bytes would have 100000 entries but is cut at 65536,
// the number of CIDs.
TEST(CompositeFont, GlyphsOfCIDs) {
  const std::string program = "/FontDescriptor<</FontFile2 9 0 R>>";
  CFontTestDocument document({MakeType0Font("", program + "/CIDToGIDMap 10 0 R"), MakeType0Font("", program),
                              MakeType0Font("", program + "/CIDToGIDMap 11 0 R"), MakeTrueTypeStream(),
                              MakeStream("0000 7000 0003 00>", "/Filter/ASCIIHexDecode"),
                              MakeStream(std::string(200000, 0))});
  const CFont& mapped = *document.GetFont(6);
  EXPECT_THAT(std::vector(mapped.GetGlyphIndexTable(), mapped.GetGlyphIndexTable() + mapped.GetCodeCount()),
              ElementsAre(0, 0, 3));
  EXPECT_EQ(document.GetFont(7)->GetGlyphIndexTable(), nullptr);
  EXPECT_EQ(document.GetFont(8)->GetCodeCount(), 65536u);
}

// Identity-H says nothing about a character collection, so the Japan1 of the font applies. EUC-H
// belongs to Japan1 and overrules the Identity of the font. Both must therefore read CID 843 as
// the same kana.
TEST(CompositeFont, CollectionComesFromTheCMapOrElseFromTheFont) {
  CFontTestDocument document({MakeType0Font("/Encoding/Identity-H", "/CIDSystemInfo<</Ordering(Japan1)>>"),
                              MakeType0Font("/Encoding/EUC-H", "/CIDSystemInfo<</Ordering(Identity)>>")});
  for (int number : {6, 7}) EXPECT_EQ(GetText(*document.GetFont(number)->GetToUnicode(), 843), u"あ");
}

TEST(Type3Font, HandsOutEachProcedureFromItsStart) {
  const std::string lengthy(50000, ' ');
  CFontTestDocument document({"<</Subtype/Type3/FontMatrix[.01 0 0 .01 0 0]/CharProcs<</a 7 0 R/b 8 0 R>>>>",
                              MakeStream("0 0 d0"), MakeStream(lengthy)});
  const CFont& font = *document.GetFont();
  EXPECT_EQ(font.GetGlyphScale(), 0.01);
  // The second round would fail if the streams were left where the first had stopped reading. The
  // buffer of 8 bytes is larger than the 6 bytes of the first procedure, so its end is reached
  // too.
  for (int round = 0; round < 2; ++round) {
    unsigned char start[8];
    EXPECT_EQ(font.GetCharProc("a")->Read(start, sizeof(start)), 6u);
    EXPECT_EQ(ToString(FONT::CFontData::Read(font.GetCharProc("b"))), lengthy);
  }
  EXPECT_FALSE(font.GetCharProc("c"));
}

TEST(Type3Font, WithoutAMatrixHasTheUsualEm) {
  EXPECT_EQ(CFontTestDocument({"<</Subtype/Type3/FontMatrix[]>>"}).GetFont()->GetGlyphScale(), 0.001);
}

// The name is found regardless of case, and the default font is the same Helvetica with
// WinAnsiEncoding, where 0x80 is the Euro sign. Its dictionary has just four entries, as no widths
// or descriptor are written for this version.
TEST(DocumentFonts, StandardFontsAreMadeOnce) {
  CFontTestDocument document({});
  CFont* font = document.GetDefaultFont();
  EXPECT_EQ(document.CreateStandardFont(u"HELVETICA", "WinAnsiEncoding"), font);
  EXPECT_EQ(font->GetWidth(0x80), 556);
  EXPECT_EQ(font->GetObject()->GetSize(), 4);

  // PDFDocEncoding is not one of the names that /Encoding may have in a file, so each font needs
  // an object that describes it. The two must be equal in content.
  CFont* first = document.CreateStandardFont(u"Courier", "PDFDocEncoding");
  CFont* second = document.CreateStandardFont(u"Times-Roman", "PDFDocEncoding");
  EXPECT_STREQ(second->GetEncoding()->GetGlyphName(0x93), "fi");
  EXPECT_TRUE(first->Get("Encoding")->Equals(second->Get("Encoding")));
}

TEST(DocumentFonts, StandardFontsHaveMetricsFromVersionTwoOn) {
  CFontTestDocument document({});
  // The version must be raised before the font is created, since it decides which entries are
  // written. The widths start at code 32, so that of A is at index 33.
  document.RequirePdfVersion(2, 0);
  const CObjectPtr font = document.CreateStandardFont(u"Arial,Bold", "WinAnsiEncoding")->GetObject();
  EXPECT_EQ(font["FirstChar"]->GetIntegerValue(), 32);
  EXPECT_EQ(font["Widths"]['A' - 32]->GetRealValue(), 722);
  EXPECT_EQ(font["FontDescriptor"]["FontWeight"]->GetIntegerValue(), 700);
}

// LiberationSans must be found among the installed fonts, or the test stops at the first
// assertion. A name that is not found gives null instead of a substitute.
TEST(DocumentFonts, InstalledFontsHaveTheMetricsOfTheirProgram) {
  CFontTestDocument document({});
  EXPECT_EQ(document.CreateInstalledFont(u"NoSuchFont", "Identity-H"), nullptr);
  const CFont* simple = document.CreateInstalledFont(u"LiberationSans", "MacRomanEncoding");
  ASSERT_NE(simple, nullptr);
  EXPECT_EQ(simple->GetWidth(0x8E), 556);  // é
  const CFont* composite = document.CreateInstalledFont(u"LiberationSans", "Identity-H");
  ASSERT_NE(composite, nullptr);
  EXPECT_STREQ(composite->Get("BaseFont")->GetName(), "LiberationSans-Identity-H");
  // With Identity-H a code says nothing about its character, so the code for W is looked up
  // through the Unicode map first.
  EXPECT_EQ(composite->GetWidth(composite->GetToUnicode()->GetCode('W')), 944);
  const CFont* builtIn = document.CreateInstalledFont(u"BuiltInNotoSans", "Identity-H");
  ASSERT_NE(builtIn, nullptr);
  EXPECT_STREQ(builtIn->Get("DescendantFonts")[0]["BaseFont"]->GetName(), "BuiltInNotoSans");
}

}  // namespace
}  // namespace PDF
