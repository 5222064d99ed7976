// Bottom layer of everything that interprets content streams: collects operands on a stack and hands each operator to
// the derived class, which says how many operands it has used. Operands that nobody uses stay for the next operator.
//
// Faults in the content are reported to the document's error context and never throw.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "pdf/content/read/content_errors.h"
#include "pdf/content/read/content_scanner.h"
#include "pdf/content/read/operators.h"
#include "pdf/object/object.h"

namespace BSE {
class IErrorContext;
}

namespace PDF {

class CDocument;
class CInlineImageReader;

// Marks a form as being interpreted, by which a form that contains itself is found out.
using CContentParserScope = CObjectLock;

class CContentParserBase {
public:
  // The document may be null for content that stands alone (default appearances, glyph procedures).
  CContentParserBase(CDocument* document, BSE::IStream* content);
  virtual ~CContentParserBase();

  // Where faults are reported; the document's context unless set.
  void SetErrorContext(BSE::IErrorContext* context) { m_errorContext = context; }
  BSE::IErrorContext* GetErrorContext() const { return m_errorContext; }
  CDocument* GetDocument() const { return m_document; }

  // Back to the start of the content, with an empty stack.
  virtual void Reset();
  // Reads up to the next operator and handles it. Answers its code, TokEnd at the end of the content (also after a
  // fault that ends it) or TokInvalid when the operator asked to stop.
  virtual int ReadOperands();
  bool HasEndedWithFault() const { return m_hasFault; }  // whether TokEnd came before the end

protected:
  static constexpr int MaxOperands = 20480;
  static constexpr int AllOperands = INT32_MAX, StopReading = -1;  // answers of ProcessOperator

  // Answers the number of operands used (an array or dictionary counts as one), AllOperands, or StopReading.
  virtual int ProcessOperator(int op) = 0;

  // The operand `depth` entries below the top: 1 is the last one. Only for 1 to GetOperandCount().
  const COperand& GetOperand(int depth) const { return m_operands[m_count - depth]; }
  COperand& GetOperand(int depth) { return m_operands[m_count - depth]; }
  int GetOperandCount() const { return m_count; }
  // The last `count` operands as numbers, in their order; false when there are fewer.
  bool GetNumbers(double* values, int count) const {
    if (m_count < count) return false;
    for (int i = 0; i < count; ++i) values[i] = GetOperand(count - i).real;
    return true;
  }
  // The entries between the brackets of the array that ends `depth` entries below the top; nothing if none ends there.
  std::optional<std::span<COperand>> GetArray(int depth);
  void PopOperands(int items);

  // Between BX and EX, except in PDF/A. That is not looked up before, since it takes reading the metadata.
  bool IsInCompatibilitySection() const;

  // Warnings and information are made only if somebody reads them.
  bool IsReported(EContentError code) const;
  void Report(EContentError code) const;
  void Report(EContentError code, const char* property, const char* value) const;
  void Report(EContentError code, const char* property, double value) const;
  void Report(EContentError code, const char* property, int64_t value) const;
  void ReportIfShort(const CInlineImageReader& image) const;

  CContentScanner m_scanner;
  CDocument* m_document;
  // BX and EX. Between them unknown operators are passed over.
  int DelimitCompatibility(int op);

  int64_t m_compatibility = 0;  // the number of sections that are open

private:
  bool Grow();
  int EndWithFault();
  int HandleOperator(int op);
  void Tidy();
  // The number of entries from the opening bracket to the closing one on top.
  int64_t GetSpan(uint32_t opening) const;

  std::vector<COperand> m_operands;
  int m_count = 0;
  bool m_hasFault = false;
  int m_capacity;
  BSE::IErrorContext* m_errorContext = nullptr;
};

}  // namespace PDF
