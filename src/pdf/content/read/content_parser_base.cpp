/*
 * Tokens go from the scanner straight into the slot above the top of an operand stack until an
 * operator arrives; ProcessOperator then tells how many operands to pop. A closing bracket carries
 * the length of its array or dictionary, and popping and array access rely on that to treat the
 * whole as one operand. The texts of the operands are released only when the stack is empty. A
 * fault that ends the reading gives the caller TokEnd like the real end, and only m_hasFault tells
 * the two apart.
 */
#include "pdf/content/read/content_parser_base.h"

#include "bse/error_catalog.h"
#include "bse/error_context.h"
#include "bse/error_handler.h"
#include "pdf/content/read/inline_image.h"
#include "pdf/content/read/nested_run.h"
#include "pdf/document/document.h"
#include "pdf/object/error.h"

namespace PDF {
namespace {

constexpr int FirstCapacity = 170, SecondCapacity = 4096;
constexpr size_t TidyTexts = 1024, MaxLeftoverTexts = 65536;  // bytes
constexpr int OperatorWork = 40;

template <class T>
void ReportWith(BSE::IErrorContext* context, unsigned code, const char* property, T value) {
  auto error = new CError(code);
  error->SetProperty(property, value);
  BSE::ReportError(context, error);
}

}  // namespace

CContentParserBase::CContentParserBase(CDocument* document, BSE::IStream* content)
    : m_scanner(content),
      m_document(document),
      m_operands(FirstCapacity),
      m_capacity(FirstCapacity),
      m_errorContext(document ? document->GetErrorContext() : nullptr) {}

CContentParserBase::~CContentParserBase() = default;

bool CContentParserBase::IsInCompatibilitySection() const {
  return m_compatibility && !(m_document && m_document->GetVersion().IsPdfA());
}

void CContentParserBase::Reset() {
  m_count = 0;
  m_compatibility = 0;
  m_hasFault = false;
  m_scanner.Rewind();
}

// The stack grows from 170 to 4096 to 20480 entries; a request beyond that is a fault. Resizing
// may move the entries, so no reference or span into the stack may be kept across a read.
bool CContentParserBase::Grow() {
  if (m_capacity == MaxOperands) {
    Report(OperandStackFault);
    return false;
  }
  m_capacity = m_capacity < SecondCapacity ? SecondCapacity : MaxOperands;
  m_operands.resize(m_capacity);
  return true;
}

// Inner brackets are passed in one step, so closing thousands of them is cheap.
int64_t CContentParserBase::GetSpan(uint32_t opening) const {
  // The closing bracket lies in the slot at m_count and is not counted yet. In "[ 1 [ 2 3 ] ]" the
  // inner one, at 5, finds its opening at 2: span 4. The outer one, at 6, steps from 5 over those
  // 4 entries to 1, then to 0: span 7.
  const uint32_t closing = opening + 1;
  int64_t index = m_count - 1;
  while (index >= 0 && m_operands[index].kind != opening)
    index -= m_operands[index].kind == closing ? m_operands[index].integer : 1;
  // Without an opening the span is one more than the stack holds once this bracket is counted, by
  // which PopOperands and GetArray recognise it.
  return index < 0 ? m_count + 2 : m_count - index + 1;
}

int CContentParserBase::ReadOperands() {
  if (!CNestedRun::Spend(OperatorWork)) return EndWithFault();
  uint32_t kind;
  do {
    if (m_count == m_capacity && !Grow()) return EndWithFault();
    COperand& operand = m_operands[m_count];
    kind = m_scanner.Next(operand);
    if (kind >= FirstOperator) return HandleOperator(static_cast<int>(kind));
    if (kind == TokArrayEnd || kind == TokDictEnd) operand.integer = GetSpan(kind - 1);
    // Only operands are counted; the slot of any other token is written again by the next one.
    m_count += kind < FirstFileKeyword;
  } while (kind < FirstFileKeyword);

  // In a compatibility section an unknown operator takes its operands with it and reading can go
  // on; elsewhere it ends the reading as a fault.
  if (kind == TokUnknown && m_compatibility > 0) {
    m_count = 0;
    Tidy();
    return TokUnknown;
  }
  if (kind < TokUnknown) return static_cast<int>(kind);
  if (kind != TokEnd)
    Report(kind == TokUnknown ? InvalidOperator : UnexpectedToken);
  else if (m_count > 0)
    Report(WrongOperandCount);
  m_count = 0;
  return kind == TokEnd ? TokEnd : EndWithFault();
}

int CContentParserBase::EndWithFault() {
  m_hasFault = true;
  return TokEnd;
}

inline int CContentParserBase::HandleOperator(int op) {
  const int used = ProcessOperator(op);
  // A request to stop leaves the operands where they are.
  if (used < 0) return TokInvalid;
  if (used == AllOperands)
    m_count = 0;
  else
    PopOperands(used);
  // With an empty stack and no more than 1024 bytes of text, the release waits for a later
  // operator.
  if (m_count > 0 || m_scanner.GetTextSize() > TidyTexts) Tidy();
  return op;
}

int CContentParserBase::DelimitCompatibility(int op) {
  // A stray EX stops at zero, so a BX after it still opens a section.
  m_compatibility = std::max<int64_t>(m_compatibility + (op == Op_BX ? 1 : -1), 0);
  return 0;
}

// Operands that nobody has used stay, and so do their texts. A writer that gives every operator one too many would fill
// the stack that way, so once they pile up they are dropped.
void CContentParserBase::Tidy() {
  if (m_count > MaxOperands / 2 || m_scanner.GetTextSize() > MaxLeftoverTexts) m_count = 0;
  if (m_count == 0) m_scanner.ReleaseTexts();
}

void CContentParserBase::PopOperands(int items) {
  for (; items > 0; --items) {
    if (m_count == 0) {
      Report(OperandStackFault);
      return;
    }
    const COperand& top = m_operands[m_count - 1];
    int64_t span = top.kind == TokArrayEnd || top.kind == TokDictEnd ? top.integer : 1;
    if (span > m_count) {
      m_count = 0;
      Report(OperandStackFault);
      return;
    }
    m_count -= static_cast<int>(span);
  }
}

std::optional<std::span<COperand>> CContentParserBase::GetArray(int depth) {
  if (m_count < depth || GetOperand(depth).kind != TokArrayEnd) return std::nullopt;
  const int64_t elements = GetOperand(depth).integer - 2;
  // The opening bracket must be on the stack too, below the elements; for a closing bracket
  // without one, depth + elements equals m_count.
  if (depth + elements >= m_count) return std::nullopt;
  return std::span(&GetOperand(depth) - elements, elements);
}

bool CContentParserBase::IsReported(EContentError code) const {
  // Errors pass whatever the threshold is; anything milder needs a handler whose threshold is low
  // enough.
  if (code & BSE::ErrorBit) return true;
  const BSE::CErrorHandler* handler = m_errorContext ? m_errorContext->GetErrorHandler() : nullptr;
  return handler && handler->GetThreshold() <= (code & BSE::SeverityBits);
}

void CContentParserBase::Report(EContentError code) const {
  if (IsReported(code)) BSE::ReportError(m_errorContext, new CError(code));
}

void CContentParserBase::Report(EContentError code, const char* property, const char* value) const {
  ReportWith(m_errorContext, code, property, value);
}
void CContentParserBase::Report(EContentError code, const char* property, double value) const {
  ReportWith(m_errorContext, code, property, value);
}
void CContentParserBase::Report(EContentError code, const char* property, int64_t value) const {
  ReportWith(m_errorContext, code, property, value);
}

void CContentParserBase::ReportIfShort(const CInlineImageReader& image) const {
  if (image.GetActualSize() >= image.GetExpectedSize()) return;
  auto error = new CError(ShortImageData);
  error->SetProperty("l1", image.GetExpectedSize());
  error->SetProperty("l2", image.GetActualSize());
  BSE::ReportError(m_errorContext, error);
}

}  // namespace PDF
