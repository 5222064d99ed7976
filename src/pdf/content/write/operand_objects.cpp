// Operands of a content operator, turned back into an object.
#include <span>

#include "pdf/content/read/content_errors.h"
#include "pdf/content/write/content_generator.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

// Reads by recursive descent from the front of m_rest. A null result can be a real null or an
// error, so a caller has to ask IsMalformed as well.
class COperandReader {
public:
  explicit COperandReader(std::span<const COperand> operands) : m_rest(operands) {}
  bool IsMalformed() const { return m_isMalformed; }
  bool IsAtEnd() const { return m_rest.empty(); }

  CObjectPtr Read(int depth) {
    // At the nesting limit nothing more is taken; a blank operand stands in, as it does when Take
    // finds none left.
    const COperand operand = depth < MaxObjectNesting ? Take() : COperand();
    switch (operand.kind) {
      case TokNull:
        return nullptr;
      case TokFalse:
      case TokTrue:
        return MakeBoolean(operand.kind == TokTrue);
      case TokInteger:
        return MakeInteger(operand.integer);
      case TokReal:
        return MakeReal(operand.real);
      case TokString:
        return MakeString(operand.GetText());
      case TokName:
        return MakeName(operand.text);
      case TokArrayBegin:
        return ReadArray(depth + 1);
      case TokDictBegin:
        return ReadDictionary(depth + 1);
      default:
        m_isMalformed = true;
        return nullptr;
    }
  }

private:
  COperand Take() {
    if (m_rest.empty()) return {};
    return std::exchange(m_rest, m_rest.subspan(1)).front();
  }

  // Takes the end token itself. For [1 2] it answers true before 1 and before 2, then takes the
  // bracket and answers false. Without operands it still answers true, so that the read that
  // follows meets the missing end.
  bool GoesOnBefore(EToken end) {
    if (m_isMalformed) return false;
    return m_rest.empty() || m_rest.front().kind != end || Take().kind != end;
  }

  CObjectPtr ReadArray(int depth) {
    CObjectPtr array = MakeArray();
    while (GoesOnBefore(TokArrayEnd)) array->Add(Read(depth));
    return array;
  }

  CObjectPtr ReadDictionary(int depth) {
    CObjectPtr dictionary = MakeDictionary();
    while (GoesOnBefore(TokDictEnd)) {
      const COperand key = Take();
      // Plain assignment loses no earlier error, since GoesOnBefore lets none through. It has to
      // come before Read, whose own error it would otherwise overwrite.
      m_isMalformed = !key.IsName();
      if (key.IsName()) AddEntries(dictionary, {{key.text, Read(depth)}});
    }
    return dictionary;
  }

  std::span<const COperand> m_rest;
  bool m_isMalformed = false;
};

}  // namespace

CObjectPtr ObjectFromOperands(BSE::IErrorContext* context, const COperand* operands, int count) {
  COperandReader reader({operands, size_t(std::max(count, 0))});
  CObjectPtr object = reader.Read(0);
  if (reader.IsMalformed()) {
    BSE::ReportError(context, new BSE::CError(InvalidOperator));
    return nullptr;
  }
  // Surplus operands are reported but do not cost the object: 5 6 gives the integer 5.
  if (!reader.IsAtEnd()) BSE::ReportError(context, new BSE::CError(WrongOperandCount));
  return object;
}

}  // namespace PDF
