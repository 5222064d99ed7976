// Reads page content as a sequence of operations, each an operator with its operands.
#pragma once

#include "linearizer/core/arrays.h"
#include "linearizer/core/scan.h"

class PDObj;
struct PDStreamToken;
using PDStreamTokenPtr = std::unique_ptr<PDStreamToken>;
using PDElementArray = PDArr<PDStreamTokenPtr>;

struct PDStreamToken {
  explicit PDStreamToken(PDToken kind = PDToken::End, PDString text = {}) : kind(kind), text(std::move(text)) {}

  PDToken kind;             // Integer stands for all numbers, ArrayStart for a whole array
  PDString text;            // of an operation, all of its source
  PDString name;            // of an operation; "ID" for the data of an inline image
  PDElementArray operands;  // of an operation; or the elements of an array
  int64_t offset = -1;      // of an operation in the content
};

class PDContentReader {
public:
  explicit PDContentReader(PDString content) : m_content(std::move(content)) {}
  explicit PDContentReader(const PDObj& page) : PDContentReader(ReadContents(page)) {}

  // The decoded content streams of a page, each followed by a blank.
  static PDString ReadContents(const PDObj& page);

  // Null at the end, and at what has no place in content.
  PDStreamTokenPtr ReadElement();
  // An inline image is three operations: "BI", "ID" with the entries and the data as its operands, and "EI".
  PDStreamTokenPtr NextOperation();

private:
  PDStreamTokenPtr ReadArray();
  PDStreamTokenPtr ReadImageData();

  const PDString m_content;
  PDBufferInput m_input{m_content};
  PDScan m_scan{m_input, false};
  int64_t m_elementStart = 0, m_elementEnd = 0;  // of the token that was read last
  int m_depth = 0;
  bool m_owesEI = false;
};
