#include "pdf/content/content_parser.h"

#include <algorithm>

#include "bse/error.h"
#include "bse/error_context.h"
#include "bse/limits.h"
#include "bse/trace.h"
#include "pdf/document/document.h"
#include "pdf/file/conformance.h"
#include "pdf/object/error.h"

namespace PDF {
namespace {

constexpr const char* kStateNames[] = {"page description", "path object", "clipping path object", "text object"};
thread_local int parserDepth = 0;  // forms within forms that are being read

}  // namespace

CContentParser::CContentParser(CDocument* document, BSE::IStream* content, const BSE::CRect& box, int rotation)
    : CContentParserBase(document, content), m_state(document), m_box(box), m_rotation(rotation) {}

CContentParser::~CContentParser() = default;

std::unique_ptr<CContentParser> CContentParser::CreateParser(CDocument* document, BSE::IStream* content,
                                                             const BSE::CRect& box, int rotation) {
  return std::make_unique<CContentParser>(document, content, box, rotation);
}

std::unique_ptr<CParserContext> CContentParser::CreateContext(CDocument* document, const CObjectPtr& resources) {
  return std::make_unique<CParserContext>(document, resources);
}

void CContentParser::SetContext(CParserContext* context) {
  if (context && context != m_context) m_state = context->state;
  m_context = context;
}

bool CContentParser::Parse(CParserContext* context, bool compatibility) {
  if (!context) return false;
  BSE::CNesting level(parserDepth, 50);
  if (!level) return false;
  SetContext(context);
  InitializeState(false);
  if (m_scanner.IsAtEnd()) return true;
  m_compatibility = compatibility;
  return RunLoop();
}

void CContentParser::InitializeState(bool placePage) {
  Reset();
  m_object = kPage;
  m_x = m_y = 0;
  m_isPathOpen = m_hasTextMatrix = false;
  if (!placePage) return;
  const double width = m_box.GetWidth(), height = m_box.GetHeight();
  switch (BSE::NormalizeDegrees(m_rotation)) {
    case 90:
      m_state.matrix.Concat({0, -1, 1, 0, 0, width});
      break;
    case 180:
      m_state.matrix.Concat({-1, 0, 0, -1, width, height});
      break;
    case 270:
      m_state.matrix.Concat({0, 1, -1, 0, height, 0});
      break;
    default:
      break;
  }
  m_state.matrix.Concat({1, 0, 0, 1, -m_box.x1, -m_box.y1});
}

bool CContentParser::RunLoop() {
  int result;
  do result = ReadOperands();
  while (result != kTokenEnd && result != kTokenInvalid);
  if (m_object == kText) {
    Report(0x80410513);
    OnEndText();
  }
  if (m_isPathOpen) {
    if (IsReported(0)) Report(0x00410516);
    OnEndPath();
  }
  SetContext(nullptr);
  return result == kTokenEnd;
}

int CContentParser::ProcessOperator(int op) { return PutInOrder(op) ? Dispatch(op) : 0; }

void CContentParser::ReportMisplaced(unsigned code, int op) const {
  if (!IsReported(code & 0x80008000)) return;
  auto error = new CError(code);
  error->SetProperty("op", GetOperatorName(op));
  error->SetProperty("obj", kStateNames[m_object]);
  BSE::ReportError(GetErrorContext(), error);
}

// Answers whether the operator is to be carried out.
bool CContentParser::PutInOrder(int op) {
  const EOperatorClass kind = GetOperatorClass(op);
  switch (m_object) {
    case kPage:
      return PutInOrderOnPage(op, kind);
    case kText:
      return PutInOrderInText(op, kind);
    default:
      return PutInOrderInPath(op, kind);
  }
}

// Paths begin with "m" or "re". Anything else begins at the origin; "h" has nothing to close.
bool CContentParser::BeginPath(int op) {
  if (!m_isPathOpen && op != kOp_m && op != kOp_re) {
    if (op == kOp_h) {
      Report(0x00418514);
      return false;
    }
    Report(0x80410514);
    OnMoveTo(0, 0);
    m_x = m_y = 0;
  }
  m_isPathOpen = true;
  return true;
}

void CContentParser::BeginTextImplicitly() {
  Report(0x80410512);
  OnBeginText();
  if (m_hasTextMatrix) OnSetTextMatrix(m_pendingTextMatrix);
  m_hasTextMatrix = false;
  m_object = kText;
}

void CContentParser::EndTextImplicitly() {
  Report(0x80410513);
  m_hasTextMatrix = true;
  m_pendingTextMatrix = m_state.textLineMatrix;
  OnEndText();
  m_object = kPage;
}

bool CContentParser::PutInOrderOnPage(int op, EOperatorClass kind) {
  switch (kind) {
    case kPathConstruction: {
      const bool open = m_isPathOpen;
      if (!BeginPath(op)) return false;
      if (open) ReportMisplaced(0x8041051A, op);
      m_object = kPath;
      return true;
    }
    case kPathPainting:
      if (!m_isPathOpen) {
        if (IsReported(0)) Report(0x00410518);
        return false;
      }
      ReportMisplaced(0x8041051A, op);
      m_isPathOpen = false;
      return true;
    case kTextObject:
      if (op == kOpET) {
        ReportMisplaced(0x0041851A, op);
        return false;
      }
      m_hasTextMatrix = false;
      m_object = kText;
      return true;
    case kTextPositioning:
    case kTextShowing:
      BeginTextImplicitly();
      return true;
    default:
      return true;
  }
}

bool CContentParser::PutInOrderInPath(int op, EOperatorClass kind) {
  switch (kind) {
    case kPathConstruction:
      m_isPathOpen = true;
      return true;
    case kPathPainting:
      m_object = kPage;
      m_isPathOpen = false;
      return true;
    case kClipping:
      m_object = kClippingPath;
      return true;
    case kTextObject:
      m_hasTextMatrix = false;
      if (op == kOpET) {
        ReportMisplaced(0x0041851A, op);
        return false;
      }
      m_object = kText;
      return true;
    case kTextPositioning:
    case kTextShowing:
      BeginTextImplicitly();
      return true;
    case kColorOperator:
      return true;
    default:
      if (IsReported(0)) Report(0x00410516);
      return true;
  }
}

bool CContentParser::PutInOrderInText(int op, EOperatorClass kind) {
  switch (kind) {
    case kSpecialState: {
      const bool across = op == kOpQ && !m_saved.empty() && m_saved.back().textObject != m_state.textObject;
      ReportMisplaced(across ? 0x8041051A : 0x0041851A, op);
      return true;
    }
    case kPathConstruction:
      ReportMisplaced(0x8041051A, op);
      return BeginPath(op);
    case kPathPainting:
      if (!m_isPathOpen) {
        ReportMisplaced(0x8041051A, op);
        return false;
      }
      EndTextImplicitly();
      m_isPathOpen = false;
      return true;
    case kTextObject:
      if (op == kOpBT) {
        ReportMisplaced(0x0041851A, op);
        OnSetTextMatrix(BSE::CMatrix());
        return false;
      }
      m_object = kPage;
      return true;
    case kShadingOperator:
    case kInlineImage:
    case kXObject:
      EndTextImplicitly();
      return true;
    default:
      return true;
  }
}

}  // namespace PDF
