/*
 * Turns a PDF object into a function and runs rows of 8-bit samples through it. Create opens a
 * level in the thread's construction record, then the class is picked by FunctionType or, without
 * one, by the entries that are there. The base constructor reads Domain and Range before a derived
 * class reads its own entries; either can clear m_usable, and then the function is dropped and
 * null returned. EvaluateSamples only prepares the scales and leaves the formula to the virtual
 * Evaluate.
 */
#include "pdf/function/function.h"

#include <algorithm>

#include "bse/stream/read_at_most.h"
#include "bse/system/trace.h"
#include "pdf/function/calculator.h"
#include "pdf/function/construction.h"
#include "pdf/function/function_types.h"

namespace PDF {
namespace {

enum EFunctionType { NoType = -1, Sampled = 0, Exponential = 2, Stitching = 3, Calculator = 4 };

constexpr double Unbounded = 100000.0;

// One for each thread, so that the nested Create calls for parts meet the levels of the functions
// around them and not those of other threads.
thread_local CConstruction construction;

// Pairs of minimum and maximum. The number of pairs, 0 when there is no array, or -1 when there are too many.
int ReadPairs(const CObjectPtr& array, double* min, double* max) {
  if (!array->IsArray()) return 0;
  // A last element without a partner is dropped: five numbers make two pairs.
  int count = array->GetSize() / 2;
  if (count > CFunction::MaxInputs) return -1;
  for (int i = 0; i < count; ++i) {
    // An element that gives no object leaves the limit that the constructor has filled in before.
    if (CObjectPtr value = array[2 * i]) min[i] = value->GetRealValue();
    if (CObjectPtr value = array[2 * i + 1]) max[i] = value->GetRealValue();
  }
  return count;
}

// Cut to a whole number from 0 to 255; what only rounding errors keep from a number counts as that.
unsigned char ToSample(double value) {
  // The cast cuts, so 127.9999999 becomes 128 and 127.9 stays 127. What is not a number fails the
  // comparison and gives 0.
  return static_cast<unsigned char>(value > 0.0 ? std::min(value + 1e-6, 255.0) : 0);
}

// A constructor can't answer null, so it clears m_usable instead, and the faulty function is
// destroyed here.
std::unique_ptr<CFunction> Checked(std::unique_ptr<CFunction> function) {
  if (function && function->IsUsable()) return function;
  BSE::Trace("E", "PDF Function", "Error creating function.");
  return nullptr;
}

int GuessType(const CObjectPtr& object) {
  if (object->IsStream()) return object["Size"]->IsArray() ? Sampled : Calculator;
  if (object["N"]->IsNumber()) return Exponential;
  if (object["Functions"]->IsArray()) return Stitching;
  return NoType;
}

std::unique_ptr<CFunction> CreateAny(const CObjectPtr& object) {
  if (object->IsArray()) return CFunctionArray::Create(object);
  CObjectPtr entry = object["FunctionType"];
  // A missing type, but also a written -1, leads to a guess. Another unknown number, such as 7,
  // ends in the error below.
  int64_t type = entry->IsInteger() ? entry->GetIntegerValue() : int(NoType);
  if (type == NoType) type = GuessType(object);
  switch (type) {
    case Sampled:
      return Checked(std::make_unique<CType0Function>(object));
    case Exponential:
      return Checked(std::make_unique<CType2Function>(object));
    case Stitching:
      return Checked(std::make_unique<CType3Function>(object));
    case Calculator:
      return Checked(std::make_unique<CType4Function>(object));
    default:
      BSE::Trace("E", "PDF Function", "Unknown function type %d", static_cast<int>(type));
      return nullptr;
  }
}

}  // namespace

// All slots get limits, not just those in use, because derived constructors may still raise
// m_outputs afterwards.
CFunction::CFunction(int inputs, int outputs)
    : m_inputs(std::clamp(inputs, 0, MaxInputs)), m_outputs(std::clamp(outputs, 0, MaxOutputs)) {
  for (auto* min : {m_domainMin, m_rangeMin}) std::fill_n(min, MaxOutputs, -Unbounded);
  for (auto* max : {m_domainMax, m_rangeMax}) std::fill_n(max, MaxOutputs, Unbounded);
}

CFunction::CFunction(const CObjectPtr& object) : CFunction(1, 1) {
  m_object = object;
  int inputs = ReadPairs(object["Domain"], m_domainMin, m_domainMax);
  int outputs = ReadPairs(object["Range"], m_rangeMin, m_rangeMax);
  m_usable = inputs >= 0 && outputs >= 0;
  if (inputs > 0) m_inputs = inputs;
  if (outputs > 0) m_outputs = outputs;
}

CFunction::~CFunction() = default;

std::unique_ptr<CFunction> CFunction::Create(const CObjectPtr& object) {
  if (BSE::IsNull(object.Get())) return nullptr;
  // Must live until CreateAny is done, since stitched functions and arrays call Create again for
  // their parts.
  const CConstruction::CLevel level(construction, object.Get());
  return level ? CreateAny(object) : nullptr;
}

std::string CFunction::ReadData(size_t limit) const {
  const CStreamPtr stream = m_object->OnGetDecodedStream();
  return stream ? BSE::ReadAtMost(*stream, limit) : std::string();
}

void CFunction::EvaluateSamples(const unsigned char* source, std::span<const double> decode, unsigned char* target,
                                std::span<const double> encode, int count) const {
  if (decode.size() < size_t(2 * m_inputs) || encode.size() < size_t(2 * m_outputs)) {
    BSE::Trace("E", "PDF Functions", "Invalid decode or encode range.");
    return;
  }
  double input[MaxOutputs], output[MaxOutputs], steps[MaxOutputs], scale[MaxOutputs];
  for (int i = 0; i < m_inputs; ++i) steps[i] = (decode[2 * i + 1] - decode[2 * i]) / 255.0;
  for (int j = 0; j < m_outputs; ++j) {
    const double width = encode[2 * j + 1] - encode[2 * j];
    // An encode pair without width would divide by zero; its output becomes byte 0.
    scale[j] = width != 0.0 ? 255.0 / width : 0.0;
  }
  for (int pixel = 0; pixel < count; ++pixel, source += m_inputs, target += m_outputs) {
    int equal = 0;  // images are full of equal neighbours
    while (pixel > 0 && equal < m_inputs && source[equal] == source[equal - m_inputs]) ++equal;
    if (pixel > 0 && equal == m_inputs) {
      for (int j = 0; j < m_outputs; ++j) target[j] = target[j - m_outputs];
      continue;
    }
    for (int i = 0; i < m_inputs; ++i) input[i] = decode[2 * i] + source[i] * steps[i];
    Evaluate(input, output);
    // With an encode pair of 0 and 15 the scale is 17, so an output of 2 becomes byte 34.
    for (int j = 0; j < m_outputs; ++j) target[j] = ToSample((output[j] - encode[2 * j]) * scale[j]);
  }
}

}  // namespace PDF
