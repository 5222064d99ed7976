// PDF functions: m numbers in, n numbers out. Tint transforms, shadings, transfer functions and soft masks use them.
//
// A function is built once from its object and evaluated for single points or for rows of 8-bit samples. Evaluation
// reports nothing: inputs and outputs are clamped to the function's domain and range.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "pdf/object/object.h"

namespace PDF {

class CFunction {
public:
  static constexpr int MaxInputs = 31;
  static constexpr int MaxOutputs = 32;

  virtual ~CFunction();
  CFunction(const CFunction&) = delete;
  CFunction& operator=(const CFunction&) = delete;

  // The function for a dictionary, a stream, or an array of functions, of which each gives one output; null when there
  // is none.
  static std::unique_ptr<CFunction> Create(const CObjectPtr& object);

  int GetInputCount() const { return m_inputs; }
  int GetOutputCount() const { return m_outputs; }
  // Two lists of the same length, such as the minimums and the maximums.
  struct SColumns {
    SColumns(const double* first, const double* second, size_t count) : first(first, count), second(second, count) {}
    std::span<const double> first, second;
  };
  SColumns GetDomain() const { return {m_domainMin, m_domainMax, size_t(m_inputs)}; }
  SColumns GetRange() const { return {m_rangeMin, m_rangeMax, size_t(m_outputs)}; }
  const CObjectPtr& GetObject() const { return m_object; }
  // False while a function turns out to be faulty as it is built; Create gives none of these out.
  bool IsUsable() const { return m_usable; }

  // Reads GetInputCount() values and writes GetOutputCount() values.
  virtual void Evaluate(const double* input, double* output) const = 0;

  // The distance between two inputs, in any direction, within which the outputs can't jump away and back: infinite for
  // a plain formula, 0 when nothing is known.
  virtual double GetFinestDetail() const { return 0; }

  // Converts count pixels of one byte for each input into one byte for each output. Byte s of input i stands for a
  // value between decode[2i] and decode[2i+1]; outputs are scaled back by their pair in encode. Both lists must cover
  // all inputs and outputs, otherwise nothing is converted. The rows must not overlap.
  void EvaluateSamples(const unsigned char* source, std::span<const double> decode, unsigned char* target,
                       std::span<const double> encode, int count) const;

protected:
  explicit CFunction(const CObjectPtr& object);
  // A function without an object behind it.
  CFunction(int inputs, int outputs);

  // The first bytes of the function's stream.
  std::string ReadData(size_t limit) const;
  double ClampInput(int index, double value) const { return Clamp(value, m_domainMin[index], m_domainMax[index]); }
  double ClampOutput(int index, double value) const { return Clamp(value, m_rangeMin[index], m_rangeMax[index]); }

  CObjectPtr m_object;
  int m_inputs = 1;
  int m_outputs = 1;
  bool m_usable = true;
  // -100000 and 100000 where the file gives none.
  double m_domainMin[MaxOutputs], m_domainMax[MaxOutputs];
  double m_rangeMin[MaxOutputs], m_rangeMax[MaxOutputs];

private:
  // The lower end holds for a range that is inside out, and for what is not a number.
  static double Clamp(double value, double min, double max) {
    const double limited = max < value ? max : value;
    return limited > min ? limited : min;
  }
};

}  // namespace PDF
