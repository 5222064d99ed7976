// Keeps a walk over the objects of one file from going round in circles, and from doing twice what is shared.
#pragma once

#include <unordered_set>

#include "pdf/object/object.h"

namespace PDF {

// It holds only numbers, so what has been met may leave memory. A direct object is always new: the walk asks for every
// array and dictionary that it enters, and every ring leads through a numbered one.
class CMetObjects {
public:
  // Takes note of the object; false when it has been met before.
  bool IsNew(const CObjectPtr& object) {
    return !object->IsIndirect() || m_numbers.insert(object->GetObjNumber()).second;
  }
  void Clear() { m_numbers = {}; }

private:
  std::unordered_set<int> m_numbers;
};

}  // namespace PDF
