// Copies single elements, with their states and resources, from one document into another.
#pragma once

#include "edit/driver/document_driver.h"
#include "edit/elements/element.h"

namespace PDF::Edit {

// What fails is traced and gives null.
class CElementCopier : public DOC::CDocumentDriver {
public:
  CElementCopier(BSE::IErrorContext* context, CContainer source, CContainer target);

  CContainer GetSource() const { return m_source; }
  CContainer GetTarget() const { return m_target; }

  CElementPtr CopyElement(const CElement& element);
  // With a new form that is like the source's but still empty, for the caller to fill.
  BSE::CObjectPtr<CGroupElement> CopyGroupElement(const CGroupElement& group);
  BSE::CObjectPtr<CElementStateTerminal> CopyStateChain(const CElement& element);

private:
  CPtr<DOC::IResourceContainer> m_source, m_target;
};

}  // namespace PDF::Edit
