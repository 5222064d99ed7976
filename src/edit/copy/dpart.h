// The hierarchy of document parts: ranges of pages with metadata of their own. CDocument::GetDocumentParts has the
// root.
#pragma once

#include <memory>
#include <vector>

#include "bse/text/string.h"
#include "pdf/document/document_part.h"
#include "pdf/object/semantic_object.h"

namespace PDF {

class CDPart : public CSemanticObject {
public:
  using CSemanticObject::Load;
  virtual bool Load(const CObjectPtr& node, CDocument* document);

  // Read on first use. A node that the hierarchy has shown already, or that lies too deep, is traced and left out.
  const std::vector<BSE::CObjectPtr<CDPart>>& GetChildren();
  // From 1; 0 for a node that is no leaf, and once the document is closed.
  int GetStartPageNumber() const { return GetPageNumber(m_start); }
  int GetEndPageNumber() const { return GetPageNumber(m_end); }
  const CObjectPtr& GetMetadata() const { return m_metadata; }

protected:
  void ForgetDocument();

private:
  struct SHierarchy;
  void AddChild(const CObjectPtr& node);
  int GetPageNumber(const CObjectPtr& page) const;

  std::shared_ptr<SHierarchy> m_hierarchy;
  int m_depth = 0;
  bool m_hasChildren = false;  // whether they have been read
  std::vector<BSE::CObjectPtr<CDPart>> m_children;
  CObjectPtr m_start, m_end, m_metadata;
};

class CDPartRoot : public CDPart, public IDocumentPart {
public:
  using CDPart::Load;
  bool Load(const CObjectPtr& root, CDocument* document) override;  // of "DPartRoot"; false without a root node
  void OnClose() override { ForgetDocument(); }

  const CObjectPtr& GetRootDictionary() const { return m_root; }
  int GetRecordLevel() const { return m_recordLevel; }
  const std::vector<BSE::CWString>& GetNodeNames() const { return m_nodeNames; }

private:
  CObjectPtr m_root;
  int m_recordLevel = 0;
  std::vector<BSE::CWString> m_nodeNames;
};

}  // namespace PDF
