// The inputs through which the tokenizer reads content and CMaps that lie in memory.
#pragma once

#include "linearizer/core/input.h"

class PDPage;

using PDText_BufInput = PDBufferInput;

// A content stream, and what the scanner needs to go on with it when a form that it draws has ended.
struct PDText_PageInput : PDText_BufInput {
  using PDText_BufInput::PDText_BufInput;

  std::shared_ptr<PDPage> context;  // the page or form whose resources apply; null for none
  int readAhead = ' ';              // the tokenizer's current character
  size_t outerStates = 0;           // saved graphics states that this stream cannot restore
};
