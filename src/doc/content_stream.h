// Anything that has content and resources of its own: a page, a form, a tiling pattern, a glyph procedure.
#pragma once

#include "doc/extractor.h"
#include "doc/resource.h"

namespace BSE {
class IErrorContext;
}

namespace DOC {

class COperator;
class IResourceContainer;

// While an extractor or generator works, the document's reports go to the context that it was made with.
class IContentStream : public virtual BSE::IObject {
public:
  virtual BSE::CObjectPtr<IExtractor<BSE::CObjectPtr<IResource>>> CreateResourceExtractor(
      BSE::IErrorContext* context) = 0;
  virtual BSE::CObjectPtr<IExtractor<COperator>> CreateOperatorExtractor(BSE::IErrorContext* context) = 0;
  // The document that owns the content; null when there is none.
  virtual BSE::CObjectPtr<IResourceContainer> GetResourceContainer() = 0;
  // Writes new content, which is stored when the generator is released.
  virtual BSE::CObjectPtr<IGenerator<COperator>> CreateOperatorGenerator(BSE::IErrorContext* context) = 0;
};

}  // namespace DOC
