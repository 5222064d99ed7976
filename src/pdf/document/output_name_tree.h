// Collects the entries of a name tree, and writes them as a new one.
#pragma once

#include <map>

#include "pdf/object/semantic_object.h"
#include "pdf/object/string.h"

namespace PDF {

class COutputNameTree : public CSemanticObject {
public:
  PDF::CObject* Lookup(const CString& key) const;  // borrowed; null when there is none
  bool SetAt(const CString& key, const CObjectPtr& value);
  // Under the key or, if that is taken, under "key (0)", "key (1)" ...; the key becomes the one that was used. False
  // when all of them up to 32768 are taken.
  bool AddUnique(CTextString& key, const CObjectPtr& value);
  bool RemoveKey(const CString& key);  // true also when it is not there
  void RemoveAll();
  const std::map<CString, CObjectPtr>& GetEntries() const { return m_entries; }
  bool IsChanged() const { return m_needsUpdate; }  // since it was loaded or written

  // Adds the entries of an existing tree. Those whose keys are taken get a variant.
  bool Load(const CObjectPtr& root) override;
  // Makes the nodes in the document's file, and writes each when it is complete. Answers the root, which lives as long
  // as the tree stays as it is; null without entries or without a document. A document is remembered.
  PDF::CObject* Serialize(CDocument* document) override;

private:
  std::map<CString, CObjectPtr> m_entries;
  std::map<CString, int> m_nextVariants;  // by key: all variants before this one are taken
  CDocument* m_document = nullptr;
};

}  // namespace PDF
