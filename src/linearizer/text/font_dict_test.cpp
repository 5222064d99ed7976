/*
 * Builds small PDF documents in memory and checks the font records made from them: their widths,
 * identity, decoding and encoding. PDSampleFont holds the input together with its dictionary, and
 * its arrow fetches the record through GetFont, which makes it on the first use. Standard fonts
 * and the measuring of text are tested without a document.
 */
#include "linearizer/text/font_dict.h"

#include <gmock/gmock.h>

#include "linearizer/pages/pdf_input.h"
#include "linearizer/text/ascii_font.h"
#include "linearizer/text/standard_font.h"
#include "linearizer/text/text_state.h"
#include "sample_pdf.h"

using namespace std::string_literals;

namespace {

// A font as object 6, and what it refers to from 7 on.
struct PDSampleFont {
  explicit PDSampleFont(const std::string& entries, std::vector<std::string> more = {}) {
    more.insert(more.begin(), "<</Type/Font" + entries + ">>");
    EXPECT_TRUE(input.OpenFromMemory(MakePages(1, "0 0 9 9", "", "", "", more)));
  }
  PDFontData* operator->() { return fonts.GetFont(&input, 6); }

  PDFInput input;
  PDFontDict fonts;
};

TEST(PDFontDict, FindsTheWidthsOfEachKindOfFont) {
  const std::string listed = "/FirstChar 65/Widths[600 0 -5 700000 7 0 R]";
  // Both forms of W occur: 1 and 2 get 500 and 600 from a list, 10 to 20 share 700, and the list
  // for 30 and 31 is object 8. Other codes get the 90 of DW.
  const std::string composite = "/Encoding/Identity-H/DescendantFonts[<</DW 90/W[1[500 600]10 20 700 30 8 0 R]>>]";
  const struct {
    std::string entries;
    std::map<int, int> widths;
  } cases[] = {
      {listed, {{64, 250}, {65, 600}, {66, 250}, {67, 250}, {68, 500000}, {69, 12}, {256, 0}}},
      {listed + "/LastChar 65/FontMatrix[.01 0 0 .01 0 0]", {{65, 600}, {68, 250}}},
      {listed + "/Subtype/Type3/FontMatrix[.5 0 0 .5 0 0]", {{69, 6250}}},
      {"/FirstChar -1/LastChar 9999/Widths[" + Repeated("5 ", 999) + "]", {{0, 5}, {255, 5}}},
      {"/BaseFont/CourierNew/Widths 99 0 R", {{65, 600}}},
      {"", {{65, 450}}},
      {"/BaseFont/Helvetica/Encoding/Identity-H", {{0, 750}, {32, 278}, {128, 750}}},
      {"/BaseFont/Helvetica/Encoding<</Differences[1/Adieresis 256/A]>>", {{1, 667}, {97, 556}}},
      {"/BaseFont/Helvetica-Oblique", {{32, 275}, {48, 550}, {65, 660}}},
      {"/BaseFont/Times-Roman/Encoding/MacRomanEncoding", {{0x8E, 444}}},
      {"/BaseFont/Courier-Bold", {{0, 600}, {65, 600}}},
      {"/BaseFont/Courier-BoldOblique", {{65, 610}}},
      {"/BaseFont/Symbol", {{97, 631}, {180, 549}}},
      {"/BaseFont/ZapfDingbats", {{48, 911}, {65, 692}}},
      {composite, {{0, 90}, {1, 500}, {2, 600}, {3, 90}, {15, 700}, {21, 90}, {31, 2}}},
  };
  for (const auto& [entries, widths] : cases) {
    // Object 7 is the last of the listed widths, cut to 12 when stored.
    PDSampleFont font(entries, {"12.5", "[1 2]"});
    for (auto [code, width] : widths) EXPECT_EQ(font->GetWidth(code), width) << entries << ": " << code;
  }
}

TEST(PDFontDict, KeepsOneRecordForEachObject) {
  PDSampleFont font("/BaseFont/My#20Bold/FontDescriptor 7 0 R", {"<</Flags 64>>"});
  // The name says bold but nothing of a slant, so italic must come from the flags. The arrow also
  // makes the record that FindFont looks for next.
  EXPECT_TRUE(font->IsBold() && font->IsItalic());
  EXPECT_EQ(font.fonts.FindFont("/My Bold"), font.fonts.GetFont(&font.input, 6));
  EXPECT_EQ(font.fonts.GetFont(&font.input, 99), nullptr);
  EXPECT_EQ(font.fonts.GetStandardFont("Arial"), nullptr);
  // One letter stands for itself, G65 is decimal and not 0x65, gAB is hexadecimal, and longer
  // names go to the table. A name without its slash gives 0.
  const std::pair<const char*, int> names[] = {{"/A", 65},       {"/a12", 12},   {"/G65", 65}, {"/gAB", 171},
                                               {"/xC0", 192},    {"/Alpha", 65}, {"/fl", 19},  {"/ff", 23},
                                               {"/Aacute", 193}, {"/zzz", 0},    {"Alpha", 0}, {"", 0}};
  for (auto [name, code] : names) EXPECT_EQ(font.fonts.GetGlyphCode(name), code) << name;
}

TEST(PDFontData, DecodesThroughToUnicodeAndThenTheEncoding) {
  PDSampleFont font("/FirstChar 1/Widths[500 600]/Encoding<</Differences[1/A/B]>>/ToUnicode 7 0 R",
                    {MakeStream("1 beginbfchar <01> <00660069> endbfchar")});
  const PDTextSpacing state = {.fontSize = 10, .charSpacing = 1, .wordSpacing = 2, .horizontalScaling = 50};
  PDText run;
  font->Decode("\1\2 ", run, &state);
  EXPECT_EQ(run, "\0f\0i\0B\0 "s);
  // Code 1 yields two units, and its advance of 500 / 1000 * 10 * 0.5 = 2.5 lies on the second.
  // Spacing is scaled too: 1 * 0.5 behind B, and (1 + 2) * 0.5 behind the space.
  EXPECT_THAT((std::vector{run.WidthOfFirst(1), run.WidthAt(1), run.WidthAt(2), run.SpacingAt(2), run.SpacingAt(3)}),
              testing::ElementsAre(0, 2.5, 3, 0.5, 1.5));

  PDStandardFont::Find("/Helvetica")->Decode("-", run, nullptr, &PDEncoding::Symbol());
  EXPECT_EQ(run.TotalWidth(), 0.584);  // as the plus
}

TEST(PDFontData, EncodesText) {
  auto encode = [](auto&& font, PDString text) {
    font->EncodeText(text);
    return text;
  };
  EXPECT_EQ(encode(PDSampleFont("/BaseFont/Helvetica/Encoding/MacRomanEncoding"), "a\xE9"), "a\x8E");
  const std::string map = MakeStream("2 beginbfchar <0041> <0041> <8150> <20AC> endbfchar");
  // 0041 shrinks to one byte, 0080 counts as the WinAnsi Euro and becomes the code 8150, and 0085,
  // which the map lacks, passes unchanged.
  EXPECT_EQ(encode(PDSampleFont("/Encoding/90ms-RKSJ-H/ToUnicode 7 0 R", {map}), "\0A\0\x80\0\x85"s),
            "A\x81\x50\0\x85"s);
  PDAsciiFont mapped;
  // The map leads from codes to characters, so encoding goes through it backwards: character 1 is
  // found at code 2. The z lies outside the map and stays.
  mapped.SetCodeMap(0, "\0\3\1\2"s);
  EXPECT_EQ(encode(&mapped, "\1\2\3z"), "\2\3\1z");
}

TEST(PDTextState, MeasuresText) {
  PDTextState state;
  state.fontSize = 10;
  state.charSpacing = 1;
  state.wordSpacing = 2;
  std::vector<float> ends, widths;
  // Four glyphs of 6, three character spacings and two word spacings make 24 + 3 + 4 = 31. The
  // ends leave out the spacing behind their glyph; the widths include it, except for the last.
  EXPECT_DOUBLE_EQ(state.MeasureText("a b ", *PDStandardFont::Find("Courier"), &ends, &widths), 31);
  EXPECT_THAT(ends, testing::ElementsAre(6, 13, 22, 29));
  EXPECT_THAT(widths, testing::ElementsAre(7, 9, 7, 6));
}

}  // namespace
