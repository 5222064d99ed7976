// Anything that content refers to by name: fonts, images, colour spaces, patterns.
#pragma once

#include "bse/object.h"

namespace DOC {

class IResource : virtual public BSE::IObject {
public:
  // Completes a resource that was made for writing: its data go out to the file and leave memory.
  virtual void Finalize() = 0;
};

}  // namespace DOC
