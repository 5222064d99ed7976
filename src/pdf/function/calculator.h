// Calculator functions: small programs in a subset of PostScript.
//
// A program is compiled once into a flat list of instructions; procedures are ranges of that list. Running one is
// bounded in depth and in steps, so a program that calls itself ends like any other faulty one.
#pragma once

#include <string_view>
#include <vector>

#include "pdf/function/function.h"

namespace PDF {

class CCalculator {
public:
  explicit CCalculator(std::string_view program);

  // Pushes the inputs, runs the program and takes the outputs from the stack, the last one from the top. Outputs that
  // the stack has no value for stay as they are. False when the program fails.
  bool Evaluate(const double* input, int inputs, double* output, int outputs) const;

private:
  friend class CCalculatorRun;

  enum EKind : uint8_t { kBoolean, kInteger, kReal, kOperator, kProcedure };
  struct CValue {
    EKind kind;
    union {
      bool boolean;
      int32_t integer;  // also the code of an operator
      double real;
      struct {
        uint32_t start, length;
      } procedure;
    };
  };

  enum EToken { kOpen, kClose, kInvalid, kEnd, kLiteral };
  // The next token; literals and operators are left in value.
  EToken Next(std::string_view& text, CValue& value) const;
  // Compiles up to the closing brace; answers the token it stopped at.
  EToken Compile(std::string_view& text, int depth);

  std::vector<CValue> m_program;
};

class CType4Function : public CFunction {
public:
  explicit CType4Function(const CObjectPtr& stream);
  void Evaluate(const double* input, double* output) const override;

private:
  std::unique_ptr<CCalculator> m_calculator;
};

}  // namespace PDF
