// Walks over an object and everything that it leads to.
#pragma once

#include "pdf/object/object.h"

namespace PDF {

// Each operation returns the object, or what stands for it in a traverser that transforms. Locked objects are not
// entered, which cuts rings; neither is what lies deeper than MaxObjectNesting. An object that several paths lead to is
// visited for each of them.
class CObjectTraverser {
public:
  virtual CObjectPtr Traverse(const CObjectPtr& object);

protected:
  ~CObjectTraverser() = default;

  virtual CObjectPtr OnNull(const CObjectPtr& object) { return object; }
  virtual CObjectPtr OnBoolean(const CObjectPtr& object) { return object; }
  virtual CObjectPtr OnInteger(const CObjectPtr& object) { return object; }
  virtual CObjectPtr OnReal(const CObjectPtr& object) { return object; }
  virtual CObjectPtr OnString(const CObjectPtr& object) { return object; }
  virtual CObjectPtr OnName(const CObjectPtr& object) { return object; }
  virtual CObjectPtr OnDictionary(const CObjectPtr& object);
  virtual CObjectPtr OnArray(const CObjectPtr& object);
  virtual CObjectPtr OnStream(const CObjectPtr& object) { return object; }  // the data of a numbered object
  virtual CObjectPtr OnIndirect(const CObjectPtr& object);
  virtual CObjectPtr OnArrayElement(int index, const CObjectPtr& element) { return Traverse(element); }
  virtual CObjectPtr OnDictionaryEntry(const char* key, const CObjectPtr& value) { return Traverse(value); }

private:
  int m_depth = 0;
};

}  // namespace PDF
