/*
 * Remembers the dictionary that a wrapper stands for and whether its state is still to be written:
 * Load sets that mark, and the base Serialize clears it.
 */
#include "pdf/object/semantic_object.h"

#include "pdf/object/direct_object.h"

namespace PDF {

bool CSemanticObject::Load(const CObjectPtr& object) {
  m_needsUpdate = true;
  m_object = object;
  return true;
}

PDF::CObject* CSemanticObject::Serialize(CDocument* document) {
  m_needsUpdate = false;
  return nullptr;
}

void CTypedObject::SetType(const char* name) { (*this)->AddEntry("Type", new CNameObject(name)); }
void CTypedObject::SetSubtype(const char* name) { (*this)->AddEntry("Subtype", new CNameObject(name)); }

}  // namespace PDF
