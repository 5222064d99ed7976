/*
 * Runs a content stream against a painter, either in one go or in slices of processor time.
 * ReadOperands is the step both loops share, and ProcessOperator sends each operator by its class
 * to the method that carries it out. Those methods work on common members: the graphics state with
 * its depth, the path, the pending clip and the text position, all of which Reset puts back to
 * their start. They answer how many operands they have used, or StopReading once a fault is
 * reported. BeginParseContent has to come before ContinueParseContent, as it provides the painter
 * and resets the run.
 */
#include "pdfdoc/interpreter/content_stream_parser.h"

#include <chrono>
#include <ctime>

#include "pdf/color/color_space.h"
#include "pdf/content/read/nested_run.h"
#include "pdf/document/document.h"
#include "pdfdoc/interpreter/graphics_operators.h"

namespace PDFDOC {
namespace {

// Asking for the processor time takes longer than most operators do, so the wall clock tells when it is worth it.
class CTimeSlice {
public:
  // The deadline is in clock ticks and kept as a double, so fractions of a second work: with
  // 1,000,000 ticks a second, 0.5 puts it 500,000 ticks ahead.
  explicit CTimeSlice(double seconds) : m_deadline(std::clock() + seconds * CLOCKS_PER_SEC) {}

  bool IsOver() {
    constexpr std::chrono::microseconds BetweenLooks(50);
    const auto now = std::chrono::steady_clock::now();
    // Until the next look is due the answer is false without asking, so a slice may overrun by up
    // to 50 microseconds.
    if (now < m_nextLook) return false;
    m_nextLook = now + BetweenLooks;
    return std::clock() >= m_deadline;
  }

private:
  const double m_deadline;
  std::chrono::steady_clock::time_point m_nextLook;
};

}  // namespace

// The initial state is copied into m_start and adapted there, not in m_state, because Reset copies
// m_start over m_state at the beginning of every run.
CContentStreamParser::CContentStreamParser(PDF::CDocument* document, BSE::IStream* content, PDF::CResources& resources,
                                           const CGraphicsState* initial, bool colored, const BSE::CMatrix& matrix)
    : CContentParserBase(document, content),
      m_resources(resources),
      m_start(initial ? *initial : CGraphicsState(document)),
      m_colored(colored) {
  m_start.InheritPatterns();
  m_start.ConcatSoftMaskMatrix(matrix);
  m_uncoloredPaint.colorSpace = document->GetStandardColorSpace(DOC::DeviceGray);
  m_uncoloredPaint.color = GetInitialColor(m_uncoloredPaint.colorSpace);
}

CContentStreamParser::~CContentStreamParser() = default;

bool CContentStreamParser::ParseContent(IGraphicsOperators& painter, unsigned options) {
  const PDF::CNestedRun run;
  if (!run) return false;
  BeginParseContent(painter, options);
  // Empty content succeeds at once, without even an EndContent for the painter.
  if (m_scanner.IsAtEnd()) return true;
  for (;;) {
    const int result = ReadOperands();
    if (result == PDF::TokEnd) return true;
    if (result == PDF::TokInvalid) return false;
  }
}

bool CContentStreamParser::BeginParseContent(IGraphicsOperators& painter, unsigned options) {
  m_painter = &painter;
  m_options = options;
  Reset();
  return true;
}

// True means that there is nothing left to do, be it at the end, after a fault or because the run
// was refused; it does not tell success. The time is checked after an operator, so even a slice of
// 0 seconds makes progress.
bool CContentStreamParser::ContinueParseContent(double seconds) {
  const PDF::CNestedRun run;
  for (CTimeSlice slice(seconds); run;) {
    const int result = ReadOperands();
    if (result == PDF::TokEnd || result == PDF::TokInvalid) break;
    if (slice.IsOver()) return false;
  }
  return true;
}

void CContentStreamParser::Reset() {
  CContentParserBase::Reset();
  m_state = m_start;
  // The saved states stay allocated as storage for the next run; with a depth of 0 their contents
  // count for nothing.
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
  // Once the end is reached the base class is not asked again, and each further call closes one
  // thing. The text object goes first, then the open q, so "q q BT" yields ET, Q, Q and only then
  // EndContent. Callers must stop at TokEnd, as another call would send EndContent a second time.
  if (!m_ending) {
    int result = CContentParserBase::ReadOperands();
    if (result != PDF::TokEnd) return result;
    m_ending = true;
  }
  if (m_inText) {
    Report(PDF::MissingEndText);
    EndText();
    return PDF::Op_ET;
  }
  if (m_depth > 0) {
    RestoreState();
    return PDF::Op_Q;
  }
  m_painter->EndContent(m_state);
  return PDF::TokEnd;
}

int CContentStreamParser::Fail(PDF::EContentError code) {
  Report(code);
  return StopReading;
}

int CContentStreamParser::FailWithName(PDF::EContentError code, const char* name) {
  Report(code, "name", name);
  return StopReading;
}

int CContentStreamParser::FailWithValue(double value) {
  Report(PDF::ValueOutOfRange, "value", value);
  return StopReading;
}

const char* CContentStreamParser::GetNameOperand() const {
  return GetOperandCount() > 0 && GetOperand(1).IsName() ? GetOperand(1).text : nullptr;
}

int CContentStreamParser::CallWithName(int (CContentStreamParser::*operation)(const char* name)) {
  if (const char* name = GetNameOperand()) return (this->*operation)(name);
  // Tells a wrong type from a missing operand: "1 Do" is NameExpected, a bare Do is
  // WrongOperandCount.
  return Fail(GetOperandCount() > 0 ? PDF::NameExpected : PDF::WrongOperandCount);
}

// Text objects are closed before what may not stand in one, and opened before what needs one.
int CContentStreamParser::ProcessOperator(int op) {
  using namespace PDF;
  switch (GetOperatorClass(op)) {
    case PathConstruction:
      return ConstructPath(op);
    case GeneralState:
      return SetGeneralState(op);
    case SpecialState:
      EndText();
      if (op == Op_cm) return SetMatrix();
      if (op == Op_q)
        SaveState();
      else
        RestoreState();
      return 0;
    case PathPainting:
      EndText();
      return PaintPath(op);
    case Clipping:
      // W and W* only leave a note here; the clip takes effect with the next painting operator,
      // which hands it to the painter along with the path.
      m_clip = true;
      m_evenOddClip = op == Op_WStar;
      return 0;
    case ColorOperator:
      return SetColor(op);
    case TextObject:
      return DelimitText(op);
    case TextState:
      return op == Op_Tf ? SetFont() : SetTextParameter(op);
    case TextPositioning:
      BeginText();
      return MoveText(op);
    case TextShowing:
      BeginText();
      return ShowText(op);
    case Type3Glyph:
      // The glyph metrics are not used when rendering, only checked for being complete.
      return GetOperandCount() < GetMetricsCount(op) ? Fail(WrongOperandCount) : GetMetricsCount(op);
    case ShadingOperator:
      EndText();
      return CallWithName(&CContentStreamParser::PaintShading);
    case InlineImage:
      EndText();
      // Only BI may begin an image here; another operator of this class, met on its own, is a
      // fault.
      return op == Op_BI ? PaintInlineImage() : Fail(InvalidOperator);
    case XObject:
      EndText();
      return CallWithName(&CContentStreamParser::PaintXObject);
    case MarkedContent:
      return MarkContent(op);
    default:
      return DelimitCompatibility(op);
  }
}

int CContentStreamParser::SetGeneralState(int op) {
  switch (op) {
    case PDF::Op_gs:
      return CallWithName(&CContentStreamParser::SetExtGState);
    case PDF::Op_ri:
      return CallWithName(&CContentStreamParser::SetRenderingIntent);
    case PDF::Op_I:
    case PDF::Op_rl:
      // Accepted only within a compatibility section, where all their operands are dropped without
      // effect.
      return m_compatibility > 0 ? AllOperands : Fail(PDF::InvalidOperator);
    default:
      // SetDash and SetLineParameter read operand 1 without looking, so this check must stay ahead
      // of both.
      if (GetOperandCount() < 1) return Fail(PDF::WrongOperandCount);
      return op == PDF::Op_d ? SetDash() : SetLineParameter(op);
  }
}

}  // namespace PDFDOC
