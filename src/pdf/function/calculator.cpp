#include "pdf/function/calculator.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <iterator>
#include <string>

#include "bse/stream/stream.h"
#include "bse/trace.h"

namespace PDF {
namespace {

constexpr int kMaxNesting = 64;
constexpr int kStackSize = 200;
constexpr int kMaxSteps = 100000;
constexpr size_t kMaxProgram = 1 << 20;  // bytes

enum ECode {
  kAbs,
  kCvi,
  kFloor,
  kMod,
  kSin,
  kAdd,
  kCvr,
  kIdiv,
  kMul,
  kSqrt,
  kAtan,
  kDiv,
  kLn,
  kNeg,
  kSub,
  kCeiling,
  kExp,
  kLog,
  kRound,
  kTruncate,
  kCos,
  kAnd,
  kFalse,
  kLe,
  kNot,
  kTrue,
  kBitshift,
  kGe,
  kLt,
  kOr,
  kXor,
  kEq,
  kGt,
  kNe,
  kIf,
  kIfelse,
  kCopy,
  kExch,
  kPop,
  kDup,
  kIndex,
  kRoll,
};

struct COperator {
  std::string_view name;
  ECode code;
  int operands, results;
};

// Sorted by name.
constexpr COperator kOperators[] = {
    {"abs", kAbs, 1, 1},       {"add", kAdd, 2, 1},           {"and", kAnd, 2, 1},
    {"atan", kAtan, 2, 1},     {"bitshift", kBitshift, 2, 1}, {"ceiling", kCeiling, 1, 1},
    {"copy", kCopy, 1, 0},     {"cos", kCos, 1, 1},           {"cvi", kCvi, 1, 1},
    {"cvr", kCvr, 1, 1},       {"div", kDiv, 2, 1},           {"dup", kDup, 1, 2},
    {"eq", kEq, 2, 1},         {"exch", kExch, 2, 2},         {"exp", kExp, 2, 1},
    {"false", kFalse, 0, 1},   {"floor", kFloor, 1, 1},       {"ge", kGe, 2, 1},
    {"gt", kGt, 2, 1},         {"idiv", kIdiv, 2, 1},         {"if", kIf, 2, 0},
    {"ifelse", kIfelse, 3, 0}, {"index", kIndex, 1, 1},       {"le", kLe, 2, 1},
    {"ln", kLn, 1, 1},         {"log", kLog, 1, 1},           {"lt", kLt, 2, 1},
    {"mod", kMod, 2, 1},       {"mul", kMul, 2, 1},           {"ne", kNe, 2, 1},
    {"neg", kNeg, 1, 1},       {"not", kNot, 1, 1},           {"or", kOr, 2, 1},
    {"pop", kPop, 1, 0},       {"roll", kRoll, 2, 0},         {"round", kRound, 1, 1},
    {"sin", kSin, 1, 1},       {"sqrt", kSqrt, 1, 1},         {"sub", kSub, 2, 1},
    {"true", kTrue, 0, 1},     {"truncate", kTruncate, 1, 1}, {"xor", kXor, 2, 1},
};

bool IsSpace(char c) { return c == 0 || c == '\t' || c == '\n' || c == '\f' || c == '\r' || c == ' '; }
bool IsDelimiter(char c) { return std::strchr("%()/<>[]{}", c) != nullptr; }
bool IsRegular(char c) { return !IsSpace(c) && !IsDelimiter(c); }

int32_t ToInteger(double value) {
  return value >= INT32_MAX ? INT32_MAX : value > INT32_MIN ? static_cast<int32_t>(value) : INT32_MIN;
}

int32_t Wrap(int64_t value) { return static_cast<int32_t>(static_cast<uint32_t>(value)); }

}  // namespace

// One evaluation: the stack and what bounds the run.
class CCalculatorRun {
public:
  using CValue = CCalculator::CValue;

  explicit CCalculatorRun(const std::vector<CValue>& program) : m_program(program) {}

  bool Push(CValue value) {
    if (m_depth >= kStackSize - 1) return Fail("PostScript: Stack overflow");
    m_stack[m_depth++] = value;
    return true;
  }
  CValue* Pop() { return m_depth > 0 ? &m_stack[--m_depth] : nullptr; }

  bool Execute(uint32_t start, uint32_t length) {
    ++m_nesting;
    bool result = true;
    for (uint32_t i = start, end = start + length; result && i < end; ++i) {
      if (m_nesting > kMaxNesting || ++m_steps > kMaxSteps) {
        m_exhausted = true;
        result = Fail("PostScript: Program runs too long");
        break;
      }
      const CValue& entry = m_program[i];
      if (entry.kind == CCalculator::kOperator) {
        result = Apply(kOperators[entry.integer]);
      } else {
        result = Push(entry);
        if (entry.kind == CCalculator::kProcedure) i += entry.procedure.length;
      }
    }
    --m_nesting;
    return result;
  }

private:
  bool Fail(const char* message) {
    BSE::Trace("E", "PS Calculator", "%s", message);
    return false;
  }

  static double Real(const CValue& value) {
    return value.kind == CCalculator::kReal      ? value.real
           : value.kind == CCalculator::kBoolean ? value.boolean
           : value.kind == CCalculator::kInteger ? value.integer
                                                 : 0.0;
  }
  static int32_t Integer(const CValue& value) {
    return value.kind == CCalculator::kInteger ? value.integer : ToInteger(Real(value));
  }
  static void SetReal(CValue& value, double real) { value.kind = CCalculator::kReal, value.real = real; }
  static void SetInteger(CValue& value, int32_t integer) {
    value.kind = CCalculator::kInteger, value.integer = integer;
  }
  static void SetBoolean(CValue& value, bool boolean) { value.kind = CCalculator::kBoolean, value.boolean = boolean; }

  bool Apply(const COperator& op) {
    if (m_depth < op.operands) return Fail("PostScript: Stack underflow");
    if (kStackSize - m_depth < op.results - op.operands) return Fail("PostScript: Stack overflow");
    if (op.operands == 1 && op.results == 1 && op.code != kIndex) {
      ApplyUnary(op.code, m_stack[m_depth - 1]);
      return true;
    }
    if (op.operands == 2 && op.results == 1) {
      ApplyBinary(op.code, m_stack[m_depth - 2], m_stack[m_depth - 1]);
      --m_depth;
      return true;
    }
    return ApplyStack(op.code);
  }

  void ApplyUnary(ECode code, CValue& x) {
    const bool real = x.kind == CCalculator::kReal, boolean = x.kind == CCalculator::kBoolean;
    switch (code) {
      case kAbs:
        if (real)
          x.real = std::fabs(x.real);
        else if (!boolean && x.integer < 0)
          x.integer = Wrap(-int64_t(x.integer));
        break;
      case kNeg:
        if (real)
          x.real = -x.real;
        else if (!boolean)
          x.integer = Wrap(-int64_t(x.integer));
        break;
      case kCvi:
        SetInteger(x, Integer(x));
        break;
      case kCvr:
        SetReal(x, Real(x));
        break;
      case kFloor:
        if (real) x.real = std::floor(x.real);
        break;
      case kCeiling:
        if (real) x.real = std::ceil(x.real);
        break;
      case kTruncate:
        if (real) x.real = std::trunc(x.real);
        break;
      case kRound:
        if (real) SetInteger(x, ToInteger(std::round(x.real)));
        break;
      case kNot:
        if (boolean)
          x.boolean = !x.boolean;
        else
          SetInteger(x, ~Integer(x));
        break;
      case kSin:
        SetReal(x, std::sin(Real(x) * 0.017453292519943295));
        break;
      case kCos:
        SetReal(x, std::cos(Real(x) * 0.017453292519943295));
        break;
      case kLn:
        SetReal(x, std::log(Real(x)));
        break;
      case kLog:
        SetReal(x, std::log(Real(x)) / 2.302585092994046);
        break;
      case kSqrt: {
        double value = Real(x);
        if (value < 0) BSE::Trace("E", "PS Calculator", "PostScript: argument of sqrt is negative");
        SetReal(x, value < 0 ? value : std::sqrt(value));
        break;
      }
      default:
        break;
    }
  }

  // The result takes the place of x.
  void ApplyBinary(ECode code, CValue& x, const CValue& y) {
    const bool real = x.kind == CCalculator::kReal || y.kind == CCalculator::kReal;
    const bool integers = x.kind == CCalculator::kInteger && y.kind == CCalculator::kInteger;
    const bool booleans = x.kind == CCalculator::kBoolean && y.kind == CCalculator::kBoolean;
    const double a = Real(x), b = Real(y);
    switch (code) {
      case kAdd:
        if (integers)
          x.integer = Wrap(int64_t(x.integer) + y.integer);
        else
          SetReal(x, a + b);
        break;
      case kSub:
        if (integers)
          x.integer = Wrap(int64_t(x.integer) - y.integer);
        else
          SetReal(x, a - b);
        break;
      case kMul:
        if (integers)
          x.integer = Wrap(int64_t(x.integer) * y.integer);
        else
          SetReal(x, a * b);
        break;
      case kDiv:
        if (b == 0) BSE::Trace("E", "PS Calculator", "PostScript: Argument of 'div' is zero");
        SetReal(x, b == 0 ? a : a / b);
        break;
      case kIdiv:
      case kMod: {
        int64_t dividend = Integer(x), divisor = Integer(y);
        if (divisor == 0) {
          BSE::Trace("E", "PS Calculator", "PostScript: Argument of '%s' is zero", code == kIdiv ? "idiv" : "mod");
          SetInteger(x, static_cast<int32_t>(dividend));
        } else {
          SetInteger(x, Wrap(code == kIdiv ? dividend / divisor : dividend % divisor));
        }
        break;
      }
      case kExp:
        SetReal(x, std::pow(a, b));
        break;
      case kAtan: {
        if (a == 0 && b == 0) BSE::Trace("E", "PS Calculator", "PostScript: atan(0/0)");
        double angle = std::atan2(a, b) / 0.017453292519943295;
        SetReal(x, angle < 0 ? angle + 360 : angle);
        break;
      }
      case kEq:
        SetBoolean(x, real ? a == b : Integer(x) == Integer(y));
        break;
      case kNe:
        SetBoolean(x, real ? a != b : Integer(x) != Integer(y));
        break;
      case kLt:
        SetBoolean(x, a < b);
        break;
      case kLe:
        SetBoolean(x, a <= b);
        break;
      case kGt:
        SetBoolean(x, a > b);
        break;
      case kGe:
        SetBoolean(x, a >= b);
        break;
      case kAnd:
        if (booleans)
          x.boolean &= y.boolean;
        else
          SetInteger(x, Integer(x) & Integer(y));
        break;
      case kOr:
        if (booleans)
          x.boolean |= y.boolean;
        else
          SetInteger(x, Integer(x) | Integer(y));
        break;
      case kXor:
        if (booleans)
          x.boolean ^= y.boolean;
        else
          SetInteger(x, Integer(x) ^ Integer(y));
        break;
      case kBitshift: {
        int64_t shift = Integer(y);
        int32_t value = Integer(x);
        SetInteger(x, shift > 0 ? Wrap(int64_t(value) << (shift % 32)) : value >> (-shift % 32));
        break;
      }
      default:
        break;
    }
  }

  bool ApplyStack(ECode code) {
    CValue* top = m_stack + m_depth - 1;
    switch (code) {
      case kTrue:
      case kFalse:
        SetBoolean(m_stack[m_depth++], code == kTrue);
        return true;
      case kPop:
        --m_depth;
        return true;
      case kExch:
        std::swap(top[0], top[-1]);
        return true;
      case kDup:
        top[1] = top[0];
        ++m_depth;
        return true;
      case kCopy: {
        int64_t count = Integer(*top);
        if (count + m_depth > kStackSize - 1) return Fail("PostScript: Stack overflow");
        --m_depth;
        if (count < 0 || count > m_depth) return Fail("PostScript: Stack underflow");
        std::copy(m_stack + m_depth - count, m_stack + m_depth, m_stack + m_depth);
        m_depth += static_cast<int>(count);
        return true;
      }
      case kIndex: {
        int64_t place = Integer(*top);
        if (place < 0 || place >= m_depth - 1) return Fail("PostScript: Stack underflow");
        *top = top[-1 - place];
        return true;
      }
      case kRoll: {
        int64_t by = Integer(top[0]), count = Integer(top[-1]);
        m_depth -= 2;
        if (count <= 0) return true;
        if (count > m_depth) return Fail("PostScript: Stack underflow");
        by = (by % count + count) % count;
        CValue* end = m_stack + m_depth;
        std::rotate(end - count, end - by, end);
        return true;
      }
      case kIf:
      case kIfelse: {
        m_depth -= code == kIf ? 2 : 3;
        const CValue& condition = m_stack[m_depth];
        bool holds = Real(condition) != 0;
        if (code == kIf && !holds) return true;
        CValue procedure = m_stack[m_depth + (code == kIf || holds ? 1 : 2)];
        if (procedure.kind != CCalculator::kProcedure) return true;
        // A fault in there ends only that procedure, unless it has used up what the whole program may use.
        return Execute(procedure.procedure.start, procedure.procedure.length) || !m_exhausted;
      }
      default:
        return true;
    }
  }

  const std::vector<CValue>& m_program;
  CValue m_stack[kStackSize + 1];
  int m_depth = 0;
  int m_nesting = 0;
  int m_steps = 0;
  bool m_exhausted = false;
};

CCalculator::CCalculator(std::string_view program) { Compile(program, 0); }

CCalculator::EToken CCalculator::Next(std::string_view& text, CValue& value) const {
  while (!text.empty() && (IsSpace(text[0]) || text[0] == '%')) {
    size_t skip = text[0] == '%' ? std::min(text.find_first_of("\r\n"), text.size()) : 1;
    text.remove_prefix(skip);
  }
  if (text.empty()) return kEnd;
  if (text[0] == '{' || text[0] == '}') {
    EToken token = text[0] == '{' ? kOpen : kClose;
    text.remove_prefix(1);
    return token;
  }
  size_t length = 1;
  while (length < text.size() && IsRegular(text[length])) ++length;
  std::string_view word = text.substr(0, length);
  text.remove_prefix(length);
  if (std::strchr("+-.0123456789", word[0])) {
    const char *begin = word.data() + (word[0] == '+'), *end = word.data() + word.size();
    if (word.find_first_of(".eE") == word.npos) {
      int64_t integer = 0;
      auto [rest, error] = std::from_chars(begin, end, integer);
      if (error == std::errc() && rest == end && integer == int32_t(integer)) {
        value.kind = kInteger;
        value.integer = static_cast<int32_t>(integer);
        return kLiteral;
      }
    }
    value.kind = kReal;
    auto [rest, error] = std::from_chars(begin, end, value.real);
    return error == std::errc() && rest == end ? kLiteral : kInvalid;
  }
  if (word.size() > 9) word = word.substr(0, 9);
  auto op = std::lower_bound(std::begin(kOperators), std::end(kOperators), word,
                             [](const COperator& a, std::string_view name) { return a.name < name; });
  if (op == std::end(kOperators) || op->name != word) return kInvalid;
  value.kind = kOperator;
  value.integer = static_cast<int32_t>(op - kOperators);
  return kLiteral;
}

CCalculator::EToken CCalculator::Compile(std::string_view& text, int depth) {
  const size_t head = m_program.size();
  m_program.push_back({kProcedure, {}});
  EToken token;
  CValue value{};
  for (;;) {
    token = Next(text, value);
    if (token == kLiteral) {
      m_program.push_back(value);
    } else if (token == kOpen && depth < kMaxNesting) {
      token = Compile(text, depth + 1);
      if (token != kClose) break;
    } else {
      break;
    }
  }
  if (token == kInvalid || token == kOpen) BSE::Trace("I", "PS Calculator", "Error token");
  m_program[head].procedure = {static_cast<uint32_t>(head + 1), static_cast<uint32_t>(m_program.size() - head - 1)};
  return token;
}

bool CCalculator::Evaluate(const double* input, int inputs, double* output, int outputs) const {
  CCalculatorRun run(m_program);
  for (int i = 0; i < inputs; ++i) {
    CValue value;
    value.kind = kReal;
    value.real = input[i];
    run.Push(value);
  }
  // The braces around the whole program make it a procedure that is left on the stack.
  if (!run.Execute(m_program[0].procedure.start, m_program[0].procedure.length)) return false;
  CValue* top = run.Pop();
  if (top && top->kind == kProcedure) {
    CValue body = *top;
    if (!run.Execute(body.procedure.start, body.procedure.length)) return false;
    top = run.Pop();
  }
  for (int i = outputs - 1; i >= 0 && top; --i, top = i >= 0 ? run.Pop() : nullptr)
    output[i] = top->kind == kReal      ? top->real
                : top->kind == kBoolean ? top->boolean
                : top->kind == kInteger ? top->integer
                                        : 0;
  return true;
}

CType4Function::CType4Function(const CObjectPtr& stream) : CFunction(stream) {
  std::string program;
  if (CStreamPtr data = stream->OnGetDecodedStream()) {
    char buffer[8192];
    while (size_t read = data->Read(reinterpret_cast<unsigned char*>(buffer), sizeof buffer)) {
      program.append(buffer, read);
      if (program.size() > kMaxProgram) break;
    }
  }
  m_calculator = std::make_unique<CCalculator>(program);
}

void CType4Function::Evaluate(const double* input, double* output) const {
  double clamped[kMaxOutputs];
  for (int i = 0; i < m_inputs; ++i)
    clamped[i] =
        input[i] > m_domainMin[i] ? std::min(input[i], std::max(m_domainMin[i], m_domainMax[i])) : m_domainMin[i];
  std::fill(output, output + m_outputs, 0.0);
  m_calculator->Evaluate(clamped, m_inputs, output, m_outputs);
  for (int j = 0; j < m_outputs; ++j)
    output[j] = output[j] > m_rangeMin[j] ? std::min(output[j], std::max(m_rangeMin[j], m_rangeMax[j])) : m_rangeMin[j];
}

}  // namespace PDF
