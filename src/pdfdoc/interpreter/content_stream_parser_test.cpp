/*
 * Feeds short pieces of content to the interpreter and compares what reaches the painter, written
 * down as words, with the expected text. Check goes through Run for each case and also compares
 * the reported error codes, so a case without codes demands that nothing is reported. A missing
 * "end" in the expected text shows that a fault stopped the content. Some tests look at the
 * graphics state kept from EndContent instead, and the last one exercises the parser that finds
 * the type of glyph procedures.
 */
#include "pdfdoc/interpreter/content_stream_parser.h"

#include <gmock/gmock.h>

#include <sstream>

#include "bse/filters/ascii_filters.h"
#include "bse/filters/flate_filter.h"
#include "bse/filters/run_length_filter.h"
#include "image/pdf/image.h"
#include "pdf/color/color_space.h"
#include "pdf/content/read/content_test_tools.h"
#include "pdfdoc/interpreter/char_proc_type_parser.h"
#include "pdfdoc/interpreter/graphics_operators.h"

namespace PDFDOC {
namespace {

using namespace PDF;
using namespace std::string_literals;
using CCodes = std::vector<unsigned>;

// Writes down what it is asked to paint, in words.
class CRecorder : public IGraphicsOperators {
public:
  std::ostringstream calls;
  // Set by EndContent only, so after content that stopped early it still holds the state of a
  // former run.
  PDFDOC::CGraphicsState last;

  void SaveGraphicsState() override { calls << "q "; }
  void RestoreGraphicsState() override { calls << "Q "; }
  void ConcatMatrix(const BSE::CMatrix&) override { calls << "cm "; }
  void SetSoftMask(CResources&, const CObjectPtr& mask, const PDFDOC::CGraphicsState&) override {
    calls << (mask ? "mask " : "unmask ");
  }
  void PaintPath(CResources&, const BSE::CPath& path, const CPaintParameters& fill, bool evenOdd,
                 const CPaintParameters& stroke, double, double, const CLineParameters&, bool clip, bool evenOddClip,
                 const CRenderingParameters&) override {
    calls << "path(";
    for (const BSE::CVertex& vertex : path.GetVertices()) calls << vertex.x << ',' << vertex.y << ';';
    calls << ") ";
    Write(evenOdd ? "fill*" : "fill", fill);
    Write("stroke", stroke);
    if (clip) calls << (evenOddClip ? "clip* " : "clip ");
  }
  void PaintImage(CResources&, CImage& image, bool, const CRenderingParameters&, bool, double) override {
    // Reads all samples through the filters, so the text shows the decoded data, including zeros
    // that fill up a short image.
    calls << "image(" << BSE::ReadAll(*image.GetSampleStream()) << ") ";
  }
  void PaintImageMask(CResources&, CImage&, const CPaintParameters& paint, const CRenderingParameters&, bool,
                      double) override {
    Write("stencil", paint);
  }
  void PaintForm(CResources&, const CObjectPtr&, const PDFDOC::CGraphicsState&) override { calls << "form "; }
  void PaintTransparencyGroup(CResources&, const CObjectPtr&, const PDFDOC::CGraphicsState&, bool,
                              const CRenderingParameters&, double) override {
    calls << "group ";
  }
  void PaintShading(CResources&, const CObjectPtr&, bool, const CRenderingParameters&, double, double) override {
    calls << "shading ";
  }
  void BeginText(bool) override { calls << "BT "; }
  void EndText() override { calls << "ET "; }
  void ShowText(CResources&, const PDFDOC::CGraphicsState&, const COperand*, int, const BSE::CMatrix& matrix, double,
                double, const CTextParameters&, const CPaintParameters& fill, const CPaintParameters& stroke,
                const CLineParameters&, bool clip, const CRenderingParameters&) override {
    // The position is followed by f, s and c for filling, stroking and clipping; invisible text
    // has none of them.
    calls << "text(" << matrix.e << ',' << matrix.f << ')' << (fill.colorSpace ? "f" : "")
          << (stroke.colorSpace ? "s" : "") << (clip ? "c " : " ");
  }
  // The comma makes this one statement with two effects: the word is written and the state is
  // copied.
  void EndContent(const PDFDOC::CGraphicsState& state) override { calls << "end", last = state; }

private:
  void Write(const char* name, const CPaintParameters& paint) {
    // A paint without a colour space stands for not painting, so a hidden path appears as "path()
    // " alone.
    if (!paint.colorSpace) return;
    calls << name << (paint.pattern ? "-pattern" : "");
    for (int i = 0; i < paint.color.GetCount(); ++i) calls << ':' << paint.color[i];
    calls << ' ';
  }
};

class Interpreter : public testing::Test {
protected:
  // The page and the painter serve all runs of a test, so both records are emptied first. The
  // parser is new each time, and its result is dropped because the words already show an early
  // end.
  std::string Run(const std::string& content, bool colored = true, unsigned options = 0) {
    page.errors.codes.clear();
    painter.calls.str("");
    CContentStreamParser(&page.document, BSE::MakeStream(content), page.resources, nullptr, colored)
        .ParseContent(painter, options);
    return painter.calls.str();
  }

  struct SCase {
    std::string content, calls;
    CCodes errors = {};
  };
  void Check(std::initializer_list<SCase> cases) {
    for (const SCase& c : cases) {
      // Some contents are repeated to well over 100,000 characters, so only their beginning goes
      // into the message.
      EXPECT_EQ(Run(c.content), c.calls) << c.content.substr(0, 200);
      EXPECT_EQ(page.errors.codes, c.errors) << c.content.substr(0, 200);
    }
  }

  // The references depend on the order of the objects listed below: the layer is 6, the plain form
  // 7, the one with a group 8 and the one belonging to the layer 9. Several entries are wrong on
  // purpose, such as the line cap 7 in A and the font F9 that does not exist.
  STestPage page{
      "/Properties<</Off 6 0 R>>/XObject<</Form 7 0 R/Group 8 0 R/Hidden 9 0 R>>"
      "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>"
      "/V<</Type/Font/Subtype/Type0/Encoding/Identity-V/DescendantFonts[<</Subtype/CIDFontType2/BaseFont/X>>]>>>>"
      "/ColorSpace<</PRGB[/Pattern/DeviceRGB]/Rgb/DeviceRGB"
      "/Spot[/Separation/S/DeviceGray<</FunctionType 2/Domain[0 1]/N 1>>]>>"
      "/Pattern<</Colored<</PatternType 1/PaintType 1>>/Stencil<</PatternType 1/PaintType 2>>>>"
      "/ExtGState<</A<</TR2/Identity/TR<</FunctionType 2>>/op false/OP true/D[[3 2.5]1]/BM[/X/Multiply]/LC 7/LJ 2"
      "/OPM 2/ca 0.5>>/B<</OP true/HT<<>>/LW 3>>/None<</SMask/None>>/Mask<</SMask<<>>>>/Font<</Font[/F9 12]>>>>",
      {Layer, MakeStream("", "/Subtype/Form"), MakeStream("", "/Subtype/Form/Group<<>>"),
       MakeStream("", "/Subtype/Form/OC 6 0 R")},
      LayerOff};
  CRecorder painter;
};

TEST_F(Interpreter, BuildsAndPaintsPaths) {
  // In the first case v uses the current point 1,2 as its first control point, and y doubles its
  // end point 9,9. In the second, h returns to 1,1, so that v starts from there and the vertex
  // appears twice. In the third, the leading h vanishes without a report, and the n after B* finds
  // an empty path and no clip left.
  Check({{"", ""},
         {"1 2 m 3 4 5 6 v 7 8 9 9 y S", "path(1,2;1,2;3,4;5,6;7,8;9,9;9,9;) stroke:0 end"},
         {"1 1 m 5 1 l h 2 2 3 3 v n", "path(1,1;5,1;1,1;1,1;2,2;3,3;) end"},
         {"h 1 1 l W* B* n", "path(0,0;1,1;) fill*:0 stroke:0 clip* path() end", {MissingPathStart}},
         {"1 0 0 1 0 0 cm 2 0 0 2 0 0 cm", "cm end"}});
}

TEST_F(Interpreter, KeepsColorsWithTheState) {
  // The colour set within q is gone after Q, while choosing a colour space sets its initial
  // colour: 0:0:0:1 for CMYK and 1 for the separation. Components given with an uncoloured pattern
  // come before its name.
  Check({{"0.5 g q 1 0 0 rg f Q f", "q path() fill:1:0:0 Q path() fill:0.5 end"},
         {"/DeviceCMYK cs /Spot CS B", "path() fill:0:0:0:1 stroke:1 end"},
         {"/PRGB cs 1 0 1 /Stencil scn /PRGB CS /Colored SCN B", "path() fill-pattern:1:0:1 stroke-pattern end"},
         {"/Pattern CS /Missing SCN", "end"}});
  // Uncoloured content paints black in spite of rg. The sampled image is left out, but the image
  // mask is a mere shape and is painted.
  EXPECT_EQ(Run("1 0 0 rg f BI /W 1/H 1/BPC 8/CS/G ID x EI BI /W 1/H 1/IM true ID x EI", false),
            "path() fill:0 stencil:0 end");
}

TEST_F(Interpreter, ClosesWhatTheContentLeavesOpen) {
  // Painting a path ends the text object without losing the position: the next Tj opens a new one
  // and goes on at 6, the width of one Courier glyph at size 10. Of the 150 q one is closed by the
  // content and 149 at the end, with a single report. The 30000 surplus operands must not pile up,
  // since fewer than that overflow the operand stack in the next test.
  Check({{"q q BT", "q q BT ET Q Q end", {MissingEndText}},
         {"Q ET EMC f", "path() fill:0 end", {StateStackUnderflow}},
         {"/F 10 Tf (a) Tj f (b) Tj ET", "BT text(0,0)f ET path() fill:0 BT text(6,0)f ET end"},
         {Repeated("q ", 150) + "1 g Q f",
          Repeated("q ", 150) + "Q path() fill:0 " + Repeated("Q ", 149) + "end",
          {StateStackOverflow}},
         {Repeated("7 1 w ", 30000) + "f", "path() fill:0 end", {WrongOperandCount}}});
}

TEST_F(Interpreter, StopsAtWrongOperandsAndUnknownNames) {
  const std::pair<const char*, unsigned> cases[] = {{"1 m", WrongOperandCount},
                                                    {"8 Tr", ValueOutOfRange},
                                                    {"1 2 d", ArrayExpected},
                                                    {"1 Do", NameExpected},
                                                    {"/X Do", UnknownXObject},
                                                    {"/X cs", UnknownColorSpace},
                                                    {"/Pattern cs /X scn", UnknownPattern},
                                                    {"/Font gs", UnknownFont},
                                                    {"/T 1 BDC", DictionaryExpected},
                                                    {"1 BDC", WrongOperandCount},
                                                    {"rl", InvalidOperator},
                                                    {"BI /W 1 f", WrongOperandCount}};
  // The q in front and the f behind show where reading stopped: neither the path nor the closing Q
  // may appear.
  for (const auto& [content, error] : cases) Check({{"q "s + content + " f", "q ", {error}}});
  // Bad line parameters are reported without ending the content, so here the open q is closed and
  // the end announced.
  for (const char* content : {"3 J", "-1 w", "101 i"}) Check({{"q "s + content, "q Q end", {ValueOutOfRange}}});
  // The unknown operator also keeps the f from being painted, yet unlike the faults above it still
  // lets the open q be closed.
  Check({{"q BX EX nonsense f", "q Q end", {InvalidOperator}},
         {Repeated("1 ", 20480) + "w", "end", {OperandStackFault}}});
}

TEST_F(Interpreter, MovesTheTextPosition) {
  // Three glyphs of 6, three character spaces of 1 and one word space of 2 make 23, halved by Tz
  // to 11.5. The next a adds 3.5 and the -1000 adds 5, which gives 20. TD counts from the start of
  // the line, not from there, and its -2 also sets the leading that the quote operator uses to
  // reach -4. Vertical text moves down by 10 a glyph, and 500 by another 5. Text of size 0 is not
  // shown at all. An ET that the content writes itself does lose the position, as the last case
  // shows.
  Check({{"BT /F 10 Tf 1 Tc 2 Tw 50 Tz (a b) Tj [(a) -1000] TJ (a) Tj 1 -2 TD (a) Tj (a) ' ET",
          "BT text(0,0)f text(11.5,0)f text(20,0)f text(1,-2)f text(1,-4)f ET end"},
         {"BT /V 10 Tf <00010002> Tj [500] TJ () Tj ET", "BT text(0,0)f text(0,-20)f text(0,-25)f ET end"},
         {"BT /Missing 10 Tf 1 Tr (i) Tj 6 Tr () Tj 3 Tr () Tj /F 0 Tf (a) Tj ET",
          "BT text(0,0)s text(2.22,0)fsc text(2.22,0) ET end"},
         {"BT /F 10 Tf 5 5 Td ET (a) Tj ET", "BT ET BT text(0,0)f ET end"}});
}

TEST_F(Interpreter, HidesLayersAtAnyDepth) {
  // The 60 inner sections are closed again but the outer one is not, so everything up to the last
  // EMC is still hidden. The two parentheses are image data, which would open strings if a hidden
  // image were not read properly.
  const std::string hidden = "/OC /Off BDC " + Repeated("/A <</B [1]>> BDC ", 60) + Repeated("EMC ", 60) +
                             "W f /Form Do /S sh BI /W 2/H 1/BPC 8/CS/G ID (( EI EMC ";
  // The hidden path still clips, and hidden text still advances: b stands at 6 although a is not
  // shown.
  Check({{hidden + "/Form Do /Group Do /Hidden Do", "path() clip form group end"},
         {"BT /F 10 Tf /OC /Off BDC (a) Tj EMC (b) Tj ET", "BT text(6,0)f ET end"}});
  EXPECT_EQ(Run(hidden + "/Hidden Do", true, CContentStreamParser::AllOptionalContent),
            "path() fill:0 clip form shading image((() form end");
}

TEST_F(Interpreter, AppliesParameterDictionaries) {
  // A missing dictionary is passed over without a report. In A, the Identity of TR2 wins over the
  // function in TR, the first known blend mode is taken from the array, and the invalid LC and OPM
  // leave the cap at 1 and the mode at 0.
  Check({{"/Mask gs /None gs /Missing gs 1 J /A gs", "mask unmask end"}});
  // Refers to the recorder's copy, so after the second Check below it shows the state of that run.
  const PDFDOC::CGraphicsState& state = painter.last;
  EXPECT_FALSE(state.GetRendering().transferFunctions[0]);
  EXPECT_FALSE(state.GetRendering().softMask);
  EXPECT_EQ(state.GetRendering().blendMode, Multiply);
  EXPECT_EQ(state.GetRendering().overprintMode, 0);
  EXPECT_TRUE(state.GetStroke().overprint && !state.GetFill().overprint);
  EXPECT_EQ(state.GetFillAlpha(), 0.5);
  EXPECT_THAT(state.GetLine(), testing::FieldsAre(1, 1, 2, 10, testing::ElementsAre(3, 2.5), 1, false));

  Check({{"/B gs", "end", {FeatureNotImplemented}}});
  // B gives OP without op, which then holds for filling as well; in A, op kept the two apart.
  EXPECT_TRUE(state.GetFill().overprint);
  EXPECT_EQ(state.GetLine().width, 3);
}

TEST_F(Interpreter, FindsTheEndOfInlineImages) {
  // 3 by 2 samples of 8 bits are 6 bytes, just the length of "a EI b". The EI inside can be told
  // from the real one only by counting.
  const std::string head = "BI /W 3/H 2/BPC 8/CS/G", samples = "a EI b", painted = "image(a EI b) shading end";
  // The shading after the image proves that reading resumes at the right place.
  auto image = [&](const std::string& filter, const std::string& data) {
    return head + "/F" + filter + " ID " + data + " EI /S sh";
  };
  const std::string flate = BSE::Encode(samples, [](auto to) { return new BSE::CFlateEncodeFilter(to, nullptr); });
  auto ascii85 = [](auto to) { return new BSE::CASCII85EncodeFilter(to); };
  // In the second case the line feed belongs to the separator after ID; in the third it is data,
  // because six bytes counted from it end right before the last EI. Bytes left over after the
  // flate data are skipped. In the run length case, 5 announces six literal bytes and 0x80 ends
  // the data. Short data are filled up with zeros, and their expected texts need the s suffix, or
  // they would be cut at the first zero. Without any EI the image is still painted, but then the
  // content stops.
  Check({{head + " ID a EI b EI /S sh", painted},
         {head + " ID\r\na EI b\r\nEI /S sh", painted},
         {head + " ID\r\n EI b EI /S sh", "image(\n EI b) shading end"},
         {head + " ID a EI bEI/S sh", painted},
         {"BI /Width 2/Height 1/BitsPerComponent 8/ColorSpace/Rgb ID a EI b EI /S sh", painted},
         {image("[]", samples), painted},
         {image("/Fl", flate), painted},
         {image("/Fl", flate + "junk"), painted},
         {image("/AHx", "61 20 45 49 20 62>"), painted},
         {image("[/A85/Fl]", BSE::Encode(flate, ascii85)), painted},
         {image("/RL", "\5" + samples + "\x80"), painted},
         {image("/AHx", "61>"), "image(a\0\0\0\0\0) shading end"s, {ShortImageData}},
         {head + " ID ab EI /S sh", "image(ab\0\0\0\0) shading end"s, {ShortImageData}},
         {head + " ID abcdef /S sh", "image(abcdef) ", {WrongOperandCount}}});
  EXPECT_EQ(Run(Repeated(image("/Fl", flate) + "\n", 3000)), Repeated("image(a EI b) shading ", 3000) + "end");
}

TEST_F(Interpreter, NotesWhatTheContentInherits) {
  PDFDOC::CGraphicsState start(&page.document);
  // From here on the mask records what the content takes from its surroundings. The stroke uses
  // width, cap and colour, but the first and last are set by the content itself, so only the cap
  // is inherited. The record has to survive the Q.
  start.ClearSetMask();
  CContentStreamParser(&page.document, BSE::MakeStream("q 1 w 0 G S Q"), page.resources, &start)
      .ParseContent(painter, 0);
  using State = PDFDOC::CGraphicsState;
  EXPECT_EQ(painter.last.GetUsedMask() & (State::LineWidth | State::LineCap | State::StrokeColor | State::FillColor),
            State::LineCap);
}

TEST_F(Interpreter, TellsTheTypeOfGlyphProcedures) {
  // With d0, strict decides whether a glyph that sets no colour counts as coloured. The mask is 24
  // samples wide, thus 3 bytes, and the g among them must not be taken for the colour operator.
  // The last case lacks an operand, so the type remains unknown and the width 0.
  const struct {
    const char* content;
    bool strict, known, colored;
  } cases[] = {{"5 0 9 8 1 2 d1 1 g", true, true, false},
               {"5 0 d0 1 g", true, true, true},
               {"5 0 d0 f", true, true, false},
               {"5 0 d0 f", false, true, true},
               {"5 0 d0 BI /W 24/H 1/IM true ID  g  EI", true, true, false},
               {"5 0 d0 BI /W 1/H 1/BPC 8/CS/RGB ID ))) EI", true, true, true},
               {"5 d0", true, false, false}};
  for (const auto& c : cases) {
    bool colored = false;
    double width = 0;
    // The d1 case gives its corners as 9 8 1 2, so the box must come back in order; the d0 cases
    // have no box and must leave this one as it is.
    BSE::CRect box(1, 2, 9, 8);
    CCharProcTypeParser parser(&page.document, BSE::MakeStream(c.content));
    EXPECT_EQ(parser.DetermineType(colored, width, box, c.strict), c.known) << c.content;
    EXPECT_EQ(colored, c.colored) << c.content;
    EXPECT_EQ(width, c.known ? 5 : 0) << c.content;
    EXPECT_TRUE(box.x1 == 1 && box.y1 == 2 && box.x2 == 9 && box.y2 == 8) << c.content;
  }
}

}  // namespace
}  // namespace PDFDOC
