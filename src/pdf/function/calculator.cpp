#include "pdf/function/calculator.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>

#include "bse/limits.h"
#include "bse/trace.h"

namespace PDF {

// clang-format off
enum CCalculator::ECode : uint8_t {
  kBoolean, kInteger, kReal, kProcedure,
  kAbs, kCeiling, kCos, kCvi, kCvr, kFloor, kLn, kLog, kNeg, kNot, kRound, kSin, kSqrt, kTruncate,
  kAdd, kSub, kMul, kDiv, kAtan, kExp, kIdiv, kMod, kBitshift, kAnd, kOr, kXor, kEq, kNe, kLt, kLe, kGt, kGe,
  kCopy, kDup, kExch, kIf, kIfelse, kIndex, kPop, kRoll,
};
// clang-format on

namespace {

constexpr int kStackSize = 200;
constexpr size_t kMaxProgram = 1 << 20;  // bytes
constexpr double kDegree = std::numbers::pi / 180;
constexpr char kOverflow[] = "PostScript: Stack overflow", kUnderflow[] = "PostScript: Stack underflow";

constexpr std::string_view kSpaces("\0\t\n\f\r ", 6);
constexpr std::string_view kWordEnds("\0\t\n\f\r %()/<>[]{}", 16);

// The next brace or word; empty at the end.
std::string_view NextWord(std::string_view& text) {
  for (;;) {
    text.remove_prefix(std::min(text.find_first_not_of(kSpaces), text.size()));
    if (!text.starts_with('%')) break;
    text.remove_prefix(std::min(text.find_first_of("\r\n"), text.size()));
  }
  const std::string_view word = text.substr(0, std::max<size_t>(text.find_first_of(kWordEnds), 1));
  text.remove_prefix(word.size());
  return word;
}

int32_t ToInteger(double value) {
  return value >= INT32_MAX ? INT32_MAX : value > INT32_MIN ? static_cast<int32_t>(value) : INT32_MIN;
}

// Arithmetic faults are traced, and the program goes on with a result that stands in.
double Fault(const char* message, double result) {
  BSE::Trace("E", "PS Calculator", "%s", message);
  return result;
}

bool Fail(const char* message) { return Fault(message, 0) != 0; }

double GetAngle(double numerator, double denominator) {
  if (numerator == 0 && denominator == 0) return Fault("PostScript: atan(0/0)", 0);
  const double angle = std::atan2(numerator, denominator) / kDegree;
  return angle < 0 ? angle + 360 : angle;
}

}  // namespace

// One evaluation: the stack and what bounds the run.
class CCalculator::CRun {
public:
  // No instruction is carried out twice unless procedures are copied, which no sound program does.
  explicit CRun(const std::vector<CInstruction>& program)
      : m_program(program.data()), m_stepsLeft(4 * program.size()) {}

  void Push(double number) { Set(m_depth++, {kReal, number}); }
  bool Run();
  void PopResults(double* output, int count) {
    while (count > 0 && m_depth > 0) output[--count] = m_numbers[--m_depth];
  }

private:
  // Integers and booleans (0 and 1) are numbers too.
  struct CValue {
    ECode code;
    double number;
  };

  static CValue Make(ECode kind, double number) { return {kind, number}; }
  static CValue MakeInteger(int64_t value) { return Make(kInteger, static_cast<int32_t>(value)); }  // wraps around
  static CValue ApplyUnary(ECode code, CValue x);
  static CValue ApplyBinary(ECode code, CValue x, CValue y);
  static CValue ApplyToIntegers(ECode code, CValue x, CValue y);

  CValue Get(int index) const { return {m_kinds[index], m_numbers[index]}; }
  void Set(int index, CValue value) { m_kinds[index] = value.code, m_numbers[index] = value.number; }
  bool Execute(CValue procedure);
  bool Rearrange(ECode code, int& depth);
  void Roll(int first, int count, int by);
  bool Choose(ECode code);

  const CInstruction* m_program;
  int64_t m_stepsLeft;
  int m_nesting = 0;
  int m_depth = 0;
  // Kinds and numbers lie apart: a value that was just written in two parts is slow to copy in one.
  ECode m_kinds[kStackSize];
  double m_numbers[kStackSize];
};

[[gnu::always_inline]] inline CCalculator::CRun::CValue CCalculator::CRun::ApplyUnary(ECode code, CValue x) {
  const double a = x.number;
  switch (code) {
    case kAbs:
    case kNeg:
      if (x.code == kBoolean || (code == kAbs && a >= 0)) return x;
      return x.code == kInteger ? MakeInteger(-int64_t(a)) : Make(kReal, -a);
    case kCvi:
      return Make(kInteger, ToInteger(a));
    case kCvr:
      return Make(kReal, a);
    case kFloor:
      return Make(x.code, std::floor(a));
    case kCeiling:
      return Make(x.code, std::ceil(a));
    case kTruncate:
      return Make(x.code, std::trunc(a));
    case kRound:
      return x.code == kReal ? Make(kInteger, ToInteger(std::round(a))) : x;
    case kNot:
      return x.code == kBoolean ? Make(kBoolean, a == 0) : Make(kInteger, ~ToInteger(a));
    case kSin:
      return Make(kReal, std::sin(a * kDegree));
    case kCos:
      return Make(kReal, std::cos(a * kDegree));
    case kLn:
      return Make(kReal, std::log(a));
    case kLog:
      return Make(kReal, std::log10(a));
    default:
      return Make(kReal, a < 0 ? Fault("PostScript: argument of sqrt is negative", a) : std::sqrt(a));
  }
}

[[gnu::always_inline]] inline CCalculator::CRun::CValue CCalculator::CRun::ApplyBinary(ECode code, CValue x, CValue y) {
  const double a = x.number, b = y.number;
  if (code <= kMul && x.code == kInteger && y.code == kInteger) return ApplyToIntegers(code, x, y);
  switch (code) {
    case kAdd:
      return Make(kReal, a + b);
    case kSub:
      return Make(kReal, a - b);
    case kMul:
      return Make(kReal, a * b);
    case kDiv:
      return Make(kReal, b == 0 ? Fault("PostScript: Argument of 'div' is zero", a) : a / b);
    case kAtan:
      return Make(kReal, GetAngle(a, b));
    case kExp:
      return Make(kReal, std::pow(a, b));
    case kEq:
      return Make(kBoolean, a == b);
    case kNe:
      return Make(kBoolean, a != b);
    case kLt:
      return Make(kBoolean, a < b);
    case kLe:
      return Make(kBoolean, a <= b);
    case kGt:
      return Make(kBoolean, a > b);
    case kGe:
      return Make(kBoolean, a >= b);
    default:
      return ApplyToIntegers(code, x, y);
  }
}

CCalculator::CRun::CValue CCalculator::CRun::ApplyToIntegers(ECode code, CValue x, CValue y) {
  const int64_t a = ToInteger(x.number), b = ToInteger(y.number);
  const ECode logical = x.code == kBoolean && y.code == kBoolean ? kBoolean : kInteger;
  switch (code) {
    case kAdd:
      return MakeInteger(a + b);
    case kSub:
      return MakeInteger(a - b);
    case kMul:
      return MakeInteger(a * b);
    case kIdiv:
      return b == 0 ? Make(kInteger, Fault("PostScript: Argument of 'idiv' is zero", a)) : MakeInteger(a / b);
    case kMod:
      return b == 0 ? Make(kInteger, Fault("PostScript: Argument of 'mod' is zero", a)) : MakeInteger(a % b);
    case kAnd:
      return Make(logical, a & b);
    case kOr:
      return Make(logical, a | b);
    case kXor:
      return Make(logical, a ^ b);
    default:
      return MakeInteger(b > 0 ? a << b % 32 : a >> -b % 32);
  }
}

// Follows the cycles of the rotation, so that each value moves once.
inline void CCalculator::CRun::Roll(int first, int count, int by) {
  if (by < 0 || by >= count) by = (by % count + count) % count;
  for (int start = 0, moved = 0; by != 0 && moved < count; ++start) {
    CValue value = Get(first + start);
    int place = start;
    do {
      place += place + by < count ? by : by - count;
      const CValue replaced = Get(first + place);
      Set(first + place, value);
      value = replaced;
      ++moved;
    } while (place != start);
  }
}

[[gnu::always_inline]] inline bool CCalculator::CRun::Rearrange(ECode code, int& depth) {
  const CValue top = Get(depth - 1);
  if (code == kExch) {
    Set(depth - 1, Get(depth - 2));
    Set(depth - 2, top);
  } else if (code == kDup) {
    if (depth == kStackSize) return Fail(kOverflow);
    Set(depth++, top);
  } else if (code == kPop) {
    --depth;
  } else if (code == kIndex) {
    if (!(top.number >= 0 && top.number < depth - 1)) return Fail(kUnderflow);
    Set(depth - 1, Get(depth - 2 - static_cast<int>(top.number)));
  } else if (code == kRoll) {
    depth -= 2;
    const int count = ToInteger(m_numbers[depth]);
    if (count > depth) return Fail(kUnderflow);
    if (count > 0) Roll(depth - count, count, ToInteger(top.number));
  } else {
    const int count = ToInteger(top.number);
    if (count >= kStackSize - depth) return Fail(kOverflow);
    if (--depth < count || count < 0) return Fail(kUnderflow);
    for (const int end = depth + count; depth < end; ++depth) Set(depth, Get(depth - count));
  }
  return true;
}

// A fault in the chosen procedure ends only that, unless it has used up what the whole program may use.
bool CCalculator::CRun::Choose(ECode code) {
  m_depth -= code == kIf ? 2 : 3;
  const bool holds = m_numbers[m_depth] != 0;
  if (code == kIf && !holds) return true;
  const CValue procedure = Get(m_depth + (holds ? 1 : 2));
  return procedure.code != kProcedure || Execute(procedure) || m_stepsLeft >= 0;
}

bool CCalculator::CRun::Execute(CValue procedure) {
  const CInstruction* next = m_program + static_cast<size_t>(procedure.number) + 1;
  const CInstruction* const end = next + next[-1].length;
  const BSE::CNesting level(m_nesting);
  if (!level) m_stepsLeft = -1;
  bool isSound = true;
  int depth = m_depth;
  for (; isSound && next < end && --m_stepsLeft >= 0; ++next) {
    const ECode code = next->code;
    if (depth < next->operands) {
      isSound = Fail(kUnderflow);
    } else if (code <= kProcedure) {
      isSound = depth < kStackSize - 1 || Fail(kOverflow);
      if (isSound) Set(depth++, {code, next->number});
      if (code == kProcedure) next += next->length;
    } else if (code <= kTruncate) {
      Set(depth - 1, ApplyUnary(code, Get(depth - 1)));
    } else if (code <= kGe) {
      --depth;
      Set(depth - 1, ApplyBinary(code, Get(depth - 1), Get(depth)));
    } else if (code == kIf || code == kIfelse) {
      m_depth = depth;
      isSound = Choose(code);
      depth = m_depth;
    } else {
      isSound = Rearrange(code, depth);
    }
  }
  m_depth = depth;
  return isSound && (m_stepsLeft >= 0 || Fail("PostScript: Program runs too long"));
}

// The braces around the whole program make it a procedure that is left on the stack.
bool CCalculator::CRun::Run() {
  if (!Execute({kProcedure, 0})) return false;
  return m_depth == 0 || m_kinds[m_depth - 1] != kProcedure || Execute(Get(--m_depth));
}

CCalculator::CCalculator(std::string_view program) { Compile(program, 0); }

std::optional<CCalculator::CInstruction> CCalculator::ReadWord(std::string_view word) {
  static constexpr struct {
    std::string_view name;
    ECode code;
    uint8_t operands;
  } operators[] = {{"abs", kAbs, 1},
                   {"add", kAdd, 2},
                   {"and", kAnd, 2},
                   {"atan", kAtan, 2},
                   {"bitshift", kBitshift, 2},
                   {"ceiling", kCeiling, 1},
                   {"copy", kCopy, 1},
                   {"cos", kCos, 1},
                   {"cvi", kCvi, 1},
                   {"cvr", kCvr, 1},
                   {"div", kDiv, 2},
                   {"dup", kDup, 1},
                   {"eq", kEq, 2},
                   {"exch", kExch, 2},
                   {"exp", kExp, 2},
                   {"floor", kFloor, 1},
                   {"ge", kGe, 2},
                   {"gt", kGt, 2},
                   {"idiv", kIdiv, 2},
                   {"if", kIf, 2},
                   {"ifelse", kIfelse, 3},
                   {"index", kIndex, 1},
                   {"le", kLe, 2},
                   {"ln", kLn, 1},
                   {"log", kLog, 1},
                   {"lt", kLt, 2},
                   {"mod", kMod, 2},
                   {"mul", kMul, 2},
                   {"ne", kNe, 2},
                   {"neg", kNeg, 1},
                   {"not", kNot, 1},
                   {"or", kOr, 2},
                   {"pop", kPop, 1},
                   {"roll", kRoll, 2},
                   {"round", kRound, 1},
                   {"sin", kSin, 1},
                   {"sqrt", kSqrt, 1},
                   {"sub", kSub, 2},
                   {"truncate", kTruncate, 1},
                   {"xor", kXor, 2}};
  for (const auto& op : operators)
    if (op.name == word) return CInstruction{op.code, op.operands, 0, 0};
  if (word == "true" || word == "false") return CInstruction{kBoolean, 0, 0, double(word == "true")};

  double number = 0;
  const char* end = word.data() + word.size();
  const auto [rest, error] = std::from_chars(word.data() + word.starts_with('+'), end, number);
  if (error != std::errc() || rest != end || !std::isfinite(number)) return std::nullopt;
  const bool isInteger = word.find_first_of(".eE") == word.npos && number == ToInteger(number);
  return CInstruction{isInteger ? kInteger : kReal, 0, 0, number};
}

bool CCalculator::Compile(std::string_view& text, int depth) {
  const size_t head = m_program.size();
  m_program.push_back({kProcedure, 0, 0, double(head)});
  std::string_view word;
  while (word = NextWord(text), !word.empty() && word != "}") {
    if (word == "{" && depth < BSE::MaxNesting) {
      if (!Compile(text, depth + 1)) break;
    } else if (const std::optional<CInstruction> value = ReadWord(word)) {
      m_program.push_back(*value);
    } else {
      BSE::Trace("I", "PS Calculator", "Error token");
      break;
    }
  }
  m_program[head].length = static_cast<uint32_t>(m_program.size() - head - 1);
  return word == "}";
}

bool CCalculator::Evaluate(const double* input, int inputs, double* output, int outputs) const {
  CRun run(m_program);
  for (int i = 0; i < inputs; ++i) run.Push(input[i]);
  if (!run.Run()) return false;
  run.PopResults(output, outputs);
  return true;
}

CType4Function::CType4Function(const CObjectPtr& stream) : CFunction(stream), m_calculator(ReadData(kMaxProgram)) {}

void CType4Function::Evaluate(const double* input, double* output) const {
  double clamped[kMaxInputs];
  for (int i = 0; i < m_inputs; ++i) clamped[i] = ClampInput(i, input[i]);
  std::fill_n(output, m_outputs, 0.0);
  m_calculator.Evaluate(clamped, m_inputs, output, m_outputs);
  for (int j = 0; j < m_outputs; ++j) output[j] = ClampOutput(j, output[j]);
}

}  // namespace PDF
