// The driver's copies of functions.
#include "edit/driver/document_driver.h"

namespace DOC {
namespace {

using CNumberList = std::vector<double>;
// A getter that fills two columns and answers the number of rows. Given empty spans, it is used to
// ask for that number alone.
template <class T>
using FColumnGetter = int (T::*)(IFunction::CValues, IFunction::CValues) const;

// Reads both columns of a getter with two calls, one for the size and one for the values. The
// type_identity_t keeps the first parameter out of deduction: T comes from the getter alone, and a
// pointer to a derived interface converts to it.
template <class T>
std::pair<CNumberList, CNumberList> GetColumns(const std::type_identity_t<T>* function, FColumnGetter<T> getter) {
  // The second list takes its size from the first, so the two are always equally long. An answer
  // of 3 gives two lists of 3 zeros for the next call to fill; 0 or a negative answer gives two
  // empty ones.
  CNumberList first(std::max((function->*getter)({}, {}), 0)), second(first.size());
  (function->*getter)(first, second);
  return {std::move(first), std::move(second)};
}

// The two columns of a getter as one list of pairs.
template <class T>
CNumberList GetPairs(const std::type_identity_t<T>* function, FColumnGetter<T> getter) {
  // The columns {0, 2} and {1, 5} become {0, 1, 2, 5}: minimum and maximum side by side for each
  // dimension, the order of PDF's arrays.
  const auto [first, second] = GetColumns(function, getter);
  CNumberList pairs;
  for (size_t i = 0; i < first.size(); ++i) pairs.insert(pairs.end(), {first[i], second[i]});
  return pairs;
}

CNumberList GetDomain(const IFunction* function) { return GetPairs(function, &IFunction::GetDomain); }
// No rows give an empty list, which is how a function without a range reaches the target.
CNumberList GetRange(const IFunction* function) { return GetPairs(function, &IFunction::GetRange); }

// The pointers own nothing: the list that they come from must live until the call that takes them
// has returned.
std::vector<IFunction*> Borrow(const IFunction::CList& functions) { return {functions.begin(), functions.end()}; }

}  // namespace

// Chooses the copier by interface. Stitching and array functions hold other functions, which come
// back here through CopyResource, so these two also need the source container.
BSE::CObjectPtr<IFunction> CDocumentDriver::CopyFunction(IFunction* function, CContainer source, CContainer target) {
  return Complete([&]() -> CPtr<IFunction> {
    if (auto* sampled = dynamic_cast<ISampledFunction*>(function)) return CopySampledFunction(sampled, target);
    if (auto* power = dynamic_cast<IExponentialFunction*>(function)) return CopyExponentialFunction(power, target);
    if (auto* stitching = dynamic_cast<IStitchingFunction*>(function))
      return CopyStitchingFunction(stitching, source, target);
    if (auto* program = dynamic_cast<IPostScriptFunction*>(function)) return CopyPostScriptFunction(program, target);
    if (auto* array = dynamic_cast<IArrayFunction*>(function)) return CopyArrayFunction(array, source, target);
    return ReportUnsupported("unknown function type");
  });
}

BSE::CObjectPtr<IFunction> CDocumentDriver::CopySampledFunction(ISampledFunction* function, CContainer target) {
  // One size for each input dimension, read like the columns above: first the count, then the
  // values.
  std::vector<int> size(std::max(function->GetSize({}), 0));
  function->GetSize(size);
  return target->CreateSampledFunction(GetDomain(function), GetRange(function), size, function->GetBitsPerSample(),
                                       function->GetOrder(), GetPairs(function, &ISampledFunction::GetEncode),
                                       GetPairs(function, &ISampledFunction::GetDecode), function->GetSampleStream());
}

BSE::CObjectPtr<IFunction> CDocumentDriver::CopyExponentialFunction(IExponentialFunction* function, CContainer target) {
  // These stay two columns, since the target takes them as separate lists. GetColumns makes them
  // equally long, one value for each output.
  const auto [c0, c1] = GetColumns(function, &IExponentialFunction::GetC0C1);
  return target->CreateExponentialFunction(GetDomain(function), GetRange(function), c0, c1, function->GetExponent());
}

BSE::CObjectPtr<IFunction> CDocumentDriver::CopyPostScriptFunction(IPostScriptFunction* function, CContainer target) {
  const auto program = function->GetProgramStream();
  // The stream may have been read before, and the target needs the program from its beginning.
  if (program) program->Rewind();
  return target->CreatePostScriptFunction(GetDomain(function), GetRange(function), program);
}

// Replaces each by its copy; false as soon as one fails.
bool CDocumentDriver::CopyMembers(IFunction::CList& functions, CContainer source, CContainer target) {
  // The list is changed in place. After a failure it is mixed: copies up to the one that failed,
  // which is null, and the source's own functions after it. The callers then drop the whole list.
  for (CPtr<IFunction>& function : functions)
    if (function = CopyAs(function.Get(), source, target); !function) return false;
  return true;
}

BSE::CObjectPtr<IFunction> CDocumentDriver::CopyStitchingFunction(IStitchingFunction* function, CContainer source,
                                                                  CContainer target) {
  IFunction::CList members;
  // At least one member is needed: for an empty list the size less one below would wrap round to a
  // huge number.
  if (function->GetFunctions(members) < 1) return ReportUnsupported("unknown function type");
  if (!CopyMembers(members, source, target)) return nullptr;
  // The bounds lie between neighbouring members, so there is one fewer: three functions meet at
  // two bounds, a single one has none.
  CNumberList bounds(members.size() - 1);
  function->GetBounds(bounds);
  // Borrow is enough here, as members holds the copies until the target has made its function.
  return target->CreateStitchingFunction(GetDomain(function), GetRange(function), Borrow(members), bounds,
                                         GetPairs(function, &IStitchingFunction::GetEncode));
}

BSE::CObjectPtr<IFunction> CDocumentDriver::CopyArrayFunction(IArrayFunction* function, CContainer source,
                                                              CContainer target) {
  IFunction::CList members;
  function->GetFunctions(members);
  // An empty list passes and makes an array without members. One member that fails gives up the
  // whole array: leaving it out would move those after it to another place.
  return CopyMembers(members, source, target) ? target->CreateArrayFunction(Borrow(members)) : nullptr;
}

}  // namespace DOC
