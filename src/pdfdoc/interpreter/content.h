// How the adapter itself sees whatever has a content stream.
#pragma once

#include "bse/geometry.h"
#include "bse/stream/stream.h"
#include "doc/resource.h"

namespace PDF {
class CResources;
}

namespace PDFDOC {

class CGraphicsState;

class IContent : public virtual BSE::IObject {
public:
  // Owned by the content. `create` makes a missing dictionary; without it a page falls back to the one it inherits.
  virtual PDF::CResources* GetResources(bool create) = 0;
  // Decoded; for a page all its streams joined.
  virtual BSE::CObjectPtr<BSE::IStream> GetContentStream() = 0;
  // The identity for pages and glyph procedures.
  virtual BSE::CMatrix GetMatrix() = 0;
  virtual bool SetContent(BSE::IStream* content) = 0;
  // False for a glyph procedure that is a mere shape.
  virtual bool IsColored() = 0;
  virtual bool IsKnockout() = 0;
  // The groups of CGraphicsState that the content reads without having set them. Pages ignore it.
  virtual void SetContextDependency(uint32_t groups) = 0;
};

// Forms, tiling patterns and glyph procedures: how they look may depend on the state in which they are painted.
class IContextDependentResource : public virtual DOC::IResource {
public:
  // The groups of the state that the content reads: all, as long as the content has not been read to its end.
  virtual uint32_t GetContextDependency() = 0;
  virtual CGraphicsState* GetGraphicsState() = 0;
  // False for a transparency group.
  virtual bool IsPlainContent() = 0;
  virtual bool GetStoredKnockout() = 0;
};

}  // namespace PDFDOC
