// The kinds of PDF functions that are no programs: sampled, exponential, stitched, and arrays of functions.
#pragma once

#include <vector>

#include "pdf/function/function.h"

namespace PDF {

// Type 0: a table of samples in up to 31 dimensions, interpolated between the grid points around the input.
class CType0Function : public CFunction {
public:
  explicit CType0Function(const CObjectPtr& stream);
  void Evaluate(const double* input, double* output) const override;
  void EvaluateSamples(const unsigned char* source, std::span<const double> decode, unsigned char* target,
                       std::span<const double> encode, int count) const override;

  int GetBitsPerSample() const { return m_bits; }
  const int* GetSize() const { return m_size; }
  const double* GetEncodeMin() const { return m_encodeMin; }
  const double* GetEncodeMax() const { return m_encodeMax; }
  const double* GetDecodeMin() const { return m_decodeMin; }
  const double* GetDecodeMax() const { return m_decodeMax; }

private:
  // Where an input falls on the grid: the offset of the sample below it, the way to the next one, and how far it is.
  struct CPosition {
    size_t offset, step;
    double fraction;
  };

  void ReadSamples(int64_t total);
  CPosition Locate(int dimension, double input) const;
  void Interpolate(const CPosition* positions, double* output) const;
  template <class Sample>
  void Sum(const Sample* samples, const CPosition* positions, double* sums) const;

  int m_bits = 8;
  int m_size[kMaxOutputs] = {};
  size_t m_strides[kMaxOutputs] = {};
  double m_encodeMin[kMaxOutputs] = {}, m_encodeMax[kMaxOutputs] = {};
  double m_decodeMin[kMaxOutputs], m_decodeMax[kMaxOutputs];
  double m_scale[kMaxOutputs] = {};    // from sample values to the decode range
  std::vector<unsigned char> m_bytes;  // samples of up to 8 bits ...
  std::vector<uint16_t> m_words;       // ... up to 16 ...
  std::vector<uint32_t> m_longs;       // ... and wider ones
};

// Type 2: from C0 to C1 with an exponent.
class CType2Function : public CFunction {
public:
  explicit CType2Function(const CObjectPtr& dictionary);
  void Evaluate(const double* input, double* output) const override;

  double GetExponent() const { return m_exponent; }
  const double* GetC0() const { return m_c0; }
  const double* GetC1() const { return m_c1; }

private:
  double m_exponent;
  double m_c0[kMaxOutputs], m_c1[kMaxOutputs];
};

// Type 3: functions of one input side by side.
class CType3Function : public CFunction {
public:
  explicit CType3Function(const CObjectPtr& dictionary);
  void Evaluate(const double* input, double* output) const override;

  int GetFunctionCount() const { return static_cast<int>(m_functions.size()); }
  // The domain's ends with the bounds between them: one more value than functions.
  const std::vector<double>& GetEdges() const { return m_edges; }
  const std::vector<double>& GetEncode() const { return m_encode; }

private:
  std::vector<std::unique_ptr<CFunction>> m_functions;  // null where none could be made
  std::vector<double> m_edges, m_encode;
};

// Functions with the same inputs and one output each.
class CFunctionArray : public CFunction {
public:
  static std::unique_ptr<CFunction> Create(const CObjectPtr& array);
  void Evaluate(const double* input, double* output) const override;
  int GetFunctionCount() const { return static_cast<int>(m_functions.size()); }

private:
  CFunctionArray(const CObjectPtr& array, std::vector<std::unique_ptr<CFunction>> functions, int inputs);

  std::vector<std::unique_ptr<CFunction>> m_functions;
};

}  // namespace PDF
