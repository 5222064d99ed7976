// The entries of the catalog that say how a document is tagged.
#include "pdf/document/document.h"
#include "pdf/document/name_tree.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"
#include "pdf/object/optional_entries.h"

namespace PDF {

CObjectPtr CDocument::GetOrCreateStructTreeRoot() {
  // An existing root is returned as it is. While the document is not open nothing is created, so
  // the result may be null.
  if (!IsOpen() || m_catalog["StructTreeRoot"]) return m_catalog["StructTreeRoot"];
  const CObjectPtr root = m_file->CreateObject(0, 0, StructureObjectStream);
  root->Lock();  // it grows until the document is saved
  AddEntries(root,
             {{"Type", MakeName("StructTreeRoot")},
              {"K", MakeArray()},
              {"ParentTree", AddEntries(m_file->CreateObject(0, 0, StructureObjectStream), {{"Nums", MakeArray()}})},
              {"ParentTreeNextKey", MakeInteger(0)}});
  m_catalog->AddEntry("StructTreeRoot", root);
  SetModified();
  return root;
}

CObjectPtr CDocument::GetParentTreeEntry(int key) const {
  int matched = 0;
  const CObjectPtr value = FindNumberTreeEntry(m_catalog["StructTreeRoot"]["ParentTree"], key, matched);
  // The search tells through matched which key it came to. Only an exact hit counts: asked for 7
  // and led to 5, the result is null.
  return matched == key ? value : nullptr;
}

void CDocument::SetMarked(bool marked) {
  // Clearing a flag that isn't there changes nothing, so it neither creates MarkInfo nor marks the
  // document as modified.
  if (!IsOpen() || (!marked && !m_catalog["MarkInfo"]["Marked"])) return;
  SetOrDeleteEntry(ProvideDictionary(m_catalog, "MarkInfo"), "Marked", Entry::Flag(marked));
  SetModified();
}

}  // namespace PDF
