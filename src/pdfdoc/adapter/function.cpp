/*
 * Adapts PDF functions to the function interfaces, both those read from a file and those newly
 * created. On reading, GetFunction calls MakeFunction, which builds the evaluator and then goes
 * back to GetFunction for the members of a stitching function or an array. On creation, the
 * entries are written into a new object that AdaptNewFunction reads back. Both ways end in
 * CFunction::Create, which picks the adapter class by the evaluator's type; the adapters then
 * answer queries from the evaluator or straight from the object.
 */
#include "pdfdoc/adapter/function.h"

#include "bse/error_codes.h"
#include "bse/system/trace.h"
#include "pdf/file/file.h"
#include "pdf/function/calculator.h"
#include "pdf/function/function_types.h"
#include "pdfdoc/adapter/document.h"

namespace PDFDOC {
namespace {

using CValues = DOC::IFunction::CValues;
using CFunctionPtr = std::unique_ptr<PDF::CFunction>;

// Copies what fits and returns the full count, so a caller can ask with an empty span first and
// then provide room. Three values and a destination of two copy two and return 3.
template <class T>
int CopyOut(std::span<const T> values, std::span<T> destination) {
  std::copy_n(values.begin(), std::min(values.size(), destination.size()), destination.begin());
  return static_cast<int>(values.size());
}

int CopyOut(const PDF::CFunction::SColumns& columns, CValues first, CValues second) {
  CopyOut(columns.first, first);
  return CopyOut(columns.second, second);
}

// An adapter as one of the kinds, over the class that evaluates that kind.
template <class Evaluator, class Interface>
class CFunctionOf : public CFunction, public Interface {
public:
  explicit CFunctionOf(CFunctionPtr function) : CFunction(std::move(function)) {}

protected:
  // The cast is unchecked. It holds because CFunction::Create tests the evaluator's type before it
  // chooses the adapter class, so these classes must not be built without that test.
  const Evaluator& Get() const { return static_cast<const Evaluator&>(*m_function); }
};

class CSampledFunction : public CFunctionOf<PDF::CType0Function, DOC::ISampledFunction> {
public:
  using CFunctionOf::CFunctionOf;

  int GetSize(std::span<int> sizes) const override {
    // The evaluator's sizes come without a length, so the span takes it from the number of inputs,
    // one size for each.
    return CopyOut({Get().GetSize(), size_t(Get().GetInputCount())}, sizes);
  }
  int GetBitsPerSample() const override { return Get().GetBitsPerSample(); }
  int GetOrder() const override {
    // A missing entry counts as 1, linear interpolation. An order of 2 is traced and given as 1
    // too.
    const int order = PDF::GetInteger(m_object["Order"], 1);
    if (order == 1 || order == 3) return order;
    BSE::Trace("E", TraceComponent, "Invalid interpolation order %d", order);
    return 1;
  }
  int GetEncode(CValues first, CValues second) const override { return CopyOut(Get().GetEncode(), first, second); }
  int GetDecode(CValues first, CValues second) const override { return CopyOut(Get().GetDecode(), first, second); }
  BSE::CObjectPtr<BSE::IStream> GetSampleStream() const override { return m_object->OnGetDecodedStream(); }
};

class CExponentialFunction : public CFunctionOf<PDF::CType2Function, DOC::IExponentialFunction> {
public:
  using CFunctionOf::CFunctionOf;

  int GetC0C1(CValues c0, CValues c1) const override { return CopyOut(Get().GetC0C1(), c0, c1); }
  double GetExponent() const override { return Get().GetExponent(); }
};

class CPostScriptFunction : public CFunctionOf<PDF::CType4Function, DOC::IPostScriptFunction> {
public:
  using CFunctionOf::CFunctionOf;

  BSE::CObjectPtr<BSE::IStream> GetProgramStream() const override { return m_object->OnGetDecodedStream(); }
};

template <class Evaluator, class Interface>
class CCompoundFunction : public CFunctionOf<Evaluator, Interface> {
public:
  // The members are adapters supplied by the caller, in the order of the function's array. They
  // are kept beside the evaluator because GetFunctions returns adapters rather than evaluators.
  CCompoundFunction(CFunctionPtr function, DOC::IFunction::CList members)
      : CFunctionOf<Evaluator, Interface>(std::move(function)), m_members(std::move(members)) {}

  int GetFunctions(DOC::IFunction::CList& functions) const override {
    functions = m_members;
    return static_cast<int>(m_members.size());
  }

private:
  DOC::IFunction::CList m_members;
};

using CArrayFunction = CCompoundFunction<PDF::CFunctionArray, DOC::IArrayFunction>;

class CStitchingFunction : public CCompoundFunction<PDF::CType3Function, DOC::IStitchingFunction> {
public:
  using CCompoundFunction::CCompoundFunction;

  int GetBounds(CValues bounds) const override { return CopyOut(Get().GetBounds(), bounds); }
  int GetEncode(CValues first, CValues second) const override {
    const std::vector<double>& pairs = Get().GetEncode();
    // The pairs lie one after another: even indexes go to first, odd ones to second. From 0 1 1 0
    // first gets 0 1, second gets 1 0, and the result is 2. Pairs beyond the room given are
    // skipped but still counted.
    for (size_t i = 0; i < pairs.size(); ++i)
      if (const CValues column = i % 2 ? second : first; i / 2 < column.size()) column[i / 2] = pairs[i];
    return static_cast<int>(pairs.size() / 2);
  }
};

template <class T>
bool IsOfKind(const CFunctionPtr& function) {
  // False for a null function, as the cast of a null pointer gives null. GetMembers and
  // CFunction::Create rely on it when no evaluator could be made.
  return dynamic_cast<const T*>(function.get());
}

// The array that lists the function's members; null for the kinds without any.
PDF::CObjectPtr GetMembers(const CFunctionPtr& function) {
  if (IsOfKind<PDF::CType3Function>(function)) return function->GetObject()["Functions"];
  return IsOfKind<PDF::CFunctionArray>(function) ? function->GetObject() : nullptr;
}

}  // namespace

// The base class reads the object from function before m_function moves it away; bases are
// initialised first whatever the order written here. One pair of numbers is the least that counts
// as a range.
CFunction::CFunction(CFunctionPtr function)
    : CObjectAdapter(function->GetObject()),
      m_function(std::move(function)),
      m_hasRange(m_object["Range"]->GetSize() >= 2) {}

// Takes over the function. The members are used by the stitching and array kinds and dropped for
// the others. Null comes back for a null function and for an evaluator of another class.
BSE::CObjectPtr<CFunction> CFunction::Create(CFunctionPtr function, CList members) {
  if (IsOfKind<PDF::CType0Function>(function)) return new CSampledFunction(std::move(function));
  if (IsOfKind<PDF::CType2Function>(function)) return new CExponentialFunction(std::move(function));
  if (IsOfKind<PDF::CType4Function>(function)) return new CPostScriptFunction(std::move(function));
  if (IsOfKind<PDF::CType3Function>(function)) return new CStitchingFunction(std::move(function), std::move(members));
  if (IsOfKind<PDF::CFunctionArray>(function)) return new CArrayFunction(std::move(function), std::move(members));
  return nullptr;
}

int CFunction::GetDomain(CValues minimums, CValues maximums) const {
  return CopyOut(m_function->GetDomain(), minimums, maximums);
}

// A sampled function decodes into its range, so it has one in any case.
int CFunction::GetRange(CValues minimums, CValues maximums) const {
  // A function without a range gives 0 and leaves the spans untouched.
  return m_hasRange || IsOfKind<PDF::CType0Function>(m_function) ? CopyOut(m_function->GetRange(), minimums, maximums)
                                                                 : 0;
}

// Reading.

BSE::CObjectPtr<CFunction> CResources::GetFunction(const PDF::CObjectPtr& object, CContext context) {
  CPtr<CFunction> function = FindOrMake<CFunction>(Functions, object, [&] { return MakeFunction(object, context); });
  // Members pass through here as well, so an unknown one is reported in its own right, before the
  // function that holds it is finished.
  if (!function)
    BSE::ReportError(context, new BSE::CError(BSE::Code::FeatureNotImplemented, "feature", "unknown function type"));
  return function;
}

BSE::CObjectPtr<CFunction> CResources::MakeFunction(const PDF::CObjectPtr& object, CContext context) {
  // Has to live until the end, since the loop below can come back here for nested functions. When
  // the level is refused there is no evaluator, Create gives null and GetFunction reports it.
  const PDF::CConstruction::CLevel level(m_construction, object.Get());
  CFunctionPtr function = level ? PDF::CFunction::Create(object) : nullptr;
  const PDF::CObjectPtr objects = GetMembers(function);
  DOC::IFunction::CList members;
  // A member that can't be adapted stays in the list as null, so that positions match the file's
  // array.
  for (int i = 0; i < objects->GetSize(); ++i) members.emplace_back(GetFunction(objects[i], context));
  return CFunction::Create(std::move(function), std::move(members));
}

// Creating.

BSE::CObjectPtr<DOC::IFunction> CDocument::AdaptNewFunction(const PDF::CObjectPtr& object, CFunctions members) {
  return CFunction::Create(PDF::CFunction::Create(object), {members.begin(), members.end()});
}

// Null when one of them is not this document's.
PDF::CObjectPtr CDocument::GetFunctionArray(CFunctions functions) const {
  PDF::CObjectPtr array = PDF::MakeArray();
  for (DOC::IFunction* function : functions) {
    const PDF::CObjectPtr object = GetObjectOf(function);
    if (!object) return nullptr;
    array->Add(object);
  }
  return array;
}

BSE::CObjectPtr<DOC::IFunction> CDocument::CreateSampledFunction(CNumbers domain, CNumbers range,
                                                                 std::span<const int> size, int bitsPerSample,
                                                                 int order, CNumbers encode, CNumbers decode,
                                                                 BSE::IStream* samples) {
  const PDF::CObjectPtr sizes = PDF::MakeArray();
  std::vector<double> usualEncode;
  for (int count : size) {
    sizes->Add(PDF::MakeInteger(count));
    // The usual encoding maps each input onto its whole row of samples: sizes 2 and 5 give 0 1 0
    // 4. It goes along with Encode below as the default, as the range does with Decode.
    usualEncode.insert(usualEncode.end(), {0.0, count - 1.0});
  }
  return AdaptNewFunction(NewStream({{"FunctionType", PDF::MakeInteger(0)},
                                     {"Domain", PDF::MakeRealArray(domain)},
                                     {"Range", PDF::MakeRealArray(range)},
                                     {"Size", sizes},
                                     {"BitsPerSample", PDF::MakeInteger(bitsPerSample)},
                                     {"Order", PDF::Entry::Integer(order, 1)},
                                     {"Encode", PDF::Entry::Reals(encode, usualEncode)},
                                     {"Decode", PDF::Entry::Reals(decode, {range.begin(), range.end()})}},
                                    samples));
}

// An empty "Range" would tell other readers that there are no outputs.
BSE::CObjectPtr<DOC::IFunction> CDocument::CreateExponentialFunction(CNumbers domain, CNumbers range, CNumbers c0,
                                                                     CNumbers c1, double exponent) {
  // 0 and 1 are what the format assumes for missing C0 and C1; with them and an exponent of 1 the
  // function gives back its input.
  return AdaptNewFunction(NewObject({{"FunctionType", PDF::MakeInteger(2)},
                                     {"Domain", PDF::MakeRealArray(domain)},
                                     {"Range", PDF::Entry::Reals(range)},
                                     {"C0", PDF::Entry::Reals(c0, {0.0})},
                                     {"C1", PDF::Entry::Reals(c1, {1.0})},
                                     {"N", PDF::MakeReal(exponent)}}));
}

BSE::CObjectPtr<DOC::IFunction> CDocument::CreateStitchingFunction(CNumbers domain, CNumbers range,
                                                                   CFunctions functions, CNumbers bounds,
                                                                   CNumbers encode) {
  const PDF::CObjectPtr members = GetFunctionArray(functions);
  if (!members) return nullptr;
  // The counts must match: three functions go with two bounds and six Encode numbers, a pair for
  // each function.
  return AdaptNewFunction(NewObject({{"FunctionType", PDF::MakeInteger(3)},
                                     {"Domain", PDF::MakeRealArray(domain)},
                                     {"Range", PDF::Entry::Reals(range)},
                                     {"Bounds", PDF::MakeRealArray(bounds)},
                                     {"Functions", members},
                                     {"Encode", PDF::MakeRealArray(encode)}}),
                          functions);
}

BSE::CObjectPtr<DOC::IFunction> CDocument::CreatePostScriptFunction(CNumbers domain, CNumbers range,
                                                                    BSE::IStream* program) {
  // This type requires a range, so it is written in any case, whereas the exponential and
  // stitching kinds pass it through Entry::Reals.
  return AdaptNewFunction(NewStream({{"FunctionType", PDF::MakeInteger(4)},
                                     {"Domain", PDF::MakeRealArray(domain)},
                                     {"Range", PDF::MakeRealArray(range)}},
                                    program));
}

BSE::CObjectPtr<DOC::IFunction> CDocument::CreateArrayFunction(CFunctions functions) {
  const PDF::CObjectPtr members = GetFunctionArray(functions);
  if (!members) return nullptr;
  // Tested after the array is built, so that a single function of another document is refused too.
  if (functions.size() == 1) return functions[0];
  return AdaptNewFunction(PDF::MakeNumbered(*GetFile(), members), functions);
}

}  // namespace PDFDOC
