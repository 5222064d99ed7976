/*
 * Runs short content streams through a parser that writes each operation of interest as text, and
 * compares the text and the reported error codes with what is expected. The recorder still calls
 * the base operations for text, since they keep the text matrix that it prints. A second test
 * checks when glyph metrics can be read from a glyph procedure.
 */
#include "pdf/content/read/content_parser.h"

#include <sstream>

#include "pdf/content/read/char_proc_parser.h"
#include "pdf/content/read/content_test_tools.h"

namespace PDF {
namespace {

// Writes down the operations, those of forms included.
class CRecorder : public CContentParser {
public:
  CRecorder(CDocument* document, BSE::IStream* content, std::ostream& calls)
      : CContentParser(document, content, {}, 0), m_calls(calls) {}

private:
  // Forms are read by another recorder on the same stream, so their calls appear in order among
  // those of the page.
  std::unique_ptr<CContentParser> CreateParser(CDocument* document, BSE::IStream* content, const BSE::CRect&,
                                               int) override {
    return std::make_unique<CRecorder>(document, content, m_calls);
  }
  void OnMoveTo(double x, double y) override { m_calls << "m" << x << ',' << y << ' '; }
  void OnLineTo(double x, double y) override { m_calls << "l" << x << ',' << y << ' '; }
  // The width is scaled by the matrix, which shows both parts of the state: with /LW 3, the form's
  // matrix of 2 gives S6, and the page afterwards gives S3 again.
  void OnStroke() override { m_calls << "S" << m_state.lineWidth * m_state.matrix.a << ' '; }
  void OnEndPath() override { m_calls << "n "; }
  void OnBeginText() override { CContentParser::OnBeginText(), m_calls << "BT "; }
  void OnEndText() override { CContentParser::OnEndText(), m_calls << "ET "; }
  void OnShowString(const COperand& string) override {
    // The position must be written before the base operation moves the text matrix past the
    // string.
    m_calls << string.GetText() << '@' << m_state.textMatrix.e << ' ';
    CContentParser::OnShowString(string);
  }
  void OnInlineImage(const CObjectPtr& image) override {
    // The case with /ColorSpace is found under "CS" too, and its data come out as "41>", still
    // encoded.
    m_calls << image["CS"]->GetName() << ':' << BSE::ReadAll(*image->GetStream()) << ' ';
  }

  std::ostream& m_calls;
};

TEST(ContentParser, RepairsReportsAndGoesOn) {
  // The form /Self has no resources of its own, so it finds itself through those of the page.
  STestPage page(
      "/Font<</F<</Subtype/Type1/BaseFont/Courier>>>>/Properties<</Off 6 0 R>>/XObject<</Self 7 0 R/Empty 8 0 R>>"
      "/ExtGState<</G<</LW 3>>>>/ColorSpace<</C/DeviceGray>>",
      {Layer, MakeStream("/Self Do 0 0 m S", "/Subtype/Form/Matrix[2 0 0 2 0 0]"), MakeStream("", "/Subtype/Form")},
      LayerOff);
  // At threshold 0 warnings are reported as well, and the expected codes include them.
  page.errors.SetThreshold(0);
  const struct {
    // Positions follow from Courier at size 10, where a glyph is 6 wide: a@5 is followed by b@11,
    // and "1 0 Td" counts from the line start at 5, hence c@6. In the array, "ab" takes 12 and
    // -500 adds 5, hence c@17.
    std::string content, calls;
    std::vector<unsigned> codes;
  } cases[] = {
      {"10 20 l", "m0,0 l10,20 n ", {MissingPathStart, PathNotPainted}},
      {"h f ET", "", {MissingPathStartWarning, EmptyPathPainted, MisplacedOperatorWarning}},
      {"BT /F 10 Tf 5 0 Td 0 0 m S (a) Tj",
       "BT m0,0 ET S1 BT a@5 ET ",
       {MisplacedOperator, MissingEndText, MissingBeginText, MissingEndText}},
      {"BT /F 10 Tf 5 0 Td (a) Tj 0 0 m S (b) Tj 1 0 Td (c) Tj q (d) Tj Q (e) Tj ET",
       "BT a@5 m0,0 ET S1 BT b@11 c@6 d@12 e@18 ET ",
       {MisplacedOperator, MissingEndText, MissingBeginText, MisplacedOperatorWarning, MisplacedOperatorWarning}},
      {"q BT Q BT ET", "BT ET ", {MisplacedOperator, MisplacedOperatorWarning}},
      {"BT (x) Tj /F 10 Tf [(ab) -500 (c)] TJ ET", "BT ab@0 c@17 ET ", {}},
      {"-1 w 5 J 1 Do 1 2 m 3 l S",
       "m1,2 l1,2 S0 ",
       {ValueOutOfRange, ValueOutOfRange, NameExpected, WrongOperandCount}},
      {"/X gs /X cs /X 1 Tf /X Do Q",
       "",
       {UnknownExtGState, UnknownColorSpace, UnknownFont, UnknownXObject, StateStackUnderflow}},
      {"/G gs /Self Do 0 0 m S", "m0,0 S6 m0,0 S3 ", {FormContainsItself}},
      {"/Empty Do", "", {UnreadableXObject}},
      {"/OC /Off BDC " + Repeated("/A BMC ", 60) + Repeated("EMC ", 60) + "0 0 m S EMC 1 1 m S", "m0,0 n m1,1 S1 ", {}},
      {"BI /W 1/H 1/BPC 8/ColorSpace/C/F/AHx ID 41> EI 1 1 m S", "C:41> m1,1 S1 ", {}},
      {"3000000000 0 m S", "m2.14748e+09,0 S1 ", {NumberAbove31Bits}},
  };
  for (const auto& c : cases) {
    page.errors.codes.clear();
    std::ostringstream calls;
    CParserContext context(&page.document, page.resources);
    CRecorder parser(&page.document, BSE::MakeStream(c.content), calls);
    parser.SetCheckNumbers(true);
    // Repaired content still counts as read to the end.
    EXPECT_TRUE(parser.Parse(&context, false));
    EXPECT_EQ(calls.str(), c.calls) << c.content;
    EXPECT_EQ(page.errors.codes, c.codes) << c.content;
  }
}

TEST(CharProcParser, ReadsMetricsOnlyBeforeDrawing) {
  CCharProcParser shape(nullptr, BSE::MakeStream("q 2 0 0 2 0 0 cm 500 0 0 0 400 700 d1"));
  EXPECT_TRUE(shape.ReadGlyphMetrics());
  EXPECT_FALSE(shape.IsColored());
  // The last of the six operands of d1 comes back as written, not doubled by the matrix set before
  // it.
  EXPECT_EQ(shape.GetMetrics()[5], 700);
  // Here a path is begun before d0, so there are no metrics.
  EXPECT_FALSE(CCharProcParser(nullptr, BSE::MakeStream("0 0 m 500 0 d0")).ReadGlyphMetrics());
}

}  // namespace
}  // namespace PDF
