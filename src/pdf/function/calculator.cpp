/*
 * Compiles the PostScript subset of calculator functions and runs it on a stack of numbers.
 * Compile turns the text into one flat list in which a procedure is a head followed by its body,
 * using NextWord to split and ReadWord to translate. Each evaluation makes a CRun with its own
 * stack, so the compiled program is shared but not changed. Execute walks a range of the list, and
 * Choose calls it again for the procedures of if and ifelse, all drawing on the same count of
 * steps. CType4Function wraps this with the clamping of inputs and outputs.
 */
#include "pdf/function/calculator.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>

#include "bse/limits.h"
#include "bse/system/trace.h"
#include "bse/work_limit.h"

namespace PDF {

// clang-format off
enum CCalculator::ECode : uint8_t {
  // The order carries meaning, since Execute and ApplyBinary compare codes: values up to
  // Procedure, one operand up to Truncate, two operands up to Ge, with Add, Sub and Mul first
  // among these. A new operator has to go into the group that handles it.
  Boolean, Integer, Real, Procedure,
  Abs, Ceiling, Cos, Cvi, Cvr, Floor, Ln, Log, Neg, Not, Round, Sin, Sqrt, Truncate,
  Add, Sub, Mul, Div, Atan, Exp, Idiv, Mod, Bitshift, And, Or, Xor, Eq, Ne, Lt, Le, Gt, Ge,
  Copy, Dup, Exch, If, Ifelse, Index, Pop, Roll,
};
// clang-format on

namespace {

constexpr int StackSize = 200;
constexpr size_t MaxProgram = 1 << 20;  // bytes
constexpr double Degree = std::numbers::pi / 180;
constexpr char Overflow[] = "PostScript: Stack overflow", Underflow[] = "PostScript: Stack underflow";

// The length is given because the text starts with a null character, at which a plain literal
// would end.
constexpr std::string_view Spaces("\0\t\n\f\r ", 6);
constexpr std::string_view WordEnds("\0\t\n\f\r %()/<>[]{}", 16);

// The next brace or word; empty at the end.
std::string_view NextWord(std::string_view& text) {
  for (;;) {
    text.remove_prefix(std::min(text.find_first_not_of(Spaces), text.size()));
    if (!text.starts_with('%')) break;
    text.remove_prefix(std::min(text.find_first_of("\r\n"), text.size()));
  }
  // A delimiter at the front has length 0 and is taken as a word of one character, so that the
  // text always shrinks: {add} gives {, add and }. At the end of the text, substr cuts this down
  // to an empty word.
  const std::string_view word = text.substr(0, std::max<size_t>(text.find_first_of(WordEnds), 1));
  text.remove_prefix(word.size());
  return word;
}

// Drops the fraction (-2.7 becomes -2) and holds values beyond 32 bits at the nearest limit, as
// casting them would be undefined. NaN fails both comparisons and becomes INT32_MIN.
int32_t ToInteger(double value) {
  return value >= INT32_MAX ? INT32_MAX : value > INT32_MIN ? static_cast<int32_t>(value) : INT32_MIN;
}

// Arithmetic faults are traced, and the program goes on with a result that stands in.
double Fault(const char* message, double result) {
  BSE::Trace("E", "PS Calculator", "%s", message);
  return result;
}

bool Fail(const char* message) {
  Fault(message, 0);
  return false;
}

double GetAngle(double numerator, double denominator) {
  if (numerator == 0 && denominator == 0) return Fault("PostScript: atan(0/0)", 0);
  // The signed result of atan2 is brought into 0 to 360 degrees: -1 over 0 gives -90 and so 270.
  const double angle = std::atan2(numerator, denominator) / Degree;
  return angle < 0 ? angle + 360 : angle;
}

}  // namespace

// One evaluation: the stack and what bounds the run.
class CCalculator::CRun {
public:
  // No instruction is carried out twice unless procedures are copied, which no sound program does.
  explicit CRun(const std::vector<SInstruction>& program)
      : m_program(program.data()), m_stepsLeft(4 * program.size()) {}

  // Does not check for room, so the caller must not push more than StackSize inputs. They count as
  // reals even if they are whole.
  void Push(double number) { Set(m_depth++, {Real, number}); }
  bool Run();
  // Fills from the back: with 3 outputs and 2 values left, output[2] and output[1] are set and
  // output[0] is not touched. Kinds are ignored, so a boolean comes out as 0 or 1.
  void PopResults(double* output, int count) {
    while (count > 0 && m_depth > 0) output[--count] = m_numbers[--m_depth];
  }

private:
  // Integers and booleans (0 and 1) are numbers too.
  struct SValue {
    // One of the four kinds of values, never an operator. For a Procedure, number is the place of
    // its head in the program.
    ECode code;
    double number;
  };

  // Taking the number as a parameter converts integers to double, which the braces alone would
  // refuse as narrowing.
  static SValue Make(ECode kind, double number) { return {kind, number}; }
  // An example is 2147483647 plus 1, which gives -2147483648.
  static SValue MakeInteger(int64_t value) { return Make(Integer, static_cast<int32_t>(value)); }  // wraps around
  static SValue ApplyUnary(ECode code, SValue x);
  static SValue ApplyBinary(ECode code, SValue x, SValue y);
  static SValue ApplyToIntegers(ECode code, SValue x, SValue y);

  SValue Get(int index) const { return {m_kinds[index], m_numbers[index]}; }
  void Set(int index, SValue value) {
    m_kinds[index] = value.code;
    m_numbers[index] = value.number;
  }
  bool Execute(SValue procedure);
  bool Rearrange(ECode code, int& depth);
  void Rotate(int first, int count, int by);
  bool Choose(ECode code);

  const SInstruction* m_program;
  // Shared by all nested procedures. Once negative, it ends the whole run and not just the current
  // procedure, which is why too deep a nesting sets it to -1.
  int64_t m_stepsLeft;
  int m_nesting = 0;
  int m_depth = 0;
  // Kinds and numbers lie apart: a value that was just written in two parts is slow to copy in one.
  ECode m_kinds[StackSize];
  double m_numbers[StackSize];
};

[[gnu::always_inline]] inline CCalculator::CRun::SValue CCalculator::CRun::ApplyUnary(ECode code, SValue x) {
  const double a = x.number;
  switch (code) {
    case Abs:
    case Neg:
      // Abs of a value that is not negative ends here, and the rest of abs is the same as neg. The
      // negation of integers is done in 64 bits, so that of -2147483648 wraps around to itself
      // instead of overflowing.
      if (x.code == Boolean || (code == Abs && a >= 0)) return x;
      return x.code == Integer ? MakeInteger(-int64_t(a)) : Make(Real, -a);
    case Cvi:
      return Make(Integer, ToInteger(a));
    case Cvr:
      return Make(Real, a);
    case Floor:
      return Make(x.code, std::floor(a));
    case Ceiling:
      return Make(x.code, std::ceil(a));
    case Truncate:
      return Make(x.code, std::trunc(a));
    case Round:
      return x.code == Real ? Make(Integer, ToInteger(std::round(a))) : x;
    case Not:
      // Booleans are inverted logically, integers bit by bit: not of 5 is -6.
      return x.code == Boolean ? Make(Boolean, a == 0) : Make(Integer, ~ToInteger(a));
    case Sin:
      return Make(Real, std::sin(a * Degree));
    case Cos:
      return Make(Real, std::cos(a * Degree));
    case Ln:
      return Make(Real, std::log(a));
    case Log:
      return Make(Real, std::log10(a));
    // Stands for Sqrt, so another unary operator without a case of its own would end up here. A
    // negative argument is returned unchanged after the trace.
    default:
      return Make(Real, a < 0 ? Fault("PostScript: argument of sqrt is negative", a) : std::sqrt(a));
  }
}

[[gnu::always_inline]] inline CCalculator::CRun::SValue CCalculator::CRun::ApplyBinary(ECode code, SValue x, SValue y) {
  const double a = x.number, b = y.number;
  // Two integers stay an integer and wrap around; if either is a real, the result is real. So 3 4
  // add leaves the integer 7, and 3 4.0 add the real 7.
  if (code <= Mul && x.code == Integer && y.code == Integer) return ApplyToIntegers(code, x, y);
  switch (code) {
    case Add:
      return Make(Real, a + b);
    case Sub:
      return Make(Real, a - b);
    case Mul:
      return Make(Real, a * b);
    case Div:
      // The dividend stands in for the quotient: 5 0 div leaves 5.
      return Make(Real, b == 0 ? Fault("PostScript: Argument of 'div' is zero", a) : a / b);
    case Atan:
      return Make(Real, GetAngle(a, b));
    case Exp:
      return Make(Real, std::pow(a, b));
    case Eq:
      return Make(Boolean, a == b);
    case Ne:
      return Make(Boolean, a != b);
    case Lt:
      return Make(Boolean, a < b);
    case Le:
      return Make(Boolean, a <= b);
    case Gt:
      return Make(Boolean, a > b);
    case Ge:
      return Make(Boolean, a >= b);
    default:
      return ApplyToIntegers(code, x, y);
  }
}

CCalculator::CRun::SValue CCalculator::CRun::ApplyToIntegers(ECode code, SValue x, SValue y) {
  // Widened to 64 bits, in which the sum, difference and product of two 32-bit numbers fit before
  // MakeInteger wraps them.
  const int64_t a = ToInteger(x.number), b = ToInteger(y.number);
  // The bitwise operators work for booleans as 0 and 1, but the result is a boolean only if both
  // operands are.
  const ECode logical = x.code == Boolean && y.code == Boolean ? Boolean : Integer;
  switch (code) {
    case Add:
      return MakeInteger(a + b);
    case Sub:
      return MakeInteger(a - b);
    case Mul:
      return MakeInteger(a * b);
    case Idiv:
      // The quotient of -2147483648 and -1 does not fit into 32 bits; divided in 64 bits, it wraps
      // around instead of trapping.
      return b == 0 ? Make(Integer, Fault("PostScript: Argument of 'idiv' is zero", a)) : MakeInteger(a / b);
    case Mod:
      return b == 0 ? Make(Integer, Fault("PostScript: Argument of 'mod' is zero", a)) : MakeInteger(a % b);
    case And:
      return Make(logical, a & b);
    case Or:
      return Make(logical, a | b);
    case Xor:
      return Make(logical, a ^ b);
    default:
      // Bitshift: a positive count shifts left, a negative one right with the sign kept, so 7 3
      // bitshift is 56 and 142 -3 bitshift is 17.
      return MakeInteger(b > 0 ? a << b % 32 : a >> -b % 32);
  }
}

// Follows the cycles of the rotation, so that each value moves once.
inline void CCalculator::CRun::Rotate(int first, int count, int by) {
  // Brings the distance into 0 to count - 1, so -1 among 3 values becomes 2. The count must be
  // positive here, which Rearrange checks.
  if (by < 0 || by >= count) by = (by % count + count) % count;
  // One cycle may not reach all values: 4 values moved by 2 form the cycles 0, 2 and 1, 3. The
  // next start is taken until every value has moved.
  for (int start = 0, moved = 0; by != 0 && moved < count; ++start) {
    SValue value = Get(first + start);
    int place = start;
    do {
      place += place + by < count ? by : by - count;
      const SValue replaced = Get(first + place);
      Set(first + place, value);
      value = replaced;
      ++moved;
    } while (place != start);
  }
}

// Relies on Execute having checked the operands, so the top exists and exch finds two values. It
// works on the caller's depth, not on m_depth.
[[gnu::always_inline]] inline bool CCalculator::CRun::Rearrange(ECode code, int& depth) {
  const SValue top = Get(depth - 1);
  if (code == Exch) {
    Set(depth - 1, Get(depth - 2));
    Set(depth - 2, top);
  } else if (code == Dup) {
    if (depth == StackSize) return Fail(Overflow);
    Set(depth++, top);
  } else if (code == Pop) {
    --depth;
  } else if (code == Index) {
    // Written as a negation so that NaN is refused too. The operand itself does not count among
    // the values to choose from: with a b c 1 on the stack, b replaces the 1.
    if (!(top.number >= 0 && top.number < depth - 1)) return Fail(Underflow);
    Set(depth - 1, Get(depth - 2 - static_cast<int>(top.number)));
  } else if (code == Roll) {
    depth -= 2;
    // The two operands are off the stack now but still in the arrays; this is the lower one, and
    // top is the distance. For a b c 3 1 roll, the result is c a b.
    const int count = ToInteger(m_numbers[depth]);
    if (count > depth) return Fail(Underflow);
    if (count > 0) Rotate(depth - count, count, ToInteger(top.number));
  } else {
    const int count = ToInteger(top.number);
    if (count >= StackSize - depth) return Fail(Overflow);
    if (--depth < count || count < 0) return Fail(Underflow);
    // The operand's own slot is the first to be overwritten: a b 2 copy drops the 2 and leaves a b
    // a b.
    for (const int end = depth + count; depth < end; ++depth) Set(depth, Get(depth - count));
  }
  return true;
}

// A fault in the chosen procedure ends only that, unless it has used up what the whole program may use.
bool CCalculator::CRun::Choose(ECode code) {
  // Takes the condition and the procedures off the stack. Their slots keep their contents until
  // the chosen procedure writes over them, so they must be read before Execute is called.
  m_depth -= code == If ? 2 : 3;
  const bool holds = m_numbers[m_depth] != 0;
  if (code == If && !holds) return true;
  const SValue procedure = Get(m_depth + (holds ? 1 : 2));
  // An operand that is not a procedure is passed over without a fault.
  return procedure.code != Procedure || Execute(procedure) || m_stepsLeft >= 0;
}

// Runs the body that follows the head at the procedure's place; the length in the head gives its
// end. Stops at the first fault, at the end of the body or when the steps are used up.
bool CCalculator::CRun::Execute(SValue procedure) {
  const SInstruction* next = m_program + static_cast<size_t>(procedure.number) + 1;
  const SInstruction* const end = next + next[-1].length;
  const BSE::CNesting level(m_nesting);
  if (!level) m_stepsLeft = -1;
  bool isSound = true;
  // The loop works on a copy of the depth, which has to be written back before Choose is called
  // and read again after it.
  int depth = m_depth;
  for (; isSound && next < end && --m_stepsLeft >= 0; ++next) {
    const ECode code = next->code;
    // This one check covers all branches below, as the table in ReadWord gives the operands of
    // each operator.
    if (depth < next->operands) {
      isSound = Fail(Underflow);
    } else if (code <= Procedure) {
      isSound = depth < StackSize - 1 || Fail(Overflow);
      if (isSound) Set(depth++, {code, next->number});
      // A procedure is only pushed here, so its body is skipped; if or ifelse may run it later.
      if (code == Procedure) next += next->length;
    } else if (code <= Truncate) {
      Set(depth - 1, ApplyUnary(code, Get(depth - 1)));
    } else if (code <= Ge) {
      --depth;
      Set(depth - 1, ApplyBinary(code, Get(depth - 1), Get(depth)));
    } else if (code == If || code == Ifelse) {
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
  // The list always starts with a head around the whole text. For { 2 mul } it holds head 0 with
  // length 3, head 1 with length 2, then 2 and mul, so this first pass merely pushes procedure 1.
  if (!Execute({Procedure, 0})) return false;
  // A program without outer braces has already run in the first pass and leaves no procedure on
  // top.
  return m_depth == 0 || m_kinds[m_depth - 1] != Procedure || Execute(Get(--m_depth));
}

// The result is ignored because the outermost level normally ends with the text and not at a
// brace. What was compiled before a faulty word is kept and can be run.
CCalculator::CCalculator(std::string_view program) { Compile(program, 0); }

std::optional<CCalculator::SInstruction> CCalculator::ReadWord(std::string_view word) {
  struct SOperator {
    std::string_view name;
    ECode code;
    uint8_t operands;
  };
  // clang-format off
  static constexpr SOperator Operators[] = {
    {"abs", Abs, 1},           {"add", Add, 2},           {"and", And, 2},           {"atan", Atan, 2},
    {"bitshift", Bitshift, 2}, {"ceiling", Ceiling, 1},   {"copy", Copy, 1},         {"cos", Cos, 1},
    {"cvi", Cvi, 1},           {"cvr", Cvr, 1},           {"div", Div, 2},           {"dup", Dup, 1},
    {"eq", Eq, 2},             {"exch", Exch, 2},         {"exp", Exp, 2},           {"floor", Floor, 1},
    {"ge", Ge, 2},             {"gt", Gt, 2},             {"idiv", Idiv, 2},         {"if", If, 2},
    {"ifelse", Ifelse, 3},     {"index", Index, 1},       {"le", Le, 2},             {"ln", Ln, 1},
    {"log", Log, 1},           {"lt", Lt, 2},             {"mod", Mod, 2},           {"mul", Mul, 2},
    {"ne", Ne, 2},             {"neg", Neg, 1},           {"not", Not, 1},           {"or", Or, 2},
    {"pop", Pop, 1},           {"roll", Roll, 2},         {"round", Round, 1},       {"sin", Sin, 1},
    {"sqrt", Sqrt, 1},         {"sub", Sub, 2},           {"truncate", Truncate, 1}, {"xor", Xor, 2},
  };
  // clang-format on

  for (const auto& op : Operators)
    if (op.name == word) return SInstruction{op.code, op.operands, 0, 0};
  if (word == "true" || word == "false") return SInstruction{Boolean, 0, 0, double(word == "true")};

  double number = 0;
  const char* end = word.data() + word.size();
  // from_chars does not take a leading plus sign, so it is skipped.
  const auto [rest, error] = std::from_chars(word.data() + word.starts_with('+'), end, number);
  // Refuses words with something left over, such as 12abc, and also inf and nan, which from_chars
  // accepts.
  if (error != std::errc() || rest != end || !std::isfinite(number)) return std::nullopt;
  // A number is an integer only if it is written as one and fits into 32 bits: 2.0 and 3000000000
  // are reals.
  const bool isInteger = word.find_first_of(".eE") == word.npos && number == ToInteger(number);
  return SInstruction{isInteger ? Integer : Real, 0, 0, number};
}

bool CCalculator::Compile(std::string_view& text, int depth) {
  const size_t head = m_program.size();
  // The length is not known before the body is compiled and is entered at the end. This goes
  // through the index, as adding instructions may move the list.
  m_program.push_back({Procedure, 0, 0, double(head)});
  std::string_view word = NextWord(text);
  for (; !word.empty() && word != "}"; word = NextWord(text)) {
    // At the deepest level allowed, a further brace goes to ReadWord, which does not know it, and
    // so ends the compilation like a faulty word.
    if (word == "{" && depth < BSE::MaxNesting) {
      // A failure inside ends the enclosing procedures too, each of which still gets the length of
      // what it has.
      if (!Compile(text, depth + 1)) break;
    } else if (const std::optional<SInstruction> value = ReadWord(word)) {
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
  constexpr int InstructionWork = 5;
  // The work is charged by the size of the program before it runs. If that is refused, the outputs
  // stay untouched.
  if (!BSE::CWorkLimit::Spend(m_program.size() * InstructionWork)) return false;
  CRun run(m_program);
  for (int i = 0; i < inputs; ++i) run.Push(input[i]);
  if (!run.Run()) return false;
  run.PopResults(output, outputs);
  return true;
}

bool CCalculator::IsSmooth() const {
  constexpr ECode Jumping[] = {Ceiling, Cvi, Floor, Not, Round, Truncate, Idiv, Mod, Bitshift, And,
                               Or,      Xor, Eq,    Ne,  Lt,    Le,       Gt,   Ge,  If,       Ifelse};
  // Looks at the whole list, so an operator counts even in a procedure that is never run.
  return std::ranges::find_first_of(m_program, Jumping, {}, &SInstruction::code) == m_program.end();
}

CType4Function::CType4Function(const CObjectPtr& stream) : CFunction(stream), m_calculator(ReadData(MaxProgram)) {
  // The compiled list is larger than its text may suggest, so its memory is accounted for; without
  // room for it the function is marked unusable.
  if (!m_room.Take(static_cast<int64_t>(m_calculator.GetByteCount()))) m_usable = false;
}

void CType4Function::Evaluate(const double* input, double* output) const {
  double clamped[MaxInputs];
  for (int i = 0; i < m_inputs; ++i) clamped[i] = ClampInput(i, input[i]);
  // A failed program writes no outputs and a short stack leaves some unset, so zeros are put there
  // first. They are then clamped like computed results, and the outcome of the run need not be
  // checked.
  std::fill_n(output, m_outputs, 0.0);
  m_calculator.Evaluate(clamped, m_inputs, output, m_outputs);
  for (int j = 0; j < m_outputs; ++j) output[j] = ClampOutput(j, output[j]);
}

}  // namespace PDF
