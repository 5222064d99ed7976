/*
 * Carries the schema type of the object at hand through a document copy. CopyPage and CopyCatalog
 * set the type to start from, and the hooks for elements and entries move to the child's type for
 * one traversal, after which a scoped value restores the former. Numbered objects are filled
 * later, so PushIndirect queues their copies together with the context, and ProcessPending brings
 * it back.
 */
#include "edit/copy/context_document_copier.h"

#include "bse/scoped_value.h"
#include "schema/types.h"

namespace PDF {

bool CContextDocumentCopierNonRec::CopyPage(int number) {
  const BSE::CScopedValue context(m_context, CTX::CPage::Instance());
  return CDocumentCopier::CopyPage(number);
}

bool CContextDocumentCopierNonRec::CopyCatalog() {
  const BSE::CScopedValue context(m_context, CTX::CCatalog::Instance());
  return CDocumentCopier::CopyCatalog();
}

CObjectPtr CContextDocumentCopierNonRec::TraverseInContext(const CObjectPtr& object, const CTX::IContext* context) {
  const BSE::CScopedValue current(m_context, context);
  return Traverse(object);
}

CObjectPtr CContextDocumentCopierNonRec::OnArrayElement(int index, const CObjectPtr& element) {
  return TraverseInContext(element, CTX::GetChild(m_context, index, element));
}

CObjectPtr CContextDocumentCopierNonRec::OnDictionaryEntry(const char* key, const CObjectPtr& value) {
  return TraverseInContext(value, CTX::GetChild(m_context, key, value));
}

CObjectPtr CContextDocumentCopierNonRec::PushIndirect(const CObjectPtr& source) {
  CObjectPtr copy = CDocumentCopier::PushIndirect(source);
  // The insert succeeds once for a waiting copy, so a later reference with another context does
  // not replace the first.
  if (m_context && IsWaiting(copy) && m_isTyped.insert(copy.Get()).second) m_typed.push_back({copy, m_context});
  return copy;
}

void CContextDocumentCopierNonRec::ProcessPending() {
  const BSE::CScopedValue none(m_context, nullptr);
  do {
    while (!m_typed.empty()) {
      const auto [copy, context] = std::move(m_typed.back());
      m_typed.pop_back();
      m_isTyped.erase(copy.Get());
      const BSE::CScopedValue current(m_context, context);
      FillNow(copy);
    }
  } while (FillOldest());
}

}  // namespace PDF
