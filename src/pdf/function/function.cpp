#include "pdf/function/function.h"

#include <algorithm>

#include "bse/trace.h"
#include "pdf/function/calculator.h"
#include "pdf/function/function_types.h"

namespace PDF {
namespace {

// Functions may contain functions. One that contains itself, and one whose parts share parts over and over, must end.
constexpr int kMaxDepth = 16;
constexpr int kMaxParts = 4096;
thread_local const CObject* building[kMaxDepth];
thread_local int depth = 0;
thread_local int parts = 0;

// Pairs of minimum and maximum. The number of pairs, 0 when there is no array, or -1 when there are too many.
int ReadPairs(const CObjectPtr& array, double* min, double* max) {
  if (!array->IsArray()) return 0;
  int count = array->GetSize() / 2;
  if (count > CFunction::kMaxInputs) return -1;
  for (int i = 0; i < count; ++i) {
    if (CObjectPtr value = array[2 * i]) min[i] = value->GetRealValue();
    if (CObjectPtr value = array[2 * i + 1]) max[i] = value->GetRealValue();
  }
  return count;
}

std::unique_ptr<CFunction> Checked(std::unique_ptr<CFunction> function) {
  if (function && function->IsUsable()) return function;
  BSE::Trace("E", "PDF Function", "Error creating function.");
  return nullptr;
}

int GuessType(const CObjectPtr& object) {
  if (object->IsStream()) return object["Size"]->IsArray() ? 0 : 4;
  if (object["N"]->IsNumber()) return 2;
  if (object["Functions"]->IsArray()) return 3;
  return -1;
}

std::unique_ptr<CFunction> CreateAny(const CObjectPtr& object) {
  if (object->IsArray()) return CFunctionArray::Create(object);
  CObjectPtr entry = object["FunctionType"];
  int64_t type = entry->IsInteger() ? entry->GetIntegerValue() : -1;
  if (type == -1) type = GuessType(object);
  switch (type) {
    case 0:
      return Checked(std::make_unique<CType0Function>(object));
    case 2:
      return Checked(std::make_unique<CType2Function>(object));
    case 3:
      return Checked(std::make_unique<CType3Function>(object));
    case 4:
      return Checked(std::make_unique<CType4Function>(object));
    default:
      BSE::Trace("E", "PDF Function", "Unknown function type %d", static_cast<int>(type));
      return nullptr;
  }
}

}  // namespace

CFunction::CFunction(int inputs, int outputs)
    : m_inputs(std::clamp(inputs, 0, kMaxInputs)), m_outputs(std::clamp(outputs, 0, kMaxOutputs)) {
  std::fill(std::begin(m_domainMin), std::end(m_domainMin), -100000.0);
  std::fill(std::begin(m_domainMax), std::end(m_domainMax), 100000.0);
  std::fill(std::begin(m_rangeMin), std::end(m_rangeMin), -100000.0);
  std::fill(std::begin(m_rangeMax), std::end(m_rangeMax), 100000.0);
}

CFunction::CFunction(const CObjectPtr& object) : CFunction(1, 1) {
  m_object = object;
  if (object->IsArray()) return;
  int inputs = ReadPairs(object["Domain"], m_domainMin, m_domainMax);
  int outputs = ReadPairs(object["Range"], m_rangeMin, m_rangeMax);
  m_usable = inputs >= 0 && outputs >= 0;
  if (inputs > 0) m_inputs = inputs;
  if (outputs > 0) m_outputs = outputs;
}

CFunction::~CFunction() = default;

std::unique_ptr<CFunction> CFunction::Create(const CObjectPtr& object) {
  if (BSE::IsNull(object.Get())) return nullptr;
  if (depth == 0) parts = 0;
  if (depth == kMaxDepth || ++parts > kMaxParts) return nullptr;
  if (std::find(building, building + depth, object.Get()) != building + depth) return nullptr;
  struct CLevel {
    explicit CLevel(const CObject* object) { building[depth++] = object; }
    ~CLevel() { --depth; }
  } level(object.Get());
  return CreateAny(object);
}

void CFunction::EvaluateSamples(const unsigned char* source, std::span<const double> decode, unsigned char* target,
                                std::span<const double> encode, int count) const {
  if (decode.size() < size_t(2 * m_inputs) || encode.size() < size_t(2 * m_outputs)) {
    BSE::Trace("E", "PDF Functions", "Invalid decode or encode range.");
    return;
  }
  double input[kMaxOutputs], output[kMaxOutputs] = {}, scale[kMaxOutputs];
  for (int j = 0; j < m_outputs; ++j) {
    double width = encode[2 * j + 1] - encode[2 * j];
    scale[j] = width != 0.0 ? 255.0 / width : 0.0;
  }
  const unsigned char *last = nullptr, *result = nullptr;  // images are full of equal neighbours
  for (int pixel = 0; pixel < count; ++pixel, source += m_inputs, target += m_outputs) {
    if (last && std::equal(source, source + m_inputs, last)) {
      std::copy(result, result + m_outputs, target);
      continue;
    }
    for (int i = 0; i < m_inputs; ++i)
      input[i] = decode[2 * i] + source[i] * (decode[2 * i + 1] - decode[2 * i]) / 255.0;
    Evaluate(input, output);
    for (int j = 0; j < m_outputs; ++j) target[j] = ToSample((output[j] - encode[2 * j]) * scale[j]);
    last = source;
    result = target;
  }
}

}  // namespace PDF
