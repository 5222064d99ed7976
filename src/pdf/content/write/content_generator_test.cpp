/*
 * Draws small pages through the content generator and the graphics resources, and compares the
 * operators that come out with literal strings. A test hands a drawing function to
 * SWriting::Write, which runs it on a writer over a memory stream, closes the writer and passes
 * the bytes through ToLine. ExpectContents does this on a fresh page for each case, so no state
 * leaks from one to the next. Some tests also look at the tracked text matrix, the resources of
 * the page or the recorded errors.
 */
#include <gmock/gmock.h>

#include <numbers>
#include <regex>

#include "font/pdf/font.h"
#include "pdf/color/color_space.h"
#include "pdf/content/read/content_errors.h"
#include "pdf/content/read/content_test_tools.h"
#include "pdf/content/write/content_generator_ex.h"
#include "pdf/content/write/graphics_path.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"

namespace PDF {
namespace {

using CWriter = CContentGeneratorEx;

// On one line, and resource names without their numbers.
std::string ToLine(BSE::IStream& content) {
  content.Rewind();
  std::string text = BSE::ReadAll(content);
  std::ranges::replace(text, '\n', ' ');
  // Turns /GS12 into /GS, so the expected strings do not depend on how resources are numbered. A
  // name without digits, such as /Wide, stays whole. The second alternative has no group and so
  // removes the last blank.
  return std::regex_replace(text, std::regex("(/[A-Z]+h?)[0-9]+| $"), "$1");
}

// The two objects are the fonts that UseFont fetches by the numbers 6 and 7: a simple one, and a
// composite one that writes vertically. Wide is the first ExtGState, ahead of those that a writer
// adds.
struct SWriting : STestPage {
  explicit SWriting(int version = 0)
      : STestPage("/ExtGState<</Wide<</LW 5>>>>",
                  {"<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding>>",
                   "<</Type/Font/Subtype/Type0/Encoding/Identity-V/DescendantFonts[<</Subtype/CIDFontType2>>]>>"}) {
    if (version) document.SetVersion(version);
  }

  template <class Draw>
  std::string Write(Draw draw) {
    const CStreamPtr content = new BSE::CMemoryStream;
    CWriter writer(&document, &resources, content);
    draw(writer);
    // Close has to come before the stream is read, since it ends what is still open: the final n
    // or ET in many expected strings comes from it.
    EXPECT_TRUE(writer.Close());
    return ToLine(*content);
  }
};

// Setters alone write nothing. Painting the box is what brings the pending state into the stream.
void Box(CWriter& w) {
  w.Rectangle(0, 0, 1, 1);
  w.Fill();
}

void UseFont(CWriter& w, int number = 6) {
  w.SetFont(CFont::Create(w.GetDocument(), w.GetDocument()->GetFile()->GetObject(number)));
  // At size 10 a Courier glyph of 600 units is 6 wide, which the distances expected below build
  // on.
  w.SetFontSize(10);
}

COperand Operand(EToken kind, const char* text = nullptr) {
  COperand operand{kind, uint32_t(BSE::StrLen(text)), 0, {}};
  operand.text = text;
  return operand;
}
COperand Number(double value) { return {TokReal, 0, value, {}}; }

struct SCase {
  const char* content;
  // A plain function pointer, so the lambdas of the cases cannot capture anything.
  void (*draw)(CWriter&);
};

void ExpectContents(std::initializer_list<SCase> cases) {
  for (const SCase& c : cases) EXPECT_EQ(SWriting().Write(c.draw), c.content);
}

// clang-format off
TEST(ContentGenerator, WritesPathsInTheirShortestForm) {
  // The shorter curve operators depend on the current point: v needs the first control point
  // there, y needs the second one at the end point. After a close the current point is the start
  // of the subpath again, here 1 1, so a curve with control point 5 5 needs the full c.
  ExpectContents({
    {"10 20 m 30.5 20 l s", [](CWriter& w) { w.MoveTo(10, 20); w.LineTo(30.5, 20); w.ClosePath(); w.Stroke(); }},
    {"0 0 m h W f", [](CWriter& w) { w.MoveTo(0, 0); w.ClosePath(); w.Clip(); w.Fill(); }},
    {"0 0 m b*", [](CWriter& w) { w.SetFillEvenOdd(true); w.MoveTo(0, 0); w.ClosePath(); w.FillStroke(); }},
    {"0 0 9 5 re W* n", [](CWriter& w) { w.Rectangle(0, 0, 9, 5); w.SetClipEvenOdd(true); w.Clip(); }},
    {"1 1 m 2 2 3 3 v 4 4 5 5 y n", [](CWriter& w) { w.MoveTo(1, 1); w.CurveTo(1, 1, 2, 2, 3, 3); w.CurveTo(4, 4, 5, 5, 5, 5); }},
    // A close and a rectangle move the current point.
    {"1 1 m 5 5 l h 5 5 6 7 8 9 c n", [](CWriter& w) { w.MoveTo(1, 1); w.LineTo(5, 5); w.ClosePath(); w.CurveTo(5, 5, 6, 7, 8, 9); }},
    {"2 2 1 1 re 0 0 6 7 8 9 c n", [](CWriter& w) { w.Rectangle(2, 2, 1, 1); w.CurveTo(0, 0, 6, 7, 8, 9); }},
    {"", [](CWriter& w) { EXPECT_FALSE(w.LineTo(1, 1) || w.ClosePath() || w.Clip() || w.Fill()); }},
    {"0.123 g 3.14159 1234567 m n", [](CWriter& w) { w.precision = 6; w.SetFillColor({0.123456}); w.MoveTo(std::numbers::pi, 1234567.1); }},
    {"0.3333333 g 0.333333333333 0 m n", [](CWriter& w) { w.SetFillColor({1 / 3.}); w.MoveTo(1 / 3., 0); }},
    {"/T BMC /T /P BDC EMC", [](CWriter& w) { w.BeginMarkedContent("T"); w.BeginMarkedContent("T", MakeName("P")); w.EndMarkedContent(); }},
  });
}

TEST(ContentGenerator, WritesOnlyTheStateThatDiffers) {
  ExpectContents({
    {"2 w [3 2 ] 0 d 0 0 1 1 re f 0 0 1 1 re f", [](CWriter& w) { const double dash[] = {3, 2};
        // The second round requests the same values, so just the box is written again.
        for (int i = 0; i < 2; ++i) { w.SetLineWidth(2); w.SetDash(dash, 2, 0); Box(w); } }},
    {"2 0 0 2 2 0 cm 0 0 1 1 re f", [](CWriter& w) { w.ConcatMatrix({2, 0, 0, 2, 0, 0}); w.ConcatMatrix({1, 0, 0, 1, 1, 0}); Box(w);
        // The shift by 1 happens in doubled space and becomes 2 in the joined matrix. Nothing is
        // painted after the last matrix, so it does not appear.
        w.ConcatMatrix({2, 0, 0, 2, 0, 0}); }},
    {"q 3 w 0 0 1 1 re f Q 0 0 1 1 re f", [](CWriter& w) { w.Save(); w.SetLineWidth(3); Box(w); w.ConcatMatrix({2, 0, 0, 2, 0, 0});
        // The matrix was still pending at Restore and is dropped with the saved state. Q also
        // brings back the old line width, so no w follows.
        w.Restore(); Box(w); }},
    {"/Pattern cs /P scn 0 0 1 1 re f /P scn 0 0 1 1 re f", [](CWriter& w) {
        w.SetFillColorSpace(w.GetDocument()->GetStandardColorSpace(DOC::Pattern));
        // Each round makes a new pattern object, hence a second scn, while the colour space is
        // selected once.
        for (int i = 0; i < 2; ++i) { w.SetFillColor({}, MakeDictionary()); Box(w); } }},
    {"1 w 0 0 1 1 re f", [](CWriter& w) { w.InvalidateGraphicsState(false); w.SetLineWidth(1); Box(w); }},
    // What an ExtGState sets replaces earlier requests, and later ones are written even if they were once in force.
    {"/Wide gs 0 0 1 1 re f 1 w 0 0 1 1 re f", [](CWriter& w) { w.SetLineWidth(2); w.SetExtGState("Wide"); Box(w); w.SetLineWidth(1); Box(w); }},
    {"0 0 1 1 re W n 2 w q 5 0 0 6 3 4 cm /X Do Q", [](CWriter& w) { w.Rectangle(0, 0, 1, 1); w.Clip(); w.SetLineWidth(2);
        // Position and size become the matrix 5 0 0 6 3 4 between q and Q. The line width is
        // written before the q and so outlasts the Q.
        w.DrawXObject(MakeDictionary(), 3, 4, 5, 6); }},
  });
}

TEST(ContentGenerator, KeepsTrackOfTheTextPosition) {
  ExpectContents({
    {"/F 10 Tf BT 100 700 Td (a) Tj 0 -14 TD (a) Tj T* (a) Tj 0 0 Td (a) Tj ET", [](CWriter& w) { UseFont(w);
        // From 700 to 686 is 14 down, which TD also stores as leading; the next 14 need just T*.
        // The last position is the start of the current line, reached by "0 0 Td".
        for (int y : {700, 686, 672, 672}) { w.SetTextPosition(100, y); w.ShowText(u"a"); } }},
    {"/F 10 Tf BT 0 2 -2 0 0 0 Tm (a) Tj 3 4 Td (b) Tj ET", [](CWriter& w) { UseFont(w); w.SetTextMatrix({0, 2, -2, 0, 0, 0});
        w.ShowString("a"); w.MoveText(3, 4); w.ShowString("b"); }},
    // A matrix ends the text object; the line goes on in the next one.
    {"/F 10 Tf BT (a) Tj ET 2 0 0 2 0 0 cm BT 1 0 0 1 6 0 Tm (b) Tj (c) Tj -6 -9 Td (d) Tj ET", [](CWriter& w) { UseFont(w); w.ShowString("a");
        // The a ends at 6, where the new text object goes on. Its Tm also moves the written start
        // of the line to 6, so getting back to 0 takes -6.
        w.ConcatMatrix({2, 0, 0, 2, 0, 0}); w.ShowString("b"); w.ShowString("c"); w.MoveText(0, -9); w.ShowString("d"); }},
    {"/F 10 Tf BT [<>5(a)0(b)1<>2] TJ ET", [](CWriter& w) { UseFont(w);
        const COperand parts[] = {Number(5), Operand(TokString, "a"), Operand(TokString, "b"), Number(1), Number(2)};
        // Two glyphs of 6 make 12, and the numbers 5 + 1 + 2 take away 8 thousandths of size 10,
        // which is 0.08.
        w.ShowStrings(parts, 5); EXPECT_NEAR(w.GetState().textMatrix.e, 11.92, 1e-9); }},
    {"/F 10 Tf BT <418095> Tj ET", [](CWriter& w) { UseFont(w); EXPECT_FALSE(w.ShowText(u"A€Ж")); }},
    // Distances are kept in sum, although each is rounded.
    {"/F 10 Tf BT [(ab)-100(c)-101(d)100] TJ ET", [](CWriter& w) { UseFont(w); const double widths[] = {6, 7.004, 7.004, 5};
        // After b, 12 is reached and 13.004 wanted: -100.4 rounds to -100, which leads to 13.
        // After c, 19 against 20.008 gives -101 and 20.01. After d, 26.01 against 25.008 gives 100
        // and 25.01.
        w.ShowText(u"abcd", widths); EXPECT_NEAR(w.GetState().textMatrix.e, 25.01, 1e-9); }},
    {"/F 10 Tf BT <01020304> Tj ET", [](CWriter& w) { UseFont(w, 7); w.ShowText(u"\u0102\u0304", nullptr, -1, false);
        // Each two-byte code moves down by one em of 10, hence -20.
        EXPECT_EQ(w.GetState().textMatrix.f, -20); }},
    {"", [](CWriter& w) { UseFont(w); w.SetCharSpacing(1); w.SetWordSpacing(2); w.SetHorizontalScaling(0.5);
        // Each character is 6 wide plus 1, the blank has 2 more, and all is halved: 3.5 + 4.5 +
        // 3.5 = 11.5.
        EXPECT_DOUBLE_EQ(w.GetTextWidth(u"a b"), 11.5); }},
  });
}
// clang-format on

TEST(ContentGenerator, SoftMaskStaysInItsSpace) {
  SWriting page;
  const CObjectPtr mask = MakeDictionary({{"S", MakeName("Alpha")}});
  const BSE::CMatrix twice(2, 0, 0, 2, 0, 0);
  const std::string content = page.Write([&](CWriter& w) {
    w.SetSoftMask(mask, twice);
    Box(w);
    // Same mask and same space, so the second gs carries just the new alpha. The third request
    // below leaves out the space, which makes it a different one and names the mask again.
    w.SetSoftMask(mask, twice);
    w.SetFillAlpha(0.5);
    Box(w);
    w.SetSoftMask(mask);
    Box(w);
  });
  EXPECT_EQ(content, "0.5 0 0 0.5 0 0 cm /GS gs 2 0 0 2 0 0 cm 0 0 1 1 re f /GS gs 0 0 1 1 re f /GS gs 0 0 1 1 re f");
  const CObjectPtr states = page.resources["ExtGState"];
  std::vector<bool> hasMask;
  // Starts at 1 to pass over Wide, which the page had from the beginning.
  for (int i = 1; i < states->GetSize(); ++i) hasMask.push_back(states->GetValue(i)["SMask"]);
  EXPECT_THAT(hasMask, testing::ElementsAre(true, false, true));
}

TEST(ContentGenerator, ClampsTextMatricesForPdfA) {
  SWriting page(CConformance::FromKey("pdfa-1b"));
  page.errors.SetThreshold(0);
  const std::string content = page.Write([](CWriter& w) {
    w.SetTextPosition(40000, 0);
    w.ShowString("a");
  });
  // A move by 40000 is beyond the limit of 32767, so WriteLineMove declines and the clamped matrix
  // is written instead.
  EXPECT_EQ(content, "BT 1 0 0 1 32767 0 Tm (a) Tj ET");
  EXPECT_THAT(page.errors.codes, testing::ElementsAre(NumberAbove15Bits));
}

TEST(ContentGenerator, InlineImagesReferToNothing) {
  const auto paint = [](int version, CEntries entries) {
    return SWriting(version).Write(
        [&](CWriter& w) { w.PaintInlineImage(MakeDictionary(entries), BSE::MakeStream("ab")); });
  };
  EXPECT_EQ(paint(0, {{"W", MakeInteger(2)}, {"L", MakeInteger(9)}}), "BI /W 2 ID ab EI");
  // The colour space array moves into the resources and the image refers to it by name. In PDF
  // 2.0, L gives the length of the data, here the 2 bytes of "ab"; the earlier version above drops
  // even an L that was passed in.
  EXPECT_EQ(paint(CConformance::Pdf20, {{"CS", MakeArray({MakeName("Lab"), MakeDictionary()})}}),
            "BI /CS /CS /L 2 ID ab EI");
  // JBIG2 is not allowed for inline images, so this one is drawn as an XObject.
  EXPECT_EQ(paint(0, {{"Filter", MakeName("JBIG2Decode")}}), "/X Do");
}

TEST(ContentGenerator, OperandsBecomeObjects) {
  BSE::CCodeRecorder errors;
  const COperand run[] = {Operand(TokDictBegin), Operand(TokName, "K"), Operand(TokArrayBegin), Number(1.5),
                          Operand(TokArrayEnd),  Operand(TokDictEnd),   Operand(TokTrue)};
  // The surplus operand behind the dictionary is reported, yet the dictionary is returned. The run
  // of 4 ends inside an open array and gives null.
  EXPECT_EQ(ObjectFromOperands(&errors, run, 7)["K"][0]->GetRealValue(), 1.5);
  EXPECT_FALSE(ObjectFromOperands(&errors, run, 4));
  EXPECT_THAT(errors.codes, testing::ElementsAre(WrongOperandCount, InvalidOperator));
}

TEST(GraphicsResources, WriteWhatDiffersFromTheLastOnes) {
  SWriting page;
  CGraphicsOutput output(&page.document, MakeDictionary());
  CStroke thin, wide(0, 0, 0, nullptr, 4, 10, 0);
  CTransparency half(false, 0, 0.5);
  CPaint red(nullptr, {1, 0, 0}, nullptr), same = red, faint(nullptr, {1, 0, 0}, &half);
  CTilingPatternPaint stencil(&page.document, {0.5}, CForm(MakeDictionary()), 10);
  // Wide differs from thin in its width alone, and same writes nothing. Faint adds a gs for its
  // transparency, and stencil, which has none, needs another gs to take it back.
  for (CGraphicsResource* resource :
       std::initializer_list<CGraphicsResource*>{&thin, &wide, &red, &same, &faint, &stencil, &red})
    resource->Write(output);
  EXPECT_EQ(ToLine(*output.TakeContent()),
            "1 w 0 J 0 j 10 M [] 0 d 4 w 1 0 0 rg /GS gs /GS gs /CS cs 0.5 /P scn 1 0 0 rg");
}

TEST(GraphicsResources, PathsKeepRectanglesAndReopenAfterAClose) {
  SWriting page;
  CPath path;
  path.Rectangle(10, 20, 30, 40);
  // Without a MoveTo the line starts from the corner of the rectangle, so "10 20 m" is written
  // before it.
  path.LineTo(1, 2);
  path.ClosePath();
  EXPECT_EQ(page.Write([&](CWriter& w) { path.Emit(w), w.Stroke(); }), "10 20 30 40 re 10 20 m 1 2 l s");
  CGraphicsOutput output(&page.document, MakeDictionary());
  // Here the final close is left out of the output; IsClosedAtEnd still tells of it.
  path.Write(output, true);
  EXPECT_EQ(ToLine(*output.TakeContent()), "10 20 30 40 re 10 20 m 1 2 l");
  EXPECT_TRUE(path.IsClosedAtEnd());
}

TEST(GraphicsResources, ArcsFollowTheirEllipse) {
  for (const auto& [degrees, curves] : {std::pair(90, 2), {100, 3}, {-360, 8}}) {
    CPath path;
    path.Arc(false, -20, -10, 40, 20, 0, degrees * std::numbers::pi / 180);
    // A curve spans at most 45 degrees, so 100 degrees take 3. One starting point is followed by
    // three points for each curve.
    EXPECT_EQ(path.GetCount(), 1 + 3 * curves);
    BSE::CRect box;
    path.GetBBox(box, {}, 1);
    EXPECT_NEAR(box.x2, 21, 1e-9);
    EXPECT_NEAR(box.y2, 11, 0.2);
  }
}

}  // namespace
}  // namespace PDF
