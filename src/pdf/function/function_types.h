// The kinds of PDF functions that are no programs: sampled, exponential, stitched, and arrays of functions.
#pragma once

#include <variant>
#include <vector>

#include "bse/work_limit.h"
#include "pdf/function/function.h"

namespace PDF {

// Type 0: a table of samples in up to 31 dimensions, interpolated between the grid points around the input.
class CType0Function : public CFunction {
public:
  explicit CType0Function(const CObjectPtr& stream);
  void Evaluate(const double* input, double* output) const override;
  double GetFinestDetail() const override;

  int GetBitsPerSample() const { return m_bits; }
  const int* GetSize() const { return m_size; }
  SColumns GetEncode() const { return {m_encodeMin, m_encodeMax, size_t(m_inputs)}; }
  SColumns GetDecode() const { return {m_decodeMin, m_decodeMax, size_t(m_outputs)}; }

private:
  // Beyond this many inputs between grid points the nearer point is taken, since the corners double with each.
  static constexpr int MaxInterpolated = 10;

  void ReadGrid();
  bool ReadSamples(int64_t total);
  // The corners of the cell around the input, and how near each is. Answers their number.
  int FindCorners(const double* input, uint32_t* offsets, double* weights) const;

  int m_bits = 8;
  int m_size[MaxOutputs] = {};
  uint32_t m_strides[MaxOutputs] = {};
  double m_encodeMin[MaxOutputs] = {}, m_encodeMax[MaxOutputs] = {};
  double m_decodeMin[MaxOutputs], m_decodeMax[MaxOutputs];
  double m_inputScale[MaxOutputs] = {};   // from the domain to the grid
  double m_outputScale[MaxOutputs] = {};  // from sample values to the decode range
  std::variant<std::vector<uint8_t>, std::vector<uint16_t>, std::vector<uint32_t>> m_samples;
  BSE::CWorkLimit::CRoom m_room;  // of a large table
};

// Type 2: from C0 to C1 with an exponent.
class CType2Function : public CFunction {
public:
  explicit CType2Function(const CObjectPtr& dictionary);
  void Evaluate(const double* input, double* output) const override;

  double GetExponent() const { return m_exponent; }
  SColumns GetC0C1() const { return {m_c0, m_c1, size_t(m_outputs)}; }

private:
  double m_exponent;
  double m_c0[MaxOutputs], m_c1[MaxOutputs];
};

// Type 3: functions of one input side by side.
class CType3Function : public CFunction {
public:
  explicit CType3Function(const CObjectPtr& dictionary);
  void Evaluate(const double* input, double* output) const override;

  const std::vector<double>& GetEncode() const { return m_encode; }
  std::span<const double> GetBounds() const { return std::span(m_edges).subspan(1, m_functions.size() - 1); }

private:
  // Parts that are one object are one function.
  bool CreateParts(const CObjectPtr& functions);
  // The part whose share of the domain holds the value; -1 when there is none.
  int FindPart(double x) const;

  std::vector<std::shared_ptr<const CFunction>> m_functions;  // null where none could be made
  std::vector<double> m_edges;  // the domain's ends with the bounds between them: one more than functions
  bool m_isSorted = false;      // whether they are in order, as they should be
  std::vector<double> m_encode;
  BSE::CWorkLimit::CRoom m_room;
};

// Functions with the same inputs, each of which gives one output.
class CFunctionArray : public CFunction {
public:
  static std::unique_ptr<CFunction> Create(const CObjectPtr& array);
  void Evaluate(const double* input, double* output) const override;
  double GetFinestDetail() const override;

private:
  CFunctionArray(const CObjectPtr& array, std::vector<std::unique_ptr<CFunction>> functions, int inputs);

  std::vector<std::unique_ptr<CFunction>> m_functions;
};

}  // namespace PDF
