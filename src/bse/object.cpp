/*
 * Deletes counted objects when their last reference goes, and traces counts that do not add up.
 */
#include "bse/object.h"

#include "bse/system/trace.h"

namespace BSE {

IObject::~IObject() {
  if (m_nRefCount != 0) Trace("E", "BSE Object", "m_nRefCount == %d", m_nRefCount);
}

bool IObject::IsValid() const {
  Trace("E", "BSE Object", "BSE Object: IsValid() not implemented.");
  return false;
}

// Release passes a negative count only where assert is compiled out.
void IObject::OnRelease(int count) {
  if (count == 0)
    delete this;
  else if (count < 0)
    Trace("E", m_bShared ? "Thread Safe Object" : "BSE Object", "m_nRefCount == %d", count);
}

}  // namespace BSE
