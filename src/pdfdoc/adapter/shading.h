// PDF shadings behind the abstract interfaces.
#pragma once

#include "doc/shading.h"
#include "pdfdoc/adapter/object_adapter.h"

namespace PDFDOC {

class CShading : public CObjectAdapter, public virtual DOC::IShading {
public:
  CShading(const PDF::CObjectPtr& object, DOC::IColorSpace* space, DOC::IFunction* function)
      : CObjectAdapter(object), m_colorSpace(space), m_function(function) {}

  // Handed in ready-made at construction and simply returned here. The adapter shares ownership,
  // and a change of the object's colour space entry would not show.
  BSE::CObjectPtr<DOC::IColorSpace> GetColorSpace() const override { return m_colorSpace; }
  bool GetBackground(DOC::CColor& color) const override;
  bool GetBBox(BSE::CRect& box) const override;
  // Looked up in the object at each call, not kept in a member, so it follows the object's present
  // entry.
  bool GetAntiAlias() const override { return m_object["AntiAlias"]->GetBooleanValue(); }
  void SetBackground(const DOC::CColor& color) override;
  // Stores the box as a PDF rectangle array in the shading's own object.
  void SetBBox(const BSE::CRect& box) override { m_object->AddEntry("BBox", PDF::CreateRectArray(box)); }
  void SetAntiAlias(bool antiAlias) override;

protected:
  BSE::CObjectPtr<DOC::IColorSpace> m_colorSpace;
  BSE::CObjectPtr<DOC::IFunction> m_function;
};

}  // namespace PDFDOC
