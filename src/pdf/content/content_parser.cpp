/*
 * Runs a content stream and keeps its operators in a workable order. Parse attaches a context,
 * resets the state and reads until the end or an invalid token. ProcessOperator first lets
 * PutInOrder compare an operator with the object it stands in, which may begin or end text, start
 * a path or refuse the operator, and only then dispatches it. The current object is in m_object,
 * while m_isPathOpen is kept apart from it, since a path can stay open while text begins and ends.
 */
#include "pdf/content/content_parser.h"

#include "bse/error_context.h"
#include "pdf/content/nested_run.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/error.h"
#include "pdf/object/values.h"

namespace PDF {
namespace {

// Indexed by m_object, so the order must be that of its enumeration.
constexpr const char* kStateNames[] = {"page description", "path object", "clipping path object", "text object"};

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
  // The state is taken over only from a new context; setting the same one again keeps what the
  // content has changed since.
  if (context && context != m_context) m_state = context->state;
  m_context = context;
}

bool CContentParser::Parse(CParserContext* context, bool compatibility) {
  if (!context) return false;
  // Counts as a nested run until Parse returns, and tests false when no further run may begin.
  const CNestedRun run;
  if (!run) return false;
  SetContext(context);
  InitializeState(false);
  if (m_scanner.IsAtEnd()) return true;
  m_compatibility = compatibility;
  return RunLoop();
}

void CContentParser::InitializeState(bool placePage) {
  Reset();
  m_object = kPage;
  m_pen = {};
  m_marks = {};
  m_isPathOpen = m_hasTextMatrix = false;
  if (!placePage) return;
  // The rotation is made for a box at the origin, so the shift concatenated after it has to act on
  // points first: the corner x1, y1 goes to 0, 0 and is then rotated.
  m_state.matrix.Concat(GetRotationMatrix(m_rotation, {0, 0, m_box.GetWidth(), m_box.GetHeight()}));
  m_state.matrix.Concat({1, 0, 0, 1, -m_box.x1, -m_box.y1});
}

bool CContentParser::RunLoop() {
  int result;
  do result = ReadOperands();
  while (result != kTokenEnd && result != kTokenInvalid);
  // Whatever the content leaves open is ended here, so that each begin gets its end. This must
  // come before the context is detached, as the callbacks may still need it.
  if (m_object == kText) {
    Report(kMissingEndText);
    OnEndText();
  }
  if (m_isPathOpen) {
    Report(kPathNotPainted);
    OnEndPath();
  }
  SetContext(nullptr);
  return result == kTokenEnd;
}

int CContentParser::ProcessOperator(int op) { return PutInOrder(op) ? Dispatch(op) : 0; }

void CContentParser::ReportMisplaced(EContentError code, int op) const {
  // Asked first, so that no error object is made for a code that nobody wants.
  if (!IsReported(code)) return;
  auto error = new CError(code);
  error->SetProperty("op", GetOperatorName(op));
  error->SetProperty("obj", kStateNames[m_object]);
  BSE::ReportError(GetErrorContext(), error);
}

// For what every reader accepts, but the standard does not.
void CContentParser::ReportIfValidating(int op) const {
  if (m_document && m_document->GetFile() && m_document->GetFile()->IsValidating())
    ReportMisplaced(kMisplacedForConformance, op);
}

// Answers whether the operator is to be carried out.
bool CContentParser::PutInOrder(int op) {
  const EOperatorClass kind = GetOperatorClass(op);
  // Judged before the methods below change m_object, because the report names the object that the
  // operator was found in.
  if (kind == kClipping ? m_object == kPage || m_object == kText
                        : kind == kPathConstruction && m_object == kClippingPath)
    ReportIfValidating(op);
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
  // A path that starts with "10 10 l" thus becomes a line from 0, 0 to 10, 10.
  if (!m_isPathOpen && op != kOp_m && op != kOp_re) {
    if (op == kOp_h) {
      Report(kMissingPathStartWarning);
      return false;
    }
    Report(kMissingPathStart);
    m_pen.MoveToOrigin(CPathCalls{*this});
  }
  m_isPathOpen = true;
  return true;
}

void CContentParser::BeginTextImplicitly() {
  Report(kMissingBeginText);
  // The saved matrix is set after OnBeginText, which starts a new text object. Text that was
  // interrupted, say by an image, so goes on from its old line.
  OnBeginText();
  if (m_hasTextMatrix) OnSetTextMatrix(m_pendingTextMatrix);
  m_hasTextMatrix = false;
  m_object = kText;
}

void CContentParser::EndTextImplicitly() {
  Report(kMissingEndText);
  m_hasTextMatrix = true;
  // Saved before OnEndText, while the text object is still there. An explicit BT drops it again by
  // clearing m_hasTextMatrix.
  m_pendingTextMatrix = m_state.textLineMatrix;
  OnEndText();
  m_object = kPage;
}

bool CContentParser::PutInOrderOnPage(int op, EOperatorClass kind) {
  switch (kind) {
    case kPathConstruction: {
      // Remembered before BeginPath sets the flag: a path still open on the page was interrupted,
      // and going on with it is reported.
      const bool open = m_isPathOpen;
      if (!BeginPath(op)) return false;
      if (open) ReportMisplaced(kMisplacedOperator, op);
      m_object = kPath;
      return true;
    }
    case kPathPainting:
      if (!m_isPathOpen) {
        Report(kEmptyPathPainted);
        return false;
      }
      ReportMisplaced(kMisplacedOperator, op);
      m_isPathOpen = false;
      return true;
    case kTextObject:
      // The text may have been ended implicitly before, so a late ET must not end it twice.
      if (op == kOpET) {
        ReportMisplaced(kMisplacedOperatorWarning, op);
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
      // The path stays open after W or W*, until a painting operator ends it.
      m_object = kClippingPath;
      return true;
    case kTextObject:
      // An explicit BT or ET puts an end to any interrupted text, so its matrix must not come
      // back.
      m_hasTextMatrix = false;
      if (op == kOpET) {
        ReportMisplaced(kMisplacedOperatorWarning, op);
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
      // Other operators are carried out in the middle of the path, which stays open and can still
      // be painted.
      Report(kPathNotPainted);
      return true;
  }
}

bool CContentParser::PutInOrderInText(int op, EOperatorClass kind) {
  switch (kind) {
    case kSpecialState: {
      // Restoring a state that was saved in another text object is the graver case, as it reaches
      // across the bounds of this one; otherwise a warning is enough.
      const bool across = op == kOpQ && !m_saved.empty() && m_saved.back().textObject != m_state.textObject;
      ReportMisplaced(across ? kMisplacedOperator : kMisplacedOperatorWarning, op);
      return true;
    }
    case kPathConstruction:
      ReportMisplaced(kMisplacedOperator, op);
      // m_object stays at text, and only m_isPathOpen remembers the path until it is painted.
      return BeginPath(op);
    case kPathPainting:
      if (!m_isPathOpen) {
        ReportMisplaced(kMisplacedOperator, op);
        return false;
      }
      EndTextImplicitly();
      m_isPathOpen = false;
      return true;
    case kTextObject:
      if (op == kOpBT) {
        ReportMisplaced(kMisplacedOperatorWarning, op);
        // Text objects don't nest. The second BT only has its matrix reset and isn't dispatched,
        // so a single ET still closes the text.
        OnSetTextMatrix(BSE::CMatrix());
        return false;
      }
      m_object = kPage;
      return true;
    case kShadingOperator:
    case kInlineImage:
    case kXObject:
      // These can't stand in text, so it is interrupted and its line matrix kept for any text that
      // follows.
      EndTextImplicitly();
      return true;
    default:
      return true;
  }
}

}  // namespace PDF
