// Bottom layer of everything that interprets content streams: collects operands on a stack and hands each operator to
// the derived class, which says how many operands it has used. Operands that nobody uses stay for the next operator.
//
// Faults in the content are reported to the document's error context and never throw.
#pragma once

#include <memory>
#include <vector>

#include "pdf/content/content_scanner.h"
#include "pdf/content/operators.h"
#include "pdf/object/object.h"

namespace BSE {
class IErrorContext;
}

namespace PDF {

class CDocument;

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
  // Reads up to the next operator and handles it. Answers its code, kTokenEnd at the end of the content (also after a
  // fault that ends it) or kTokenInvalid when the operator asked to stop.
  virtual int ReadOperands();

protected:
  static constexpr int kMaxOperands = 20480;
  static constexpr int kAllOperands = INT32_MAX;  // an answer of ProcessOperator

  // Answers the number of operands used (an array or dictionary counts as one), kAllOperands, or -1 to stop.
  virtual int ProcessOperator(int op) = 0;

  // The operand `depth` entries below the top: 1 is the last one. Only for 1 to GetOperandCount().
  const COperand& GetOperand(int depth) const { return m_operands[m_count - depth]; }
  COperand& GetOperand(int depth) { return m_operands[m_count - depth]; }
  int GetOperandCount() const { return m_count; }
  // The last `count` operands as numbers, in their order; false when there are fewer.
  bool GetNumbers(double* values, int count) const;
  void PopOperands(int items);

  void Report(unsigned code) const;
  void Report(unsigned code, const char* property, const char* value) const;
  void Report(unsigned code, const char* property, double value) const;
  void Report(unsigned code, const char* property, int64_t value) const;
  // Whether reports of this weight have any reader: 0 for information, 0x8000 for warnings, 0x80000000 for errors.
  bool IsReported(unsigned weight) const;

  // Reads one object (a dictionary's value, for instance) from the scanner, starting at `token`.
  CObjectPtr ReadObject(const COperand& token, int depth = 0);

  CContentScanner m_scanner;
  CDocument* m_document;
  bool m_compatibility = false;  // between BX and EX

private:
  bool Grow();
  void ReleaseTexts();
  // The number of entries from the opening bracket to the closing one on top.
  int64_t GetSpan(uint32_t opening) const;

  std::vector<COperand> m_operands;
  int m_count = 0;
  BSE::IErrorContext* m_errorContext = nullptr;
};

}  // namespace PDF
