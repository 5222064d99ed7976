/*
 * Runs content as a stack machine: the scanner fills the slot above the stack, operands stay
 * there, and an operator goes to ProcessOperator, whose answer decides how many are popped. The
 * size of m_operands is only the room, while m_count is the depth in use. A closing bracket stores
 * the length of its whole array or dictionary, which lets PopOperands drop it as one item. Names
 * and strings point into the scanner's memory, so the stack must let go of them before the scanner
 * releases it.
 */
#include "pdf/content/content_parser_base.h"

#include <algorithm>

#include "bse/error_context.h"
#include "bse/error_handler.h"
#include "bse/limits.h"
#include "pdf/document/document.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/error.h"

namespace PDF {

CContentParserBase::CContentParserBase(CDocument* document, BSE::IStream* content)
    : m_scanner(content),
      m_document(document),
      m_operands(170),
      m_errorContext(document ? document->GetErrorContext() : nullptr) {}

CContentParserBase::~CContentParserBase() = default;

// The stack is emptied first because rewinding releases the texts its operands point to. A stream
// that cannot rewind shows up as the end of the content at the next read.
void CContentParserBase::Reset() {
  m_count = 0;
  m_compatibility = false;
  m_scanner.Rewind();
}

// Room goes from 170 to 4096 and then to kMaxOperands. Resizing moves the entries, so hold no
// reference to an operand across this call.
bool CContentParserBase::Grow() {
  if (m_operands.size() >= kMaxOperands) {
    Report(0x80410504);
    return false;
  }
  m_operands.resize(m_operands.size() < 4096 ? 4096 : kMaxOperands);
  return true;
}

// Inner brackets are passed in one step, so closing thousands of them is cheap.
int64_t CContentParserBase::GetSpan(uint32_t opening) const {
  const uint32_t closing = opening + 1;
  int64_t index = m_count - 1;
  while (index >= 0 && m_operands[index].kind != opening)
    index -= m_operands[index].kind == closing ? m_operands[index].integer : 1;
  // For "[ 1 2 ]" the opening bracket is at 0 and m_count is still 3, which gives 4 entries.
  // Without an opening bracket the answer is one more than the depth once the closing one is
  // counted, which PopOperands takes as an underflow.
  return index < 0 ? m_count + 2 : m_count - index + 1;
}

int CContentParserBase::ReadOperands() {
  for (;;) {
    if (m_count == static_cast<int>(m_operands.size()) && !Grow()) return kTokenEnd;
    COperand& operand = m_operands[m_count];
    const uint32_t kind = m_scanner.Next(operand);
    if (kind <= kTokenDictionaryEnd) {
      // Relies on the code of a closing bracket being one above that of its opening bracket.
      if (kind == kTokenArrayEnd || kind == kTokenDictionaryEnd) operand.integer = GetSpan(kind - 1);
      ++m_count;
      continue;
    }
    if (kind >= kTokenOperator) {
      int used = ProcessOperator(static_cast<int>(kind));
      // A stop leaves the operands and their texts as they were.
      if (used < 0) return kTokenInvalid;
      if (used == kAllOperands)
        m_count = 0;
      else if (used > 0)
        PopOperands(used);
      if (m_count == 0 || m_scanner.HasManyTexts()) ReleaseTexts();
      return static_cast<int>(kind);
    }
    switch (kind) {
      case kTokenUnknown:
        Report(0x80410502);
        return kTokenEnd;
      case kTokenEnd:
        if (m_count > 0) Report(0x80410503);
        m_count = 0;
        return kTokenEnd;
      case kTokenInvalid:
        Report(0x80410501);
        return kTokenEnd;
      default:
        return static_cast<int>(kind);
    }
  }
}

// Operands that nobody has used keep their texts. Few ever do, so when texts pile up above them they are given up.
void CContentParserBase::ReleaseTexts() {
  auto hasText = [](const COperand& operand) { return operand.IsString() || operand.IsName(); };
  // A stack of numbers alone can stay, as it holds no pointers into the released memory.
  if (std::any_of(m_operands.begin(), m_operands.begin() + m_count, hasText)) m_count = 0;
  m_scanner.ReleaseTexts();
}

void CContentParserBase::PopOperands(int items) {
  for (; items > 0; --items) {
    if (m_count == 0) {
      Report(0x80410504);
      return;
    }
    const COperand& top = m_operands[m_count - 1];
    // With "5 [ 1 2 ]" on the stack, popping one item removes four entries and leaves the 5.
    int64_t span = top.kind == kTokenArrayEnd || top.kind == kTokenDictionaryEnd ? top.integer : 1;
    if (span > m_count) {
      m_count = 0;
      Report(0x80410504);
      return;
    }
    m_count -= static_cast<int>(span);
  }
}

// Kinds are not checked: the scanner sets real to 0 for anything but a number, so a name counts as
// 0 here.
bool CContentParserBase::GetNumbers(double* values, int count) const {
  if (m_count < count) return false;
  for (int i = 0; i < count; ++i) values[i] = m_operands[m_count - count + i].real;
  return true;
}

void CContentParserBase::Report(unsigned code) const { BSE::ReportError(m_errorContext, new CError(code)); }

namespace {
template <class T>
void ReportWith(BSE::IErrorContext* context, unsigned code, const char* property, T value) {
  auto error = new CError(code);
  error->SetProperty(property, value);
  BSE::ReportError(context, error);
}
}  // namespace

void CContentParserBase::Report(unsigned code, const char* property, const char* value) const {
  ReportWith(m_errorContext, code, property, value);
}
void CContentParserBase::Report(unsigned code, const char* property, double value) const {
  ReportWith(m_errorContext, code, property, value);
}
void CContentParserBase::Report(unsigned code, const char* property, int64_t value) const {
  ReportWith(m_errorContext, code, property, value);
}

bool CContentParserBase::IsReported(unsigned weight) const {
  BSE::CErrorHandler* handler = m_errorContext ? m_errorContext->GetErrorHandler() : nullptr;
  return handler && handler->GetThreshold() <= weight;
}

CObjectPtr CContentParserBase::ReadObject(const COperand& token, int depth) {
  if (depth > BSE::MaxNesting) return nullptr;
  COperand next;
  switch (token.kind) {
    case kTokenFalse:
      return new CBooleanObject(false);
    case kTokenTrue:
      return new CBooleanObject(true);
    case kTokenInteger:
      return new CIntegerObject(token.integer);
    case kTokenReal:
      return new CRealObject(token.real);
    case kTokenString:
      return new CStringObject(CString(token.GetText()));
    case kTokenName:
      return new CNameObject(token.text);
    case kTokenArrayBegin: {
      CObjectPtr array = new CArrayObject;
      // A token from kTokenFileKeyword upwards also ends the array, so one that is never closed
      // cannot swallow operators.
      while (m_scanner.Next(next) != kTokenArrayEnd && next.kind < kTokenFileKeyword)
        array->Add(ReadObject(next, depth + 1));
      return array;
    }
    case kTokenDictionaryBegin: {
      CObjectPtr dictionary = new CDictionaryObject;
      while (m_scanner.Next(next) == kTokenName) {
        // The key is copied because reading the value overwrites `next`.
        std::string key(next.GetText());
        m_scanner.Next(next);
        dictionary->AddEntry(key.c_str(), ReadObject(next, depth + 1));
      }
      return dictionary;
    }
    default:
      return nullptr;
  }
}

}  // namespace PDF
