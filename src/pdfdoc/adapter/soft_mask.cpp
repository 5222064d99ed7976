// The soft masks of graphics states behind the abstract interfaces. A mask depends on its context as its group does.
#include "bse/system/trace.h"
#include "pdf/color/color_array.h"
#include "pdfdoc/adapter/form.h"
#include "pdfdoc/adapter/function.h"

namespace PDFDOC {
namespace {

// Joins the mask's PDF object with the matrix it is used with, its group and its transfer
// function. The matrix isn't in the object, so one object may need several adapters. Everything
// about context is passed on to the group, which must therefore not be null: GetSoftMask and
// CreateSoftMask both give up before making a mask without one.
class CSoftMask : public CObjectAdapter, public DOC::ISoftMask, public IContextDependentResource {
public:
  CSoftMask(const PDF::CObjectPtr& object, const BSE::CMatrix& matrix, CForm* group, DOC::IFunction* transfer)
      : CObjectAdapter(object), m_matrix(matrix), m_group(group), m_transfer(transfer) {}

  BSE::CMatrix GetMatrix() const override { return m_matrix; }
  DOC::ITransparencyGroup* GetGroup() const override { return m_group; }
  DOC::IFunction* GetTransferFunction() const override { return m_transfer; }
  // Anything that is not a known name is reported and then treated as Alpha, so callers always get
  // one of two values.
  int GetSubtype() const override {
    const PDF::CObjectPtr name = m_object["S"];
    if (PDF::EqualsName(name, "Luminosity")) return Luminosity;
    if (!PDF::EqualsName(name, "Alpha"))
      BSE::Trace("E", TraceComponent, "invalid soft mask subtype %s", name->IsName() ? name->GetName() : "");
    return Alpha;
  }
  // Without a BC array the result is false and color keeps what the caller put in it.
  bool GetBackdropColor(DOC::CColor& color) const override {
    const PDF::CObjectPtr array = m_object["BC"];
    if (array->IsArray()) color = PDF::GetColorFromArray(array);
    return array->IsArray();
  }
  void SetBackdropColor(const DOC::CColor& color) override { m_object->AddEntry("BC", PDF::CreateColorArray(color)); }

  uint32_t GetContextDependency() override { return m_group->GetContextDependency(); }
  CGraphicsState* GetGraphicsState() override { return m_group->GetGraphicsState(); }
  bool IsPlainContent() override { return m_group->IsPlainContent(); }
  bool GetStoredKnockout() override { return m_group->GetStoredKnockout(); }
  bool FitsResources(const PDF::CResources& outer) const { return m_group->FitsResources(outer); }

private:
  BSE::CMatrix m_matrix;
  BSE::CObjectPtr<CForm> m_group;
  BSE::CObjectPtr<DOC::IFunction> m_transfer;
};

// The scale may be tiny, so it is held to a share of itself too.
bool AreAlike(const BSE::CMatrix& m, const BSE::CMatrix& n) {
  // With a = d = 5 the scale is capped at 1 and entries may differ by just under 0.001. With a = d
  // = 0.01 the limit shrinks to 0.00001, so that two small matrices are not taken for one another.
  constexpr double Tolerance = 0.001;
  const double scale = std::min(1.0, std::max({std::abs(m.a), std::abs(m.b), std::abs(m.c), std::abs(m.d)}));
  const double most = std::max({std::abs(m.a - n.a), std::abs(m.b - n.b), std::abs(m.c - n.c), std::abs(m.d - n.d),
                                std::abs(m.e - n.e), std::abs(m.f - n.f)});
  // The exact comparison is needed for a matrix whose a to d are all zero: the limit is then 0,
  // and not even equal matrices would be below it.
  return m == n || most < Tolerance * scale;
}

}  // namespace

BSE::CObjectPtr<DOC::ISoftMask> CResources::GetSoftMask(const PDF::CObjectPtr& object, const BSE::CMatrix& matrix,
                                                        CDocument* document, const PDF::CResources& outer,
                                                        CContext context) {
  const CGraphicsState state(document);  // a mask begins with the defaults, whatever it is set for
  // Tells why a mask made earlier can't serve again, or null if it can. The matrix goes first,
  // being the cheaper test.
  const auto findDifference = [&](IContextDependentResource& adapter) {
    const auto& mask = static_cast<CSoftMask&>(adapter);
    return !AreAlike(mask.GetMatrix(), matrix) ? "transform matrix"
           : !mask.FitsResources(outer)        ? "resources"
                                               : nullptr;
  };
  const auto make = [&]() -> CPtr<CSoftMask> {
    // The group is made with the default state and without knockout, not with what surrounds the
    // use of the mask.
    const CPtr<CForm> group = GetForm(object["G"], document, outer, state, false);
    // A plain form is no transparency group and can't serve as a mask, so the result is null, as
    // for a form that could not be made.
    if (!group || group->IsPlainContent()) return nullptr;
    const PDF::CObjectPtr transfer = object["TR"];  // a name stands for the identity
    return new CSoftMask(object, matrix, group,
                         transfer && !transfer->IsName() ? GetFunction(transfer, context) : nullptr);
  };
  return FindOrMakeForContext<CSoftMask>(GetAdapters(SoftMasks, object),
                                         {"soft mask", object->GetObjNumber(), state, false, findDifference}, make);
}

BSE::CObjectPtr<DOC::ISoftMask> CDocument::CreateSoftMask(const BSE::CMatrix& matrix, DOC::ITransparencyGroup* group,
                                                          int subtype, DOC::IFunction* transfer) {
  // Null when the group is none of this module's adapters; the next line then ends the call.
  auto* form = dynamic_cast<CForm*>(group);
  if (!GetObjectOf(form)) return nullptr;
  // Any subtype other than Luminosity is written as Alpha, in line with how GetSubtype reads it
  // back.
  const PDF::CObjectPtr object =
      NewObject({{"Type", PDF::MakeName("Mask")},
                 {"G", form->GetObject()},
                 {"S", PDF::MakeName(subtype == DOC::ISoftMask::Luminosity ? "Luminosity" : "Alpha")},
                 {"TR", GetObjectOf(transfer)}});
  return new CSoftMask(object, matrix, form, transfer);
}

}  // namespace PDFDOC
