/*
 * Loads a tree of document parts lazily: a root loads its own node, and GetChildren reads the next
 * level on first use through AddChild. All parts of a tree share one SHierarchy, which holds the
 * document and the objects met so far, so a cycle is caught wherever it closes.
 * CDocument::GetDocumentParts registers the root as a part of the document, and closing clears the
 * shared document pointer.
 */
#include "edit/copy/dpart.h"

#include "bse/system/trace.h"
#include "pdf/document/document.h"
#include "pdf/object/met_objects.h"
#include "pdf/object/values.h"

namespace PDF {

struct CDPart::SHierarchy {
  CDocument* document;
  CMetObjects shown = {};  // nodes, and the arrays that list them
};

static void TracePartError(const char* text) { BSE::Trace("E", "PDF document parts", "%s", text); }

bool CDPart::Load(const CObjectPtr& node, CDocument* document) {
  // Only a part without a parent makes a hierarchy here; AddChild has already given a child that
  // of its parent.
  if (!m_hierarchy) m_hierarchy = std::make_shared<SHierarchy>(SHierarchy{document});
  if (m_depth > MaxObjectNesting || !m_hierarchy->shown.IsNew(node) || !Load(node)) return false;
  if (!node["DParts"]) {
    m_start = node["Start"];
    m_end = node["End"];
  } else if (node["Start"] || node["End"]) {
    TracePartError("Node has both \"DParts\" and \"Start\" and/or \"End\".");
  }
  if (m_start && !m_end) {
    TracePartError("Leaf node has no \"End\". Assuming same as \"Start\".");
    m_end = m_start;
  }
  m_metadata = node["DPM"];
  m_needsUpdate = false;
  return true;
}

const std::vector<BSE::CObjectPtr<CDPart>>& CDPart::GetChildren() {
  const CObjectPtr lists = m_object["DParts"];
  // The flag is set before the checks, so a missing or malformed "DParts" is not looked at again
  // either.
  if (std::exchange(m_hasChildren, true) || !lists->IsArray() || !m_hierarchy->shown.IsNew(lists)) return m_children;
  // "DParts" is an array of arrays, and the inner ones are joined in order: [[a b] [c]] gives the
  // children a, b, c.
  for (int i = 0; i < lists->GetSize(); ++i)
    if (const CObjectPtr list = lists[i]; list->IsArray() && m_hierarchy->shown.IsNew(list))
      for (int k = 0; k < list->GetSize(); ++k) AddChild(list[k]);
  return m_children;
}

void CDPart::AddChild(const CObjectPtr& node) {
  const auto child = BSE::MakeObject<CDPart>();
  // Hierarchy and depth must be set before Load, which would otherwise start a hierarchy of its
  // own and lose track of the nodes met and of the nesting.
  child->m_hierarchy = m_hierarchy;
  child->m_depth = m_depth + 1;
  if (child->Load(node, m_hierarchy->document))
    m_children.push_back(child);
  else
    TracePartError("Failed to load document part");
}

int CDPart::GetPageNumber(const CObjectPtr& page) const {
  return m_hierarchy && m_hierarchy->document ? m_hierarchy->document->GetPageNumber(page) : 0;
}

void CDPart::ForgetDocument() {
  // The hierarchy is shared, so this one change reaches all parts of the tree, including those
  // that callers still hold.
  if (m_hierarchy) m_hierarchy->document = nullptr;
}

bool CDPartRoot::Load(const CObjectPtr& root, CDocument* document) {
  if (!document || !root["DPartRootNode"] || !CDPart::Load(root["DPartRootNode"], document)) return false;
  m_root = root;
  m_recordLevel = GetInteger(root["RecordLevel"]);
  const CObjectPtr names = root["NodeNameList"];
  for (int i = 0; names->IsArray() && i < names->GetSize(); ++i) {
    BSE::WChar text[128] = {};
    // An entry that is no name still adds an empty text, so that the indexes stay those of
    // "NodeNameList".
    if (const CObjectPtr name = names[i]; name->IsName()) NarrowToUtf16(text, std::size(text), name->GetName());
    m_nodeNames.emplace_back(text);
  }
  return true;
}

CDPartRoot* CDocument::GetDocumentParts() {
  if (CDPartRoot* known = FindPart<CDPartRoot>(EDocumentPart::DPartRoot)) return known;
  const auto root = BSE::MakeObject<CDPartRoot>();
  // The root is registered only once it has loaded, so after a failure the next call tries again.
  if (!root->Load(m_catalog["DPartRoot"], this)) {
    BSE::Trace("E", "PDF document", "Failed to load document parts.");
    return nullptr;
  }
  SetPart(EDocumentPart::DPartRoot, root);
  return root;
}

}  // namespace PDF
