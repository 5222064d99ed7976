// An operand of a content operator, as the tokenizer collects them on its stack.
//
// Arrays and dictionaries lie flat on the stack: their opening bracket, their elements and their closing bracket are
// entries of their own, and the closing one knows how many entries the run has.
#pragma once

#include <cstdint>
#include <string_view>

namespace PDF {

enum EToken : uint32_t {
  TokenNull = 1,
  TokenFalse = 2,
  TokenTrue = 3,
  TokenInteger = 4,
  TokenReal = 5,
  TokenString = 6,
  TokenName = 7,
  TokenArrayBegin = 8,
  TokenArrayEnd = 9,
  TokenDictionaryBegin = 10,
  TokenDictionaryEnd = 11,
  TokenFileKeyword = 12,  // 12 to 19: keywords of the file structure
  TokenUnknown = 20,      // a run of regular characters that is no keyword
  TokenEnd = 21,          // end of the data
  TokenInvalid = 22,
  TokenOperator = 23,  // 23 to 97: content operators
};

struct COperand {
  uint32_t kind = TokenInvalid;
  uint32_t length = 0;  // of the text
  double real = 0.0;    // numbers, also integers; 0 for all others
  union {
    int64_t integer = 0;  // numbers, truncated; 1 for true; the number of entries for a closing bracket
    const char* text;     // strings and names, with a NUL behind; valid until the operator has been handled
  };

  bool IsNumber() const { return kind == TokenInteger || kind == TokenReal; }
  bool IsString() const { return kind == TokenString; }
  bool IsName() const { return kind == TokenName; }
  // The bytes of a string or name; empty for all others.
  std::string_view GetText() const {
    return IsString() || IsName() ? std::string_view(text, length) : std::string_view();
  }
  int64_t GetInteger() const { return IsString() || IsName() ? 0 : integer; }
};

}  // namespace PDF
