#include "pdfdoc/content_stream_parser.h"

#include <ctime>

#include "bse/trace.h"
#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "pdfdoc/graphics_operators.h"

namespace PDFDOC {
namespace {

// Forms, patterns, masks and glyphs are interpreted within each other. Their depth is limited for the sake of the
// stack, their number because forms that draw the next form twice double it with each level.
class CNestedRun {
public:
  CNestedRun() {
    if (s_depth++ == 0) s_runs = 0;
    ++s_runs;
  }
  ~CNestedRun() { --s_depth; }
  explicit operator bool() const { return s_depth <= 50 && s_runs <= 500000; }

private:
  static thread_local int s_depth;
  static thread_local int s_runs;
};
thread_local int CNestedRun::s_depth = 0;
thread_local int CNestedRun::s_runs = 0;

}  // namespace

CContentStreamParser::CContentStreamParser(PDF::CDocument* document, BSE::IStream* content, PDF::CResources& resources,
                                           const CGraphicsState* initial, bool colored, const BSE::CMatrix& matrix)
    : CContentParserBase(document, content), m_resources(resources), m_colored(colored) {
  if (initial)
    m_start = *initial;
  else
    m_start.Reset(document, CGraphicsState::kAll);
  m_start.ConcatSoftMaskMatrix(matrix);
  m_state = m_start;
  m_uncoloredPaint.colorSpace = document->GetStandardColorSpace(DOC::kDeviceGray);
  m_uncoloredPaint.color = GetInitialColor(m_uncoloredPaint.colorSpace);
}

CContentStreamParser::~CContentStreamParser() = default;

bool CContentStreamParser::Prepare(IGraphicsOperators& painter, unsigned options) {
  m_painter = &painter;
  m_options = options;
  Reset();
  return !m_scanner.IsAtEnd();
}

bool CContentStreamParser::ParseContent(IGraphicsOperators& painter, unsigned options) {
  CNestedRun run;
  if (!run) {
    BSE::Trace("E", "doc pdf", "Content is nested too deeply.");
    return false;
  }
  if (!Prepare(painter, options)) return true;
  for (;;) {
    int result = ReadOperands();
    if (result == PDF::kTokenEnd) return true;
    if (result == PDF::kTokenInvalid) return false;
  }
}

bool CContentStreamParser::BeginParseContent(IGraphicsOperators& painter, unsigned options) {
  if (!Prepare(painter, options)) m_ending = true;
  return true;
}

bool CContentStreamParser::ContinueParseContent() {
  CNestedRun run;
  const std::clock_t deadline = std::clock() + 2 * CLOCKS_PER_SEC;
  for (int operators = 1;; ++operators) {
    int result = ReadOperands();
    if (result == PDF::kTokenEnd || result == PDF::kTokenInvalid) return true;
    if (operators % 64 == 0 && std::clock() > deadline) return false;
  }
}

void CContentStreamParser::Reset() {
  CContentParserBase::Reset();
  m_state = m_start;
  m_depth = 0;
  m_inText = false;
  m_textMatrix = m_textLineMatrix = BSE::CMatrix();
  m_path.ClearVertices();
  m_clip = false;
  m_markedLevel = m_hiddenLevel = 0;
  m_ending = false;
}

// At the end of the content, what it left open is closed: one operator a call, as if it had been written.
int CContentStreamParser::ReadOperands() {
  if (!m_ending) {
    int result = CContentParserBase::ReadOperands();
    if (result != PDF::kTokenEnd) return result;
    m_ending = true;
  }
  if (m_inText) {
    Report(0x80410513);
    EndText();
    return PDF::kOpET;
  }
  if (RestoreState()) {
    m_painter->RestoreGraphicsState();
    return PDF::kOpQ;
  }
  m_painter->EndContent(m_state);
  return PDF::kTokenEnd;
}

int CContentStreamParser::Fail(unsigned code) {
  Report(code);
  return -1;
}

int CContentStreamParser::FailWithName(unsigned code, const char* name) {
  Report(code, "name", name);
  return -1;
}

int CContentStreamParser::FailWithValue(double value) {
  Report(0x8041050A, "value", value);
  return -1;
}

const char* CContentStreamParser::GetNameOperand() const {
  return GetOperandCount() > 0 && GetOperand(1).IsName() ? GetOperand(1).text : nullptr;
}

int CContentStreamParser::ProcessOperator(int op) {
  switch (PDF::GetOperatorClass(op)) {
    case PDF::kPathConstruction:
      return ConstructPath(op);
    case PDF::kSpecialState:
    case PDF::kPathPainting:
    case PDF::kShadingOperator:
    case PDF::kInlineImage:
    case PDF::kXObject:
      if (m_inText) EndText();
      break;
    case PDF::kTextPositioning:
    case PDF::kTextShowing:
      if (!m_inText) BeginText();
      break;
    default:
      break;
  }
  return Dispatch(op);
}

int CContentStreamParser::Dispatch(int op) {
  using namespace PDF;
  switch (op) {
    case kOp_q:
      SaveState();
      return 0;
    case kOpQ:
      if (RestoreState()) {
        m_painter->RestoreGraphicsState();
      } else {
        BSE::Trace("E", "doc pdf", "ERROR: Graphics stack underflow");
        Report(0x80410321);
      }
      return 0;
    case kOp_cm:
      return SetMatrix();
    case kOp_w:
    case kOpJ:
    case kOp_j:
    case kOpM:
    case kOp_ri:
    case kOp_i:
      return SetLineParameter(op);
    case kOp_d:
      return SetDash();
    case kOp_gs:
      return SetExtGState();

    case kOpS:
      return PaintPath(false, true, false, false);
    case kOp_s:
      return PaintPath(false, true, false, true);
    case kOp_f:
    case kOpF:
      return PaintPath(true, false, false, false);
    case kOp_fStar:
      return PaintPath(true, false, true, false);
    case kOpB:
      return PaintPath(true, true, false, false);
    case kOpBStar:
      return PaintPath(true, true, true, false);
    case kOp_b:
      return PaintPath(true, true, false, true);
    case kOp_bStar:
      return PaintPath(true, true, true, true);
    case kOp_n:
      return PaintPath(false, false, false, false);
    case kOpW:
    case kOpWStar:
      m_clip = true;
      m_evenOddClip = op == kOpWStar;
      return 0;

    case kOpCS:
    case kOp_cs:
      return SetColorSpace(op == kOpCS);
    case kOpSC:
    case kOp_sc:
      return SetColor(op == kOpSC, false);
    case kOpSCN:
    case kOp_scn:
      return SetColor(op == kOpSCN, true);
    case kOpG:
    case kOp_g:
      return SetDeviceColor(op == kOpG, DOC::kDeviceGray, 1);
    case kOpRG:
    case kOp_rg:
      return SetDeviceColor(op == kOpRG, DOC::kDeviceRGB, 3);
    case kOpK:
    case kOp_k:
      return SetDeviceColor(op == kOpK, DOC::kDeviceCMYK, 4);

    case kOpBT:
      if (!m_inText) BeginText();
      m_textMatrix = m_textLineMatrix = BSE::CMatrix();
      return 0;
    case kOpET:
      if (m_inText) EndText();
      return 0;
    case kOpTc:
    case kOpTw:
    case kOpTz:
    case kOpTL:
    case kOpTr:
    case kOpTs:
      return SetTextParameter(op);
    case kOpTf:
      return SetFont();
    case kOpTd:
    case kOpTD:
    case kOpTm:
    case kOpTStar:
      return MoveText(op);
    case kOpTj:
    case kOpTJ:
    case kOpNextLineShow:
    case kOpNextLineShowSpaced:
      return ShowText(op);
    case kOp_d0:
      return GetOperandCount() < 2 ? Fail(0x80410503) : 2;
    case kOp_d1:
      return GetOperandCount() < 6 ? Fail(0x80410503) : 6;

    case kOp_sh:
      return PaintShading();
    case kOpBI:
      return PaintInlineImage();
    case kOpDo:
      return PaintXObject();
    case kOpMP:
      return BeginMarkedContent(false, true);
    case kOpDP:
      return BeginMarkedContent(true, true);
    case kOpBMC:
      return BeginMarkedContent(false, false);
    case kOpBDC:
      return BeginMarkedContent(true, false);
    case kOpEMC:
      EndMarkedContent();
      return 0;
    case kOpBX:
      m_compatibility = !m_document->GetVersion().IsPdfA();
      return 0;
    case kOpEX:
      m_compatibility = false;
      return 0;
    default:
      return Fail(0x80410502);  // ID and EI out of place, keywords that are no operators
  }
}

}  // namespace PDFDOC
