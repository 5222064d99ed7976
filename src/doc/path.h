// A vector path, read and written vertex by vertex.
#pragma once

#include "bse/path.h"
#include "doc/extractor.h"
#include "doc/resource.h"

namespace DOC {

class IPath : public virtual IResource {
public:
  // After the last vertex the extractor gives one with the command End.
  virtual BSE::CObjectPtr<IExtractor<BSE::CVertex>> CreateVertexExtractor() = 0;
  // Appends to the path.
  virtual BSE::CObjectPtr<IGenerator<BSE::CVertex>> CreateVertexGenerator() = 0;
  // All vertices at once, for reading and changing; null for a path that doesn't hold them in memory.
  virtual BSE::CPath* GetStorage() { return nullptr; }
};

}  // namespace DOC
