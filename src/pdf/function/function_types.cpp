#include "pdf/function/function_types.h"

#include <algorithm>
#include <cmath>

#include "bse/limits.h"
#include "bse/stream/stream.h"
#include "bse/trace.h"

namespace PDF {
namespace {

// Also defined for ranges that are inside out (their lower end holds) and for NaN.
double Clamp(double value, double min, double max) {
  if (!(min <= max) || !(value > min)) return min;
  return value > max ? max : value;
}

double GetReal(const CObjectPtr& array, int index, double missing) {
  CObjectPtr value = array[index];
  return value ? value->GetRealValue() : missing;
}

}  // namespace

CType0Function::CType0Function(const CObjectPtr& stream) : CFunction(stream) {
  std::copy(m_rangeMin, m_rangeMin + kMaxOutputs, m_decodeMin);
  std::copy(m_rangeMax, m_rangeMax + kMaxOutputs, m_decodeMax);
  CObjectPtr size = stream["Size"], encode = stream["Encode"], decode = stream["Decode"];
  for (int i = 0; i < std::min(size->GetSize(), kMaxOutputs); ++i) {
    m_size[i] = static_cast<int>(std::clamp<int64_t>(size[i]->GetIntegerValue(), 0, INT32_MAX));
    m_encodeMax[i] = m_size[i] - 1;
  }
  for (int i = 0; i < std::min(encode->GetSize() / 2, kMaxOutputs); ++i) {
    m_encodeMin[i] = GetReal(encode, 2 * i, 0.0);
    m_encodeMax[i] = GetReal(encode, 2 * i + 1, 0.0);
  }
  for (int i = 0; i < std::min(decode->GetSize() / 2, kMaxOutputs); ++i) {
    m_decodeMin[i] = GetReal(decode, 2 * i, 0.0);
    m_decodeMax[i] = GetReal(decode, 2 * i + 1, 0.0);
  }
  if (CObjectPtr bits = stream["BitsPerSample"])
    m_bits = static_cast<int>(std::clamp<int64_t>(bits->GetIntegerValue(), 0, 32));
  if (m_bits == 0) {
    m_usable = false;
    return;
  }

  std::optional<int64_t> total = m_outputs;
  for (int i = 0; i < m_inputs && total; ++i) {
    m_strides[i] = *total;
    total = BSE::CheckedMultiply({*total, m_size[i]}, 1 << 28);
  }
  if (!total || *total == 0) {
    m_usable = false;
    return;
  }
  for (int j = 0; j < m_outputs; ++j) m_scale[j] = (m_decodeMax[j] - m_decodeMin[j]) / (std::ldexp(1.0, m_bits) - 1);
  ReadSamples(*total);
}

void CType0Function::ReadSamples(int64_t total) {
  // What the file does not hold counts as all ones, but a table much larger than its data is refused: a few bytes must
  // not ask for gigabytes.
  std::vector<unsigned char> data;
  if (CStreamPtr stream = m_object->OnGetDecodedStream()) {
    const size_t needed = (total * m_bits + 7) / 8;
    while (data.size() < needed) {
      size_t old = data.size(), step = std::min<size_t>(needed - old, std::max<size_t>(old, 65536));
      data.resize(old + step);
      size_t read = stream->ReadBlock(data.data() + old, step);
      data.resize(old + read);
      if (read < step) break;
    }
  }
  if (total > 65536 && total * m_bits / 8 > int64_t(2 * data.size())) {
    m_usable = false;
    return;
  }
  if (m_bits <= 8)
    m_bytes.resize(total);
  else if (m_bits <= 16)
    m_words.resize(total);
  else
    m_longs.resize(total);

  size_t next = 0;
  uint64_t window = 0;
  int filled = 0;
  for (int64_t i = 0; i < total; ++i) {
    uint32_t value;
    if (m_bits == 32 && next + 4 > data.size()) {
      value = UINT32_MAX;
    } else {
      for (; filled < m_bits; filled += 8) window = window << 8 | (next < data.size() ? data[next++] : 0xFF);
      filled -= m_bits;
      value = static_cast<uint32_t>(window >> filled & ((uint64_t(1) << m_bits) - 1));
    }
    if (m_bits <= 8)
      m_bytes[i] = static_cast<unsigned char>(value);
    else if (m_bits <= 16)
      m_words[i] = static_cast<uint16_t>(value);
    else
      m_longs[i] = value;
  }
}

CType0Function::CPosition CType0Function::Locate(int i, double input) const {
  double width = m_domainMax[i] - m_domainMin[i];
  double x = Clamp(input, m_domainMin[i], m_domainMax[i]);
  double e = m_encodeMin[i] + (width != 0.0 ? (x - m_domainMin[i]) * (m_encodeMax[i] - m_encodeMin[i]) / width : 0.0);
  if (!(e > 0.0)) return {0, 0, 0.0};
  if (e >= m_size[i] - 1) return {(m_size[i] - 1) * m_strides[i], 0, 0.0};
  size_t index = static_cast<size_t>(e);
  return {index * m_strides[i], m_strides[i], e - index};
}

// The corners of the cell around the input, weighted by how near they are. Inputs that hit a grid point halve the work;
// from the eleventh input between grid points on the nearer point is taken, since the corners double with each.
template <class Sample>
void CType0Function::Sum(const Sample* samples, const CPosition* positions, double* sums) const {
  size_t offset = 0;
  const CPosition* between[kMaxOutputs];
  int dimensions = 0;
  for (int i = 0; i < m_inputs; ++i) {
    offset += positions[i].offset;
    if (!(positions[i].fraction > 0.0)) continue;
    if (dimensions < 10)
      between[dimensions++] = &positions[i];
    else if (positions[i].fraction >= 0.5)
      offset += positions[i].step;
  }
  std::fill(sums, sums + m_outputs, 0.0);
  for (int corner = 0; corner < 1 << dimensions; ++corner) {
    double weight = 1.0;
    size_t position = offset;
    for (int i = 0; i < dimensions; ++i) {
      bool upper = corner >> i & 1;
      weight *= upper ? between[i]->fraction : 1.0 - between[i]->fraction;
      if (upper) position += between[i]->step;
    }
    for (int j = 0; j < m_outputs; ++j) sums[j] += weight * samples[position + j];
  }
}

void CType0Function::Interpolate(const CPosition* positions, double* output) const {
  if (!m_bytes.empty())
    Sum(m_bytes.data(), positions, output);
  else if (!m_words.empty())
    Sum(m_words.data(), positions, output);
  else
    Sum(m_longs.data(), positions, output);
  for (int j = 0; j < m_outputs; ++j)
    output[j] = Clamp(m_decodeMin[j] + output[j] * m_scale[j], m_rangeMin[j], m_rangeMax[j]);
}

void CType0Function::Evaluate(const double* input, double* output) const {
  CPosition positions[kMaxOutputs];
  for (int i = 0; i < m_inputs; ++i) positions[i] = Locate(i, input[i]);
  Interpolate(positions, output);
}

void CType0Function::EvaluateSamples(const unsigned char* source, std::span<const double> decode, unsigned char* target,
                                     std::span<const double> encode, int count) const {
  if (count < 256 || decode.size() < size_t(2 * m_inputs) || encode.size() < size_t(2 * m_outputs)) {
    CFunction::EvaluateSamples(source, decode, target, encode, count);
    return;
  }
  // A byte has only 256 positions on its axis: find them once for the row.
  std::vector<CPosition> table(256 * m_inputs);
  for (int i = 0; i < m_inputs; ++i)
    for (int s = 0; s < 256; ++s)
      table[256 * i + s] = Locate(i, decode[2 * i] + s * (decode[2 * i + 1] - decode[2 * i]) / 255.0);
  double scale[kMaxOutputs], output[kMaxOutputs];
  for (int j = 0; j < m_outputs; ++j) {
    double width = encode[2 * j + 1] - encode[2 * j];
    scale[j] = width != 0.0 ? 255.0 / width : 0.0;
  }
  CPosition positions[kMaxOutputs];
  const unsigned char *last = nullptr, *result = nullptr;
  for (int pixel = 0; pixel < count; ++pixel, source += m_inputs, target += m_outputs) {
    if (last && std::equal(source, source + m_inputs, last)) {
      std::copy(result, result + m_outputs, target);
      continue;
    }
    for (int i = 0; i < m_inputs; ++i) positions[i] = table[256 * i + source[i]];
    Interpolate(positions, output);
    for (int j = 0; j < m_outputs; ++j) target[j] = ToSample((output[j] - encode[2 * j]) * scale[j]);
    last = source;
    result = target;
  }
}

CType2Function::CType2Function(const CObjectPtr& dictionary) : CFunction(dictionary) {
  m_exponent = dictionary["N"]->GetRealValue();
  CObjectPtr c0 = dictionary["C0"], c1 = dictionary["C1"];
  for (int i = 0; i < kMaxOutputs; ++i) {
    m_c0[i] = GetReal(c0, i, 0.0);
    m_c1[i] = GetReal(c1, i, 1.0);
  }
  if (m_outputs == 1 && c0->GetSize() > 1) m_outputs = std::min(c0->GetSize(), kMaxOutputs);
}

void CType2Function::Evaluate(const double* input, double* output) const {
  double x = Clamp(input[0], m_domainMin[0], m_domainMax[0]);
  double power = m_exponent == 1.0 ? x : std::pow(x, m_exponent);
  for (int j = 0; j < m_outputs; ++j)
    output[j] = Clamp(m_c0[j] + power * (m_c1[j] - m_c0[j]), m_rangeMin[j], m_rangeMax[j]);
}

CType3Function::CType3Function(const CObjectPtr& dictionary) : CFunction(dictionary) {
  CObjectPtr functions = dictionary["Functions"], bounds = dictionary["Bounds"], encode = dictionary["Encode"];
  const int count = functions->GetSize();
  if (count == 0 || count > 65536) {
    m_usable = false;
    return;
  }
  for (int i = 0; i < count; ++i) m_functions.push_back(Create(functions[i]));
  if (m_functions[0]) m_outputs = m_functions[0]->GetOutputCount();
  for (auto& function : m_functions)
    if (function && (function->GetInputCount() != 1 || function->GetOutputCount() != m_outputs)) m_usable = false;

  if (bounds->GetSize() + 1 != count)
    BSE::Trace("I", "PDF Function", "Inconsistent Bounds size with respect to Functions.");
  m_edges.assign(count + 1, m_domainMax[0]);
  m_edges[0] = m_domainMin[0];
  for (int i = 0; i < std::min(bounds->GetSize(), count - 1); ++i) m_edges[i + 1] = GetReal(bounds, i, 0.0);

  if (encode->GetSize() / 2 != count)
    BSE::Trace("I", "PDF Function", "Inconsistent Encode size with respect to Functions.");
  for (int i = 0; i < 2 * count; ++i) m_encode.push_back(i < encode->GetSize() ? GetReal(encode, i, 0.0) : i % 2);
}

void CType3Function::Evaluate(const double* input, double* output) const {
  std::fill(output, output + m_outputs, 0.0);
  const size_t count = m_functions.size();
  double x = Clamp(input[0], m_domainMin[0], m_domainMax[0]);
  size_t i = 0;
  while (i < count && !(m_edges[i] <= x && x < m_edges[i + 1])) ++i;
  if (i == count) {
    if (x != m_edges[count]) return;
    i = count - 1;
  }
  if (!m_functions[i]) return;
  double width = m_edges[i + 1] - m_edges[i], from = m_encode[2 * i], to = m_encode[2 * i + 1];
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
    if (!function || i >= kMaxOutputs || function->GetOutputCount() != 1) {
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

CFunctionArray::CFunctionArray(const CObjectPtr& array, std::vector<std::unique_ptr<CFunction>> functions, int inputs)
    : CFunction(inputs, static_cast<int>(functions.size())), m_functions(std::move(functions)) {
  m_object = array;
}

void CFunctionArray::Evaluate(const double* input, double* output) const {
  for (size_t i = 0; i < m_functions.size(); ++i) m_functions[i]->Evaluate(input, output + i);
}

}  // namespace PDF
