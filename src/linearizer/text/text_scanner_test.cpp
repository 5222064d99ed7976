/*
 * Runs the scanner over small documents built in memory, and over plain buffers, and compares the
 * words with their places. Most tests write the result as one string by way of ScanWords, so a
 * wrong position, a lost word or a missing "!" shows as a difference. Expected positions follow
 * from the glyph widths, spacings and matrices in the content. Other tests feed content that nests
 * or multiplies without end, and expect the scan to stop by itself.
 */
#include "linearizer/text/text_scanner.h"

#include <gmock/gmock.h>

#include "linearizer/pages/pdf_input.h"
#include "sample_pdf.h"
#include "small_stack.h"

namespace {

// Each word as text@x,y and, unless it is 0, its angle. The font F is Courier, whose glyphs at size 10 are 6 wide.
// The forms are the objects from 8 on, the first of which the page calls X. A "!" tells that something was left out.
std::string ScanWords(const std::string& content, std::vector<std::string> forms = {}) {
  // The two fonts go in front as objects 6 and 7, which is why the forms begin at 8.
  forms.insert(forms.begin(), {"<</BaseFont/Courier>>", "<</BaseFont/Helvetica>>"});
  PDFInput input;
  EXPECT_TRUE(input.OpenFromMemory(
      MakePages(1, "0 0 9 9", "/F 10 Tf " + content, "/Font<</F 6 0 R>>/XObject<</X 8 0 R>>", "", forms)));
  PDTextScanner scanner(*input.GetPage(0));
  std::ostringstream words;
  // Emptying the cache after each word checks that the scanner keeps hold of what it still needs.
  for (PDTextWord word; scanner.GetNextWord(word); input.PurgeCache(false)) {
    words << (words.tellp() ? " " : "") << PDText(word) << '@' << word.matrix.e << ',' << word.matrix.f;
    if (word.angle) words << '/' << word.angle;
  }
  return words.str() + (scanner.IsComplete() ? "" : "!");
}

// In the second case -100 moves a to 1, and it ends at 7. The -600 adds 6, which splits the word,
// so b starts at 13; the -200 adds 2, which doesn't. In the fourth, "c " takes 6 + 1 and 6 + 1 +
// 2, so d is at 5 + 16 = 21.
TEST(PDTextScanner, PlacesWords) {
  const std::pair<std::string, std::string> cases[] = {
      {"BT 100 700 Td (ab) Tj <63> Tj ET BT (d) Tj ET", "ab@100,700 c@112,700 d@0,0"},
      {"[-100 (a) -600 (b) -200 (c) /odd] TJ (d) Tj", "a@1,0 bc@13,0 d@27,0"},
      {"50 Tz [(a) -600 (b)] TJ", "a@0,0 b@6,0"},
      {"5 -12 TD (a) ' T* (b) Tj 3 TL 2 1 (c ) \" (d) Tj", "a@5,-24 b@5,-36 c @5,-39 d@21,-39"},
      {"0 1 -1 0 5 5 Tm (a) Tj (b) Tj 0 -1 1 0 0 0 Tm (c) Tj", "a@5,5/90 b@5,11/90 c@0,0/270"},
      {"-1 0 0 -1 1 1 Tm (a) Tj 1 1 -1 1 0 0 Tm (b) Tj 1 -1 1 1 0 0 Tm (c) Tj", "a@1,1/180 b@0,0/45 c@0,0/315"},
      {"Q q 2 0 0 2 1 1 cm 1 0 0 1 3 3 cm 4 Tc (a) Tj (b) Tj Q BT (c) Tj (d) Tj", "a@7,7 b@27,7 c@0,0 d@6,0"},
      {"/Missing 1 Tf (a) Tj (b) Tj cm Tj", "a@0,0 b@0,0 @0,0/90"},
      {"(a) Tj \\ (b) Tj", "a@0,0"},
  };
  for (const auto& [content, words] : cases) EXPECT_EQ(ScanWords(content), words) << content;
  // Each step is 6 + 14 = 20, so the last two of 150 words are at 148 * 20 and 149 * 20.
  EXPECT_THAT(ScanWords("[" + Repeated("(a) -1400", 150) + "] TJ"), testing::EndsWith("a@2960,0 a@2980,0"));
}

TEST(PDTextScanner, DescribesAWord) {
  const std::string content = "2 0 0 3 0 0 cm /Any 12 Tf 1 Tc (a b) Tj";
  PDTextScanner scanner(content.data(), content.size());
  PDTextWord word;
  ASSERT_TRUE(scanner.GetNextWord(word));
  // The size follows the vertical scale, 12 * 3, and the width the horizontal one. The space, 12 *
  // 0.278, is not scaled.
  EXPECT_NEAR(word.size, 36, 1e-4);
  EXPECT_NEAR(word.spaceWidth, 3.336, 1e-4);
  // The character spacing counts twice for three characters, as the one behind the last is not
  // part of the word.
  EXPECT_NEAR(word.width, 2 * (12 * (0.556 + 0.278 + 0.556) + 2), 1e-9);
  EXPECT_EQ(PDTextWord(word).GlyphEnd(2), word.width);
  EXPECT_FALSE(scanner.GetNextWord(word));
}

TEST(PDTextScanner, KeepsFormsToThemselves) {
  // The form's "Q" must not undo the page's state, nor may its "9 Tc" and open "q" reach the page:
  // b is at 1 + 2 * 6, d at 6.
  EXPECT_EQ(ScanWords("/X Do/X Do BT (c) Tj (d) Tj", {MakeStream("Q BT (a) Tj (b) Tj 9 Tc q", "/Matrix[2 0 0 2 1 1]")}),
            "a@1,1 b@13,1 a@1,1 b@13,1 c@0,0 d@6,0");
  // The first i has the page's Courier and is 6 wide. Then F means Helvetica, whose i is 2.22
  // wide, so b is at 8.22. The page's own F is back for d.
  EXPECT_EQ(ScanWords("/X Do BT (i) Tj (d) Tj",
                      {MakeStream("(i) Tj /F 10 Tf (i) Tj (b) Tj 5 0 0 5 0 0 cm", "/Resources<</Font<</F 7 0 R>>>>")}),
            "i@0,0 i@6,0 b@8.22,0 i@0,0 d@6,0");
  // An image, a form that can't be decoded and a missing object draw nothing, and the matrix of
  // the second must not move b.
  for (const char* entries : {"/Subtype/Image", "/Filter/Odd/Matrix[1 0 0 1 5 5]"})
    EXPECT_EQ(ScanWords("/X Do /Y Do (b) Tj", {MakeStream("(a) Tj", entries)}), "b@0,0");
}

TEST(PDTextScanner, FindsTheEndOfInlineImages) {
  // The false ends are an "EI" without a blank behind it, one before a Tj, one before an unknown
  // word, and one ahead of the "~>".
  for (const char* image : {"/W 1 ID (xEIx EI Q", "ID a EI (x) Tj EI 5 x EI\n0.5 g", "/F[/A85] ID a EI Q ~>\nEI"})
    EXPECT_EQ(ScanWords("BI " + std::string(image) + " (a) Tj"), "a@0,0") << image;

  // Blanks are dropped from the data, 5000 bytes are too many to keep, an array is one token with
  // 2 operands, and the last "]" ends the reading.
  const std::string content = "BI /W 1 ID a b\nc EI Q BI ID " + std::string(5000, 'x') + " EI q [-.5 [(a) 1]] ]";
  PDText_BufInput input(content);
  PDScan scan(input, false);
  PDOperandStack reader(scan);
  std::string tokens;
  while (const PDStreamTokenPtr token = reader.ReadToken())
    tokens += token->text + "|" + std::string(token->operands.size(), '#');
  EXPECT_EQ(tokens, "abc|EI|Q||EI|q||##");
}

// Forms of which each calls the next X.
std::vector<std::string> MakeFormChain(int length, const std::string& content) {
  std::vector<std::string> forms;
  // Form i is object 8 + i, so its X is 9 + i. The X of the last form points just behind the
  // chain.
  for (int i = 0; i < length; ++i)
    forms.push_back(MakeStream(content, "/Resources<</XObject<</X" + Reference(9 + i) + ">>>>"));
  return forms;
}

TEST(PDTextScanner, GivesUpOnFormsThatMultiply) {
  // With each of 60 forms drawing the next one twice, a full scan would take about 2 to the power
  // of 60 drawings. No form draws itself, so the work limit has to stop this.
  BSE::CWorkLimit::SetSeconds(0.01);
  for (const char* form : {"/X Do /X Do", "(a) Tj /X Do /X Do"})
    EXPECT_THAT(ScanWords("/X Do BT (b) Tj", MakeFormChain(60, form)), testing::EndsWith("b@0,0!"));
  // The setting is shared, so later tests need the usual one back.
  BSE::CWorkLimit::SetSeconds(BSE::CWorkLimit::UsualSeconds);
}

TEST(PDTextScanner, EndsOnHostileContent) {
  // A small stack shows whether recursion is really bounded, for forms as well as for arrays and
  // images.
  RunOnSmallStack([&] {
    EXPECT_EQ(ScanWords("/X Do (b) Tj", {MakeStream("/X Do /X Do")}), "b@0,0!");
    EXPECT_EQ(ScanWords("/X Do (b) Tj", MakeFormChain(1000, "/X Do")), "b@0,0!");
    for (const char* opener : {"[", "BI "}) EXPECT_EQ(ScanWords("(a) Tj " + Repeated(opener, 200'000)), "a@0,0!");
    // Each "EI" is a possible end that has to be looked into and refused. The image then takes up
    // all the content, and nothing counts as left out.
    EXPECT_EQ(ScanWords("BI ID " + Repeated("EI (", 200'000)), "");
  });
}

TEST(PDTextScanner, LooksUpResources) {
  PDFInput input;
  ASSERT_TRUE(input.OpenFromMemory(MakePages(1, "0 0 9 9", "", "/Font 6 0 R/ColorSpace<</A 7 0 R/B/DeviceRGB>>", "",
                                             {"<</F 9 0 R>>", "[/Pattern]"})));
  PDTextScanner scanner(*input.GetPage(0));
  EXPECT_NE(scanner.GetColorSpace("A"), nullptr);
  EXPECT_EQ(scanner.GetColorSpace("/B"), nullptr);
  // The number comes from the reference itself; the font is not loaded.
  EXPECT_EQ(PDTextScanner::GetFontObjectNumber(*input.GetPage(0), "F"), 9);
  EXPECT_STREQ(PDTextScanner::GetGlyphName(173), "notequal");
}

}  // namespace
