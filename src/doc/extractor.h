// Single-pass iteration over the parts of a document, whatever stores them, and writing such parts one by one.
#pragma once

#include "bse/object.h"

namespace DOC {

template <class T>
class IExtractor : public virtual BSE::IObject {
public:
  // Back to before the first element.
  virtual void Reset() = 0;
  // The next element; a null pointer or an end marker after the last one.
  virtual T GetNext() = 0;
  // Whether the end that GetNext gave came from a fault in the document, so that elements are missing.
  virtual bool HasStoppedEarly() const { return false; }
};

template <class T>
class IGenerator : public virtual BSE::IObject {
public:
  virtual void Add(T element) = 0;
  // For one that stores its result when it is released: it stores nothing.
  virtual void Abandon() {}
};

}  // namespace DOC
