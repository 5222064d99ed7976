/*
 * Drives the reading of a content stream. Parse takes over the state of the context, and RunLoop
 * reads operators until the content ends or a token is invalid. ProcessOperator asks PutInOrder
 * first, which follows in m_object whether a page, a path or text is being described, reports
 * operators that stand in the wrong place and mends the order by beginning or ending text;
 * Dispatch then carries out what is allowed. m_isPathOpen is kept apart from m_object, since a
 * path can stay open while text begins.
 */
#include "pdf/content/read/content_parser.h"

#include "bse/error_context.h"
#include "pdf/content/read/nested_run.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/error.h"
#include "pdf/object/values.h"

namespace PDF {
namespace {

// Indexed by m_object, so the order must be that of its values.
constexpr const char* StateNames[] = {"page description", "path object", "clipping path object", "text object"};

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
  // Setting the same context again keeps the state reached so far, and null leaves the state as it
  // is.
  if (context && context != m_context) m_state = context->state;
  m_context = context;
}

bool CContentParser::Parse(CParserContext* context, bool compatibility) {
  if (!context) return false;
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
  m_object = Page;
  m_pen = {};
  m_marks = {};
  m_isPathOpen = m_hasTextMatrix = false;
  if (!placePage) return;
  // The matrix added last acts first on a point: the corner of the box moves to the origin, then
  // the page is turned within its width and height.
  m_state.matrix.Concat(GetRotationMatrix(m_rotation, {0, 0, m_box.GetWidth(), m_box.GetHeight()}));
  m_state.matrix.Concat({1, 0, 0, 1, -m_box.x1, -m_box.y1});
}

bool CContentParser::RunLoop() {
  int result;
  do result = ReadOperands();
  while (result != TokEnd && result != TokInvalid);
  if (m_object == Text) {
    // TokInvalid can mean that a reader stopped on purpose, so just a regular end reports the
    // missing ET. The text is ended in both cases.
    if (result == TokEnd) Report(MissingEndText);
    OnEndText();
  }
  if (m_isPathOpen) {
    Report(PathNotPainted);
    OnEndPath();
  }
  SetContext(nullptr);
  return result == TokEnd;
}

int CContentParser::ProcessOperator(int op) { return PutInOrder(op) ? Dispatch(op) : 0; }

void CContentParser::ReportMisplaced(EContentError code, int op) const {
  if (!IsReported(code)) return;
  auto error = new CError(code);
  error->SetProperty("op", GetKeyword(op).data());
  error->SetProperty("obj", StateNames[m_object]);
  BSE::ReportError(GetErrorContext(), error);
}

// For what every reader accepts, but the standard does not.
void CContentParser::ReportIfValidating(int op) const {
  if (m_document && m_document->GetFile() && m_document->GetFile()->IsValidating())
    ReportMisplaced(MisplacedForConformance, op);
}

// Answers whether the operator is to be carried out.
bool CContentParser::PutInOrder(int op) {
  const EOperatorClass kind = GetOperatorClass(op);
  // Meant are a clipping operator outside a path and segments added after one.
  if (kind == Clipping ? m_object == Page || m_object == Text : kind == PathConstruction && m_object == ClippingPath)
    ReportIfValidating(op);
  switch (m_object) {
    case Page:
      return PutInOrderOnPage(op, kind);
    case Text:
      return PutInOrderInText(op, kind);
    default:
      return PutInOrderInPath(op, kind);
  }
}

// Paths begin with "m" or "re". Anything else begins at the origin; "h" has nothing to close.
bool CContentParser::BeginPath(int op) {
  if (!m_isPathOpen && op != Op_m && op != Op_re) {
    if (op == Op_h) {
      Report(MissingPathStartWarning);
      return false;
    }
    Report(MissingPathStart);
    m_pen.MoveToOrigin(SPathCalls{*this});
  }
  m_isPathOpen = true;
  return true;
}

void CContentParser::BeginTextImplicitly() {
  Report(MissingBeginText);
  OnBeginText();
  // Text that was ended implicitly goes on where it stopped, once. The line matrix is put back
  // last, because setting a text matrix sets both.
  if (std::exchange(m_hasTextMatrix, false)) {
    OnSetTextMatrix(m_pendingTextMatrix);
    m_state.textLineMatrix = m_pendingLineMatrix;
  }
  m_object = Text;
}

void CContentParser::EndTextImplicitly() {
  Report(MissingEndText);
  // Kept before OnEndText for text that may follow without BT.
  m_hasTextMatrix = true;
  m_pendingTextMatrix = m_state.textMatrix;
  m_pendingLineMatrix = m_state.textLineMatrix;
  OnEndText();
  m_object = Page;
}

bool CContentParser::PutInOrderOnPage(int op, EOperatorClass kind) {
  switch (kind) {
    case PathConstruction: {
      // Taken before BeginPath, which sets the flag.
      const bool open = m_isPathOpen;
      if (!BeginPath(op)) return false;
      if (open) ReportMisplaced(MisplacedOperator, op);
      m_object = Path;
      return true;
    }
    case PathPainting:
      if (!m_isPathOpen) {
        Report(EmptyPathPainted);
        return false;
      }
      // The path was left open by a text object; it is painted all the same.
      ReportMisplaced(MisplacedOperator, op);
      m_isPathOpen = false;
      return true;
    case TextObject:
      if (op == Op_ET) {
        ReportMisplaced(MisplacedOperatorWarning, op);
        return false;
      }
      m_hasTextMatrix = false;
      m_object = Text;
      return true;
    case TextPositioning:
    case TextShowing:
      BeginTextImplicitly();
      return true;
    default:
      return true;
  }
}

bool CContentParser::PutInOrderInPath(int op, EOperatorClass kind) {
  switch (kind) {
    case PathConstruction:
      m_isPathOpen = true;
      return true;
    case PathPainting:
      m_object = Page;
      m_isPathOpen = false;
      return true;
    case Clipping:
      m_object = ClippingPath;
      return true;
    case TextObject:
      m_hasTextMatrix = false;
      if (op == Op_ET) {
        ReportMisplaced(MisplacedOperatorWarning, op);
        return false;
      }
      // The path stays open here and can still be painted later.
      m_object = Text;
      return true;
    case TextPositioning:
    case TextShowing:
      BeginTextImplicitly();
      return true;
    case ColorOperator:
      return true;
    default:
      Report(PathNotPainted);
      return true;
  }
}

bool CContentParser::PutInOrderInText(int op, EOperatorClass kind) {
  switch (kind) {
    case SpecialState: {
      // Q is an error if it goes back to a state saved in another text object or outside;
      // otherwise a warning will do. It is carried out in both cases.
      const bool across = op == Op_Q && !m_saved.empty() && m_saved.back().textObject != m_state.textObject;
      ReportMisplaced(across ? MisplacedOperator : MisplacedOperatorWarning, op);
      return true;
    }
    case PathConstruction:
      ReportMisplaced(MisplacedOperator, op);
      return BeginPath(op);
    case PathPainting:
      if (!m_isPathOpen) {
        ReportMisplaced(MisplacedOperator, op);
        return false;
      }
      EndTextImplicitly();
      m_isPathOpen = false;
      return true;
    case TextObject:
      if (op == Op_BT) {
        ReportMisplaced(MisplacedOperatorWarning, op);
        // Text objects do not nest: the second BT just puts the matrix back to the identity, as a
        // new text object would, and is not dispatched.
        OnSetTextMatrix(BSE::CMatrix());
        return false;
      }
      m_object = Page;
      return true;
    case ShadingOperator:
    case InlineImage:
    case XObject:
      // EndTextImplicitly keeps the matrices, so text after the image or shading goes on in its
      // place.
      EndTextImplicitly();
      return true;
    default:
      return true;
  }
}

}  // namespace PDF
