// Functions with all their parameters, so that they can be made again in another document.
//
// A getter of lists fills as much of each destination as there is room for, none of an empty one, and answers how many
// values there are in all.
#pragma once

#include <span>
#include <vector>

#include "bse/stream/stream.h"
#include "doc/resource.h"

namespace DOC {

class IFunction : public virtual IResource {
public:
  using CValues = std::span<double>;
  using CList = std::vector<BSE::CObjectPtr<IFunction>>;

  // One pair for each input.
  virtual int GetDomain(CValues minimums, CValues maximums) const = 0;
  // One pair for each output; none for a function that sets its outputs no bounds.
  virtual int GetRange(CValues minimums, CValues maximums) const = 0;
};

class ISampledFunction : public virtual IFunction {
public:
  virtual int GetSize(std::span<int> sizes) const = 0;
  virtual int GetBitsPerSample() const = 0;
  virtual int GetOrder() const = 0;  // 1 linear, 3 cubic
  virtual int GetEncode(CValues first, CValues second) const = 0;
  virtual int GetDecode(CValues minimums, CValues maximums) const = 0;
  virtual BSE::CObjectPtr<BSE::IStream> GetSampleStream() const = 0;
};

class IExponentialFunction : public virtual IFunction {
public:
  virtual int GetC0C1(CValues c0, CValues c1) const = 0;
  virtual double GetExponent() const = 0;
};

class IStitchingFunction : public virtual IFunction {
public:
  // Replaces the list; an entry is null where no function could be read.
  virtual int GetFunctions(CList& functions) const = 0;
  // Those between the functions, without the ends of the domain.
  virtual int GetBounds(CValues bounds) const = 0;
  virtual int GetEncode(CValues first, CValues second) const = 0;
};

class IPostScriptFunction : public virtual IFunction {
public:
  virtual BSE::CObjectPtr<BSE::IStream> GetProgramStream() const = 0;
};

// Functions of the same inputs with one output each.
class IArrayFunction : public virtual IFunction {
public:
  virtual int GetFunctions(CList& functions) const = 0;
};

}  // namespace DOC
