/*
 * Evaluates sampled, exponential and stitched functions and arrays of functions. Each constructor
 * reads the entries of its object once and turns them into scales, edges or sample tables, so that
 * Evaluate only clamps, looks up and calculates. Stitched functions and arrays create their parts
 * through CFunction::Create and pass the input on to them. Work and memory that grow with numbers
 * from the file are charged to BSE::CWorkLimit, and a function that gets too little is marked
 * unusable.
 */
#include "pdf/function/function_types.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "bse/limits.h"
#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "pdf/object/values.h"

namespace PDF {
namespace {

// 33554432 samples, which is 128 MB at four bytes each.
constexpr int64_t MaxSamples = 1 << 25;
constexpr int TableWork = 10;  // for each byte
constexpr int Lanes = 4;
constexpr int64_t SmallTable = 65536;  // samples; may lack any part of its data

// Pairs that the array lacks keep their values, so callers fill in the defaults first. It serves
// Encode as well, whose pairs belong to inputs.
void ReadOutputPairs(const CObjectPtr& array, double* min, double* max) {
  for (int i = 0; i < std::min(array->GetSize() / 2, CFunction::MaxOutputs); ++i) {
    min[i] = array[2 * i]->GetRealValue();
    max[i] = array[2 * i + 1]->GetRealValue();
  }
}

// What the data don't hold counts as all ones.
template <class Sample>
std::vector<Sample> Unpack(const std::string& data, int64_t count, int bits) {
  // The three extra samples let Evaluate read four at a time from the last grid point without
  // leaving the table.
  std::vector<Sample> samples(count + Lanes - 1);
  // With 32 bits a sample cut off at the end counts as missing altogether: of 10 bytes only 8 are
  // used.
  const size_t size = bits == 32 ? data.size() / 4 * 4 : data.size();
  size_t next = 0;
  uint64_t window = 0;
  int filled = 0;
  for (Sample& sample : samples) {
    // Samples follow each other without regard to bytes. For 12 bits, two bytes are loaded, the
    // upper 12 bits taken and 4 left for the next sample. At most 39 bits are pending, so the
    // window can't lose any.
    for (; filled < bits; filled += 8) window = window << 8 | (next < size ? uint8_t(data[next++]) : 0xFF);
    filled -= bits;
    sample = static_cast<Sample>(window >> filled & ((uint64_t(1) << bits) - 1));
  }
  return samples;
}

}  // namespace

CType0Function::CType0Function(const CObjectPtr& stream) : CFunction(stream) {
  ReadGrid();
  // The first input varies fastest. Two outputs and Size [2 2] give the strides 2 and 4 and a
  // total of 8 samples.
  std::optional<int64_t> total = m_outputs;
  for (int i = 0; i < m_inputs && total; ++i) {
    m_strides[i] = static_cast<uint32_t>(*total);
    // Beyond the limit there is no total and the loop ends. Below it, each stride fits its 32
    // bits.
    total = BSE::CheckedMultiply({*total, m_size[i]}, MaxSamples);
  }
  // An empty total compares as less than 0, so the samples are read only for a grid that has
  // points and fits the limit.
  m_usable = m_usable && m_bits > 0 && total > 0 && ReadSamples(*total);
}

void CType0Function::ReadGrid() {
  const CObjectPtr size = m_object["Size"];
  for (int i = 0; i < m_inputs; ++i) {
    m_size[i] = std::max(GetInteger(size[i]), 0);
    m_encodeMax[i] = m_size[i] - 1;
  }
  // By default samples spread over the range. This has to come before Decode is read, which
  // replaces only the pairs it has.
  std::copy_n(m_rangeMin, MaxOutputs, m_decodeMin);
  std::copy_n(m_rangeMax, MaxOutputs, m_decodeMax);
  ReadOutputPairs(m_object["Encode"], m_encodeMin, m_encodeMax);
  ReadOutputPairs(m_object["Decode"], m_decodeMin, m_decodeMax);
  // Limited before it is used for shifts. A result of 0 makes the constructor refuse the function.
  m_bits = static_cast<int>(std::clamp(GetReal(m_object["BitsPerSample"], 8), 0.0, 32.0));

  // Where the domain has no width the scale stays 0, and the input then always lands on the start
  // of its Encode pair.
  for (int i = 0; i < m_inputs; ++i)
    if (const double width = m_domainMax[i] - m_domainMin[i]; width != 0.0)
      m_inputScale[i] = (m_encodeMax[i] - m_encodeMin[i]) / width;
  // The largest sample maps to the end of the Decode pair: with 4 bits and a pair of 0 and 15 the
  // scale is 15 / 15 = 1.
  for (int j = 0; j < m_outputs && m_bits > 0; ++j)
    m_outputScale[j] = (m_decodeMax[j] - m_decodeMin[j]) / (std::ldexp(1.0, m_bits) - 1);
}

double CType0Function::GetFinestDetail() const {
  double detail = HUGE_VAL;
  // One grid step measured in the domain: five points over 0 to 1 have a scale of 4 and a detail
  // of 0.25. An input with scale 0 has no influence and is left out.
  for (int i = 0; i < m_inputs; ++i)
    if (m_inputScale[i] != 0) detail = std::min(detail, 1 / std::fabs(m_inputScale[i]));
  return detail;
}

// A table much larger than its data is refused: a few bytes must not ask for gigabytes.
bool CType0Function::ReadSamples(int64_t total) {
  // Rounded up to whole bytes: three samples of 4 bits need 2.
  const size_t size = (total * m_bits + 7) / 8;
  // Asked before the stream is decoded, since that alone can be costly.
  if (total > SmallTable && BSE::CWorkLimit::IsUsedUp()) return false;
  const std::string data = ReadData(size);
  // At least half of a large table must be there; the rest is filled with ones. Small tables pass
  // without any of these checks.
  if (total > SmallTable && (size > 2 * data.size() || !BSE::CWorkLimit::Spend(size * TableWork))) return false;
  if (total > SmallTable && !m_room.Take(total * (m_bits <= 8 ? 1 : m_bits <= 16 ? 2 : 4))) return false;
  // The narrowest type that holds a sample keeps the table small.
  if (m_bits <= 8)
    m_samples = Unpack<uint8_t>(data, total, m_bits);
  else if (m_bits <= 16)
    m_samples = Unpack<uint16_t>(data, total, m_bits);
  else
    m_samples = Unpack<uint32_t>(data, total, m_bits);
  return true;
}

// Inputs that hit a grid point add no corners.
int CType0Function::FindCorners(const double* input, uint32_t* offsets, double* weights) const {
  int corners = 1;
  uint32_t origin = 0;
  offsets[0] = 0;
  weights[0] = 1.0;
  for (int i = 0; i < m_inputs; ++i) {
    const double encoded = m_encodeMin[i] + (ClampInput(i, input[i]) - m_domainMin[i]) * m_inputScale[i];
    // Keeps the place on the grid even if Encode points outside of it. What is not a number
    // becomes 0.
    const double place = encoded > 0.0 ? std::min(encoded, m_size[i] - 1.0) : 0.0;
    // Once ten inputs have doubled the corners to 1024, further ones are rounded to the nearer
    // grid point.
    const int below = static_cast<int>(corners < 1 << MaxInterpolated ? place : place + 0.5);
    const double share = place - below;
    origin += below * m_strides[i];
    // On the last grid point the share is 0, so no corner is added beyond the end of the table.
    if (share == 0.0 || corners == 1 << MaxInterpolated) continue;
    // Each corner so far gets a twin one step further along this input, and the two split its
    // weight, so the sum stays 1. The shares 0.25 and 0.5 give the weights 0.375, 0.125, 0.375 and
    // 0.125. The twin's weight must be taken before the old one is reduced.
    for (int corner = 0; corner < corners; ++corner) {
      offsets[corners + corner] = offsets[corner] + m_strides[i];
      weights[corners + corner] = weights[corner] * share;
      weights[corner] *= 1.0 - share;
    }
    corners *= 2;
  }
  for (int corner = 0; corner < corners; ++corner) offsets[corner] += origin;
  return corners;
}

void CType0Function::Evaluate(const double* input, double* output) const {
  uint32_t offsets[1 << MaxInterpolated];
  double weights[1 << MaxInterpolated];
  const int corners = FindCorners(input, offsets, weights);
  auto interpolate = [&](const auto& samples) {
    // Four outputs at a time, which is all that colours have. The table is longer by what that reads too much.
    for (int first = 0; first < m_outputs; first += Lanes) {
      double sums[Lanes] = {};
      for (int corner = 0; corner < corners; ++corner) {
        const auto* sample = &samples[offsets[corner] + first];
#pragma GCC unroll 4
        for (int j = 0; j < Lanes; ++j) sums[j] += weights[corner] * sample[j];
      }
      // Lanes beyond the last output hold sums of foreign samples and are dropped here.
      for (int j = first; j < std::min(first + Lanes, m_outputs); ++j)
        output[j] = ClampOutput(j, m_decodeMin[j] + sums[j - first] * m_outputScale[j]);
    }
  };
  // Picks the sample type once for the whole evaluation instead of for each sample.
  std::visit(interpolate, m_samples);
}

CType2Function::CType2Function(const CObjectPtr& dictionary) : CFunction(dictionary) {
  m_exponent = dictionary["N"]->GetRealValue();
  CObjectPtr c0 = dictionary["C0"], c1 = dictionary["C1"];
  // Fills all slots, because the number of outputs is settled only below and C0 and C1 may differ
  // in length.
  for (int i = 0; i < MaxOutputs; ++i) {
    m_c0[i] = GetReal(c0[i], 0.0);
    m_c1[i] = GetReal(c1[i], 1.0);
  }
  // C0 decides the number of outputs only if Range is missing or has a single pair.
  if (m_outputs == 1 && c0->GetSize() > 1) m_outputs = std::min(c0->GetSize(), MaxOutputs);
}

void CType2Function::Evaluate(const double* input, double* output) const {
  double x = ClampInput(0, input[0]);
  // Zero to a negative power is infinite; the clamp of the outputs brings that back into the
  // range.
  double power = m_exponent == 1.0 ? x : std::pow(x, m_exponent);
  for (int j = 0; j < m_outputs; ++j) output[j] = ClampOutput(j, m_c0[j] + power * (m_c1[j] - m_c0[j]));
}

CType3Function::CType3Function(const CObjectPtr& dictionary) : CFunction(dictionary) {
  CObjectPtr functions = dictionary["Functions"], bounds = dictionary["Bounds"], encode = dictionary["Encode"];
  const int count = functions->GetSize();
  if (!CreateParts(functions)) {
    m_usable = false;
    return;
  }

  if (bounds->GetSize() + 1 != count)
    BSE::Trace("I", "PDF Function", "Inconsistent Bounds size with respect to Functions.");
  // Missing bounds leave parts without width at the domain's end: three functions over 0 to 1 with
  // the one bound 0.5 get the edges 0, 0.5, 1 and 1. Surplus bounds are ignored.
  m_edges.assign(count + 1, m_domainMax[0]);
  m_edges[0] = m_domainMin[0];
  for (int i = 0; i < std::min(bounds->GetSize(), count - 1); ++i) m_edges[i + 1] = GetReal(bounds[i], 0.0);
  m_isSorted = std::ranges::is_sorted(m_edges);

  if (encode->GetSize() / 2 != count)
    BSE::Trace("I", "PDF Function", "Inconsistent Encode size with respect to Functions.");
  m_encode.reserve(2 * size_t(count));
  // What Encode lacks becomes 0 for the start of a part and 1 for its end.
  for (int i = 0; i < 2 * count; ++i) m_encode.push_back(i < encode->GetSize() ? GetReal(encode[i], 0.0) : i % 2);
}

bool CType3Function::CreateParts(const CObjectPtr& functions) {
  constexpr int PartBytes = 64, PartWork = 300;
  const int64_t count = functions->GetSize();
  // The count comes from the file, so it is paid for before anything is reserved.
  if (count == 0 || !BSE::CWorkLimit::Spend(count * PartWork) || !m_room.Take(count * PartBytes)) return false;
  m_functions.reserve(count);
  std::unordered_map<const CObject*, std::shared_ptr<const CFunction>> made;
  for (int i = 0; i < count; ++i) {
    const CObjectPtr part = functions[i];
    const auto [place, isNew] = made.try_emplace(part);
    // A failed part is remembered as null too and not tried again when it is listed twice.
    if (isNew) place->second = Create(part);
    m_functions.push_back(place->second);
  }
  const auto first = std::ranges::find_if(m_functions, [](const auto& function) { return function != nullptr; });
  // The first part that could be made sets the number of outputs, whatever Range says; the others
  // have to agree with it.
  if (first != m_functions.end()) m_outputs = (*first)->GetOutputCount();
  return std::ranges::all_of(m_functions, [this](const auto& function) {
    return !function || (function->GetInputCount() == 1 && function->GetOutputCount() == m_outputs);
  });
}

int CType3Function::FindPart(double x) const {
  const int count = static_cast<int>(m_functions.size());
  // Parts include their lower edge but not their upper one, so the domain's end needs a case of
  // its own.
  if (x == m_edges[count] && m_isSorted) return count - 1;
  int i = 0;
  if (m_isSorted)
    i = static_cast<int>(std::ranges::upper_bound(m_edges, x) - m_edges.begin()) - 1;
  else if (BSE::CWorkLimit::Spend(count))
    while (i < count && !(m_edges[i] <= x && x < m_edges[i + 1])) ++i;
  if (i < count) return i;
  return x == m_edges[count] ? count - 1 : -1;
}

void CType3Function::Evaluate(const double* input, double* output) const {
  // These zeros remain if no part holds the value or the part could not be made.
  std::fill(output, output + m_outputs, 0.0);
  const double x = ClampInput(0, input[0]);
  const int i = FindPart(x);
  if (i < 0 || !m_functions[i]) return;
  double width = m_edges[i + 1] - m_edges[i], from = m_encode[2 * i], to = m_encode[2 * i + 1];
  // Maps the part's share of the domain to its Encode pair: 0.25 between 0 and 0.5 with the pair 0
  // and 1 becomes 0.5. A part without width takes the start of the pair, as it can't be divided
  // by.
  double inner = width != 0.0 ? from + (x - m_edges[i]) * (to - from) / width : from;
  m_functions[i]->Evaluate(&inner, output);
}

std::unique_ptr<CFunction> CFunctionArray::Create(const CObjectPtr& array) {
  std::vector<std::unique_ptr<CFunction>> functions;
  int inputs = 0;
  const int count = array->GetSize();
  for (int i = 0; i < count; ++i) {
    CObjectPtr element = array[i];
    auto function = element->IsDictionary() ? CFunction::Create(element) : nullptr;
    if (function && count == 1) return function;  // whatever its outputs: some writers always use an array
    if (!function || i >= MaxOutputs) {
      BSE::Trace("E", "PDF Function", "Invalid function array element %d.", i);
      return nullptr;
    }
    if (i == 0) inputs = function->GetInputCount();
    if (function->GetInputCount() != inputs) {
      BSE::Trace("E", "PDF Function", "Functions in array not consistent: %d vs. %d inputs.", inputs,
                 function->GetInputCount());
      return nullptr;
    }
    functions.push_back(std::move(function));
  }
  return std::unique_ptr<CFunction>(new CFunctionArray(array, std::move(functions), inputs));
}

// The base is initialized before the members, so the size is read while the vector still holds the
// functions.
CFunctionArray::CFunctionArray(const CObjectPtr& array, std::vector<std::unique_ptr<CFunction>> functions, int inputs)
    : CFunction(inputs, static_cast<int>(functions.size())), m_functions(std::move(functions)) {
  m_object = array;
  // The domain is that of the first function. The others may have different ones, to which they
  // clamp the input themselves.
  for (int i = 0; i < inputs; ++i) {
    m_domainMin[i] = m_functions[0]->GetDomain().first[i];
    m_domainMax[i] = m_functions[0]->GetDomain().second[i];
  }
}

// Only the first output of each function counts.
void CFunctionArray::Evaluate(const double* input, double* output) const {
  // Room for the most outputs a function can have, since an element writes all of its own.
  double outputs[MaxOutputs];
  for (size_t i = 0; i < m_functions.size(); ++i) {
    m_functions[i]->Evaluate(input, outputs);
    output[i] = outputs[0];
  }
}

double CFunctionArray::GetFinestDetail() const {
  double detail = HUGE_VAL;
  // The least of all counts, so one function that knows nothing makes the answer 0.
  for (const auto& function : m_functions) detail = std::min(detail, function->GetFinestDetail());
  return detail;
}

}  // namespace PDF
