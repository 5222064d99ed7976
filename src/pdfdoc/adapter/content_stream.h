// What pages, forms, tiling patterns and glyph procedures share: their content is read and written in the same way.
#pragma once

#include "doc/content_stream.h"
#include "doc/resource_container.h"
#include "pdfdoc/adapter/document.h"
#include "pdfdoc/interpreter/content.h"

namespace PDF {
class CContentGeneratorEx;
}

namespace PDFDOC {

class CContentBase : public IContent {
public:
  CDocument* GetDocument() const { return m_document; }
  // The state that the content begins with; null for the defaults.
  virtual const CGraphicsState* GetStartState() const { return nullptr; }
  virtual CPatternSpaces GetPatternSpaces() const { return {}; }
  // The stream that the content is in; null for a page.
  virtual PDF::CObjectPtr GetContentObject() const { return nullptr; }
  // Before the first operator of new content.
  virtual void BeginContent(PDF::CContentGeneratorEx& writer) {}

protected:
  explicit CContentBase(CDocument* document) : m_document(document) {}

  // Defined in pdfdoc/content. The results keep the content alive.
  BSE::CObjectPtr<DOC::IExtractor<BSE::CObjectPtr<DOC::IResource>>> MakeResourceExtractor(BSE::IErrorContext* context);
  BSE::CObjectPtr<DOC::IExtractor<DOC::COperator>> MakeOperatorExtractor(BSE::IErrorContext* context);
  BSE::CObjectPtr<DOC::IGenerator<DOC::COperator>> MakeOperatorGenerator(BSE::IErrorContext* context);

  CDocument* m_document;
};

// A CContentBase as one of the interfaces that derive from DOC::IContentStream.
template <class Base, class Interface>
class CContentStream : public Base, public Interface {
public:
  BSE::CObjectPtr<DOC::IExtractor<BSE::CObjectPtr<DOC::IResource>>> CreateResourceExtractor(
      BSE::IErrorContext* context) override {
    return this->MakeResourceExtractor(context);
  }
  BSE::CObjectPtr<DOC::IExtractor<DOC::COperator>> CreateOperatorExtractor(BSE::IErrorContext* context) override {
    return this->MakeOperatorExtractor(context);
  }
  BSE::CObjectPtr<DOC::IGenerator<DOC::COperator>> CreateOperatorGenerator(BSE::IErrorContext* context) override {
    return this->MakeOperatorGenerator(context);
  }
  BSE::CObjectPtr<DOC::IResourceContainer> GetResourceContainer() override { return this->m_document; }

protected:
  using Base::Base;
};

}  // namespace PDFDOC
