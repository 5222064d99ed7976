// An operand of a content operator, as the tokenizer collects them on its stack.
//
// Arrays and dictionaries lie flat on the stack: their opening bracket, their elements and their closing bracket are
// entries of their own, and the closing one knows how many entries the run has.
#pragma once

#include <cstdint>
#include <string_view>

#include "pdf/object/token.h"

namespace PDF {

struct COperand {
  uint32_t kind = TokInvalid;  // an EToken
  uint32_t length = 0;         // of the text
  double real = 0.0;           // numbers, also integers; 0 for all others
  union {
    int64_t integer = 0;  // numbers, truncated; 1 for true; the number of entries for a closing bracket
    const char* text;     // strings and names, with a NUL behind; valid until the operator has been handled
  };

  bool IsNumber() const { return kind == TokInteger || kind == TokReal; }
  bool IsString() const { return kind == TokString; }
  bool IsName() const { return kind == TokName; }
  // The bytes of a string or name; empty for all others.
  std::string_view GetText() const {
    return IsString() || IsName() ? std::string_view(text, length) : std::string_view();
  }
  int64_t GetInteger() const { return IsString() || IsName() ? 0 : integer; }
};

}  // namespace PDF
