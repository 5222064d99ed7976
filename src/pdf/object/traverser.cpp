/*
 * Hands an object to the handler for its type; arrays, dictionaries and numbered objects lead back
 * into Traverse for what they hold. The handlers here ignore what those calls return and pass on
 * the object they were given.
 */
#include "pdf/object/traverser.h"

#include "bse/limits.h"

namespace PDF {

CObjectPtr CObjectTraverser::Traverse(const CObjectPtr& object) {
  BSE::CNesting level(m_depth);
  switch (object->GetType()) {
    case ObjNull:
      return OnNull(object);
    case ObjBoolean:
      return OnBoolean(object);
    case ObjInteger:
      return OnInteger(object);
    case ObjReal:
      return OnReal(object);
    case ObjString:
      return OnString(object);
    case ObjName:
      return OnName(object);
    case ObjArray:
      return OnArray(object);
    case ObjDictionary:
      return OnDictionary(object);
    case ObjStream:
      return OnStream(object);
    case ObjIndirect:
      return OnIndirect(object);
  }
  return object;
}

CObjectPtr CObjectTraverser::OnDictionary(const CObjectPtr& object) {
  for (int i = object->GetBegin(); i != object->GetEnd(); i = object->GetNext(i))
    OnDictionaryEntry(object->GetKey(i), object->GetValue(i));
  return object;
}

CObjectPtr CObjectTraverser::OnArray(const CObjectPtr& object) {
  for (int i = 0; i < object->GetSize(); ++i) OnArrayElement(i, object[i]);
  return object;
}

CObjectPtr CObjectTraverser::OnIndirect(const CObjectPtr& object) {
  // Arrays and dictionaries on the way count towards the depth too, though it is tested here
  // alone.
  if (object->IsLocked() || m_depth > MaxObjectNesting) return object;
  // A path that comes back to this object while the lock is held stops at the test above, as in
  // page, parent, page.
  CObjectLock lock(object);
  Traverse(object->GetValueObject());
  Traverse(object->GetStreamObject());
  return object;
}

}  // namespace PDF
