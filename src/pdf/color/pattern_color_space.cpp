#include "pdf/color/pattern_color_space.h"

#include "pdf/document/document.h"
#include "pdf/object/direct_object.h"

namespace PDF {

CPatternColorSpace::CPatternColorSpace(CDocument* document, const CObjectPtr& object)
    : DOC::CColorSpace(document->GetColorManagement()),
      CColorSpace(document, object ? object : CObjectPtr(new CNameObject("Pattern"))) {
  if (object->IsArray()) m_base = Create(document, object[1]);
  if (m_base && m_base->GetFamily() == DOC::kPattern) m_base = nullptr;
}

}  // namespace PDF
