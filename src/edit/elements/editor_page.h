// Whole pages as lists of elements: open one, change the list or its elements, and write it back.
//
// Operators carry no marked content: a page that is written back loses its tags and layers.
#pragma once

#include <vector>

#include "doc/document.h"
#include "edit/elements/content.h"
#include "edit/elements/content_extractor.h"

namespace PDF {
class CPage;
}
namespace PDFDOC {
class CDocument;
}

namespace PDF::Edit {

class CEditorPage : public BSE::CObject {
public:
  // Nothing is read yet. The context may be null.
  CEditorPage(DOC::IContentStream* page, bool expandForms, BSE::IErrorContext* context);

  void Extract();  // only the first call does anything
  std::vector<CElementPtr>& GetElements() { return Extract(), m_elements; }
  int GetElementCount() { return static_cast<int>(GetElements().size()); }
  bool IsComplete() { return Extract(), m_isComplete; }  // the content was read to its end

  // Replaces the page's content by the elements. False, or an exception, leaves the page as it was: so for one that is
  // not complete.
  bool WriteBack();

private:
  BSE::CObjectPtr<CContent> m_content;
  BSE::CObjectPtr<CContentExtractor> m_extractor;  // null once it has been used
  BSE::IErrorContext* m_context;
  std::vector<CElementPtr> m_elements;
  bool m_isComplete = false;
};

struct CEditorPageFactory {
  CEditorPageFactory(bool expandForms, BSE::IErrorContext* context) : context(context), expandsForms(expandForms) {}

  // A page to edit; null for one that does not exist, and without a document.
  BSE::CObjectPtr<CEditorPage> OpenPage(int number) const;
  BSE::CObjectPtr<CEditorPage> OpenPage(const PDF::CPage& page) const;

  PDFDOC::CDocument* document = nullptr;  // not owned
  BSE::IErrorContext* context;
  bool expandsForms;
};

// For each page of a document a content that is bound to it. The caller begins that with a generator of its target.
class CExtractor final : public BSE::CObject, public DOC::IExtractor<BSE::CObjectPtr<CContent>> {
public:
  void SetDocument(DOC::IDocument* document) { m_pages = document ? document->CreatePageExtractor() : nullptr; }

  void Reset() override;
  BSE::CObjectPtr<CContent> GetNext() override;
  bool HasStoppedEarly() const override { return m_pages && m_pages->HasStoppedEarly(); }

private:
  BSE::CObjectPtr<DOC::IExtractor<BSE::CObjectPtr<DOC::IPage>>> m_pages;
};

}  // namespace PDF::Edit
