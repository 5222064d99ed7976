// A document copier that knows of each object which type the schema gives it.
#pragma once

#include <unordered_set>
#include <vector>

#include "edit/copy/document_copier.h"
#include "schema/context.h"

namespace PDF {

// It copies what its base copies; a derived class may decide by GetContext. A numbered object is filled with the first
// context that it is reached with, and those that have one are filled before those that have none.
class CContextDocumentCopierNonRec : public CDocumentCopier {
public:
  using CDocumentCopier::CDocumentCopier;

  bool CopyPage(int number) override;
  bool CopyCatalog() override;
  virtual CObjectPtr TraverseInContext(const CObjectPtr& object, const CTX::IContext* context);

protected:
  // Of the object at hand; in the two hooks below, of what holds it. Null where the schema says nothing.
  const CTX::IContext* GetContext() const { return m_context; }

  CObjectPtr OnArrayElement(int index, const CObjectPtr& element) override;
  CObjectPtr OnDictionaryEntry(const char* key, const CObjectPtr& value) override;
  CObjectPtr PushIndirect(const CObjectPtr& source) override;
  void ProcessPending() override;

private:
  struct STypedCopy {
    CObjectPtr copy;
    const CTX::IContext* context;
  };

  const CTX::IContext* m_context = nullptr;
  std::vector<STypedCopy> m_typed;               // waiting copies that have a context
  std::unordered_set<const CObject*> m_isTyped;  // the same
};

}  // namespace PDF
