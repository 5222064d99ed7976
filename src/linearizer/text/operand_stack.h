// Reads the tokens of content for the text scanner, and holds the operands of the next operator, the top one last.
#pragma once

#include "linearizer/core/content_reader.h"

class PDOperandStack : public PDStreamToken {
public:
  explicit PDOperandStack(PDScan& scan) : PDStreamToken(PDToken::ArrayStart), m_scan(scan) {}

  // Null at the end, and at what has no place in content. An array is one token. An inline image is two: its data
  // without blanks (none when there is much of it), and "EI".
  PDStreamTokenPtr ReadToken();
  bool WasTooDeep() const { return m_wasTooDeep; }  // tokens have been left out

  // Taking the top operand off. A missing one is empty, or 0.
  PDStreamTokenPtr Take();
  PDString TakeText() { return std::move(Take()->text); }
  double TakeNumber();

private:
  PDStreamTokenPtr ReadNested(PDStreamTokenPtr (PDOperandStack::*read)());
  PDStreamTokenPtr ReadArray();
  PDStreamTokenPtr ReadInlineImage();
  PDString ReadImageData(bool isBase85);

  PDScan& m_scan;
  int m_depth = 0;
  bool m_owesEI = false, m_wasTooDeep = false;
};
