/*
 * Interprets a content stream operator by operator and passes what it draws to an
 * IGraphicsOperators painter. ProcessOperator picks a handler by the class of the operator; the
 * handler reads its operands from the end of the list, changes m_state or calls the painter, and
 * returns the number of operands used, or -1 after reporting an error. ParseContent runs the
 * content in one go, while BeginParseContent followed by repeated calls of ContinueParseContent
 * runs it in slices of time. Both start with Reset, which copies m_start to m_state.
 */
#include "pdfdoc/content_stream_parser.h"

#include <ctime>

#include "pdf/color/color_space.h"
#include "pdf/content/nested_run.h"
#include "pdf/document/document.h"
#include "pdfdoc/graphics_operators.h"

namespace PDFDOC {
namespace {

constexpr std::clock_t kSlice = 2 * CLOCKS_PER_SEC;
constexpr int kOperatorsBetweenClocks = 64;

}  // namespace

// Without an initial state the document's default one is used. The matrix goes into m_start and
// not m_state, so that it is there again after each Reset. The painter is not known yet:
// BeginParseContent has to come before any reading.
CContentStreamParser::CContentStreamParser(PDF::CDocument* document, BSE::IStream* content, PDF::CResources& resources,
                                           const CGraphicsState* initial, bool colored, const BSE::CMatrix& matrix)
    : CContentParserBase(document, content),
      m_resources(resources),
      m_start(initial ? *initial : CGraphicsState(document)),
      m_colored(colored) {
  m_start.ConcatSoftMaskMatrix(matrix);
  m_uncoloredPaint.colorSpace = document->GetStandardColorSpace(DOC::kDeviceGray);
  m_uncoloredPaint.color = GetInitialColor(m_uncoloredPaint.colorSpace);
}

CContentStreamParser::~CContentStreamParser() = default;

bool CContentStreamParser::ParseContent(IGraphicsOperators& painter, unsigned options) {
  const PDF::CNestedRun run;
  if (!run) return false;
  BeginParseContent(painter, options);
  // Empty content is a success and ends here, before ReadOperands could call EndContent.
  if (m_scanner.IsAtEnd()) return true;
  for (;;) {
    const int result = ReadOperands();
    if (result == PDF::kTokenEnd) return true;
    if (result == PDF::kTokenInvalid) return false;
  }
}

bool CContentStreamParser::BeginParseContent(IGraphicsOperators& painter, unsigned options) {
  // The painter is kept by address and must live until the content is finished, over all slices.
  m_painter = &painter;
  m_options = options;
  Reset();
  return true;
}

// False means that time ran out and the caller should call again; the position and the state are
// kept in the members. True means finished, also when an invalid token ended the content.
bool CContentStreamParser::ContinueParseContent() {
  const PDF::CNestedRun run;
  const std::clock_t deadline = std::clock() + kSlice;
  for (int operators = 1; run; ++operators) {
    const int result = ReadOperands();
    if (result == PDF::kTokenEnd || result == PDF::kTokenInvalid) break;
    // The clock is read after every 64th operator, so a slice can last longer than kSlice by the
    // time those operators take.
    if (operators % kOperatorsBetweenClocks == 0 && std::clock() > deadline) return false;
  }
  return true;
}

void CContentStreamParser::Reset() {
  CContentParserBase::Reset();
  m_state = m_start;
  // The saved states are not freed: with the depth at zero, SaveState overwrites them from the
  // first slot on.
  m_depth = 0;
  m_inText = false;
  m_textMatrix = m_textLineMatrix = BSE::CMatrix();
  m_path.ClearVertices();
  m_clip = false;
  m_pen = {};
  m_marks = {};
  m_ending = false;
}

// At the end of the content, what it left open is closed: one operator a call, as if it had been written.
int CContentStreamParser::ReadOperands() {
  // Once the end is reached, the base class is not asked again. Content that ends after "q q BT"
  // takes four calls from there: they return ET, Q, Q and then the end token.
  if (!m_ending) {
    int result = CContentParserBase::ReadOperands();
    if (result != PDF::kTokenEnd) return result;
    m_ending = true;
  }
  if (m_inText) {
    Report(PDF::kMissingEndText);
    EndText();
    return PDF::kOpET;
  }
  if (m_depth > 0) {
    RestoreState();
    return PDF::kOpQ;
  }
  // By now text is closed and the saved levels are restored, so the painter gets the state of the
  // outermost level.
  m_painter->EndContent(m_state);
  return PDF::kTokenEnd;
}

// The result is -1 because 0 is a valid count for operators without operands.
int CContentStreamParser::Fail(PDF::EContentError code) {
  Report(code);
  return -1;
}

int CContentStreamParser::FailWithName(PDF::EContentError code, const char* name) {
  Report(code, "name", name);
  return -1;
}

int CContentStreamParser::FailWithValue(double value) {
  Report(PDF::kValueOutOfRange, "value", value);
  return -1;
}

// Null means either no operand or one that is not a name; callers look at the operand count to
// tell which error to report.
const char* CContentStreamParser::GetNameOperand() const {
  return GetOperandCount() > 0 && GetOperand(1).IsName() ? GetOperand(1).text : nullptr;
}

int CContentStreamParser::CallWithName(int (CContentStreamParser::*operation)(const char* name)) {
  if (const char* name = GetNameOperand()) return (this->*operation)(name);
  return Fail(GetOperandCount() > 0 ? PDF::kNameExpected : PDF::kWrongOperandCount);
}

// Text objects are closed before what may not stand in one, and opened before what needs one.
int CContentStreamParser::ProcessOperator(int op) {
  using namespace PDF;
  switch (GetOperatorClass(op)) {
    case kPathConstruction:
      return ConstructPath(op);
    case kGeneralState:
      return SetGeneralState(op);
    case kSpecialState:
      EndText();
      if (op == kOp_cm) return SetMatrix();
      op == kOp_q ? SaveState() : RestoreState();
      return 0;
    case kPathPainting:
      EndText();
      return PaintPath(op);
    case kClipping:
      // W and W* only leave a note. The path is still needed for painting, and PaintPath passes
      // the clip on with it.
      m_clip = true;
      m_evenOddClip = op == kOpWStar;
      return 0;
    case kColorOperator:
      return SetColor(op);
    case kTextObject:
      return DelimitText(op);
    case kTextState:
      return op == kOpTf ? SetFont() : SetTextParameter(op);
    case kTextPositioning:
      BeginText();
      return MoveText(op);
    case kTextShowing:
      BeginText();
      return ShowText(op);
    case kType3Glyph:
      // The metrics of a glyph are counted as operands here but have no effect on the state.
      return GetOperandCount() < GetMetricsCount(op) ? Fail(kWrongOperandCount) : GetMetricsCount(op);
    case kShadingOperator:
      EndText();
      return CallWithName(&CContentStreamParser::PaintShading);
    case kInlineImage:
      EndText();
      return op == kOpBI ? PaintInlineImage() : Fail(kInvalidOperator);
    case kXObject:
      EndText();
      return CallWithName(&CContentStreamParser::PaintXObject);
    case kMarkedContent:
      return MarkContent(op);
    default:
      // BX switches compatibility on, and any other operator that comes here switches it off. In a
      // PDF/A document it stays off even after BX.
      m_compatibility = op == kOpBX && !m_document->GetVersion().IsPdfA();
      return 0;
  }
}

int CContentStreamParser::SetGeneralState(int op) {
  switch (op) {
    case PDF::kOp_gs:
      return CallWithName(&CContentStreamParser::SetExtGState);
    case PDF::kOp_ri:
      return CallWithName(&CContentStreamParser::SetRenderingIntent);
    case PDF::kOpI:
    case PDF::kOp_rl:
      return Fail(PDF::kInvalidOperator);
    default:
      // This test serves both handlers, which read operand 1 without checking that there is one.
      if (GetOperandCount() < 1) return Fail(PDF::kWrongOperandCount);
      return op == PDF::kOp_d ? SetDash() : SetLineParameter(op);
  }
}

}  // namespace PDFDOC
