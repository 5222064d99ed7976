// Calculator functions: small programs in a subset of PostScript.
//
// A program is compiled once into a flat list of instructions; procedures are ranges of that list. Running one is
// bounded in depth and in steps, so a program that calls itself ends like any other faulty one.
#pragma once

#include <cmath>
#include <optional>
#include <string_view>
#include <vector>

#include "bse/work_limit.h"
#include "pdf/function/function.h"

namespace PDF {

class CCalculator {
public:
  explicit CCalculator(std::string_view program);

  // Pushes the inputs, runs the program and takes the outputs from the stack, the last one from the top. Outputs that
  // the stack has no value for stay as they are. False when the program fails.
  bool Evaluate(const double* input, int inputs, double* output, int outputs) const;
  size_t GetByteCount() const { return m_program.capacity() * sizeof(SInstruction); }
  // Whether it neither branches nor makes whole numbers.
  bool IsSmooth() const;

private:
  class CRun;

  // The kinds of values come first, then the operators.
  enum ECode : uint8_t;
  // A value or an operator. A procedure is followed by its `length` instructions, and its number is its own place.
  struct SInstruction {
    ECode code;
    uint8_t operands;
    uint32_t length;
    double number;
  };

  static std::optional<SInstruction> ReadWord(std::string_view word);
  // Compiles a procedure up to its closing brace. False when the program ends before that, or at a faulty word.
  bool Compile(std::string_view& text, int depth);

  std::vector<SInstruction> m_program;
};

class CType4Function : public CFunction {
public:
  explicit CType4Function(const CObjectPtr& stream);
  void Evaluate(const double* input, double* output) const override;
  double GetFinestDetail() const override { return m_calculator.IsSmooth() ? HUGE_VAL : 0; }

private:
  CCalculator m_calculator;
  BSE::CWorkLimit::CRoom m_room;
};

}  // namespace PDF
