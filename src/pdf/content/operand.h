// An operand of a content operator, as the tokenizer collects them on its stack.
//
// Arrays and dictionaries lie flat on the stack: their opening bracket, their elements and their closing bracket are
// entries of their own, and the closing one knows how many entries the run has.
#pragma once

#include <cstdint>
#include <string_view>

namespace PDF {

enum EToken : uint32_t {
  kTokenNull = 1,
  kTokenFalse = 2,
  kTokenTrue = 3,
  kTokenInteger = 4,
  kTokenReal = 5,
  kTokenString = 6,
  kTokenName = 7,
  kTokenArrayBegin = 8,
  kTokenArrayEnd = 9,
  kTokenDictionaryBegin = 10,
  kTokenDictionaryEnd = 11,
  kTokenFileKeyword = 12,  // 12 to 19: keywords of the file structure
  kTokenUnknown = 20,      // a run of regular characters that is no keyword
  kTokenEnd = 21,          // end of the data
  kTokenInvalid = 22,
  kTokenOperator = 23,  // 23 to 97: content operators
};

struct COperand {
  uint32_t kind = kTokenInvalid;
  uint32_t length = 0;  // of the text
  double real = 0.0;    // numbers, also integers; 0 for all others
  union {
    int64_t integer = 0;  // numbers, truncated; 1 for true; the number of entries for a closing bracket
    const char* text;     // strings and names, with a NUL behind; valid until the operator has been handled
  };

  bool IsNumber() const { return kind == kTokenInteger || kind == kTokenReal; }
  bool IsString() const { return kind == kTokenString; }
  bool IsName() const { return kind == kTokenName; }
  // The bytes of a string or name; empty for all others.
  std::string_view GetText() const {
    return IsString() || IsName() ? std::string_view(text, length) : std::string_view();
  }
  int64_t GetInteger() const { return IsString() || IsName() ? 0 : integer; }
};

}  // namespace PDF
