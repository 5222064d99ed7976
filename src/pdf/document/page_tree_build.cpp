// New pages. They are appended at the right edge of a tree whose nodes hold up to 20 kids; finished parts are written
// out at once, so that a document of any length needs memory for that edge only.
#include "pdf/document/page.h"
#include "pdf/document/page_tree.h"
#include "pdf/file/file.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/values.h"

namespace PDF {

static constexpr int FanOut = 20;

static bool IsFull(const CObjectPtr& node) { return node["Kids"]->GetSize() >= FanOut; }

CObjectPtr CBTree::NewPageObject(const CObjectPtr& source) {
  bool created;
  CObjectPtr page = source ? m_file->GetOrCreateCopiedObject(source->GetFile(), source->GetObjNumber(), created)
                           : m_file->CreateObject();
  if (!page) return nullptr;
  page->Lock();  // until AddPage writes it out
  page->AddEntry("Type", new CNameObject("Page"));
  if (m_conformance && m_conformance->GetLevel() == CConformance::LevelA &&
      m_conformance->GetCode() >= CConformance::Pdf15)
    page->AddEntry("Tabs", new CNameObject("S"));
  return page;
}

int CBTree::AddPage(const CObjectPtr& page) {
  int count = GetPageCount();
  if (!GetInheritedAttribute(page, "MediaBox"))
    page->AddEntry("MediaBox", CreateRectArray(CPage::GetDefaultMediaBox()));
  if (!GetInheritedAttribute(page, "Resources")) page->AddEntry("Resources", new CDictionaryObject);
  CObjectPtr catalog = m_file->GetRoot();
  if (InsertPage(GetRoot(), page, 1)) {  // the root is full: it becomes the first kid of a new one
    CObjectPtr old = GetRoot(), root = NewNode(nullptr);
    root->AddEntry("Count", new CIntegerObject(old["Count"]->GetIntegerValue()));
    root["Kids"]->Add(old);
    old->AddEntry("Parent", root);
    catalog->AddEntry("Pages", root);
    ++m_depth;
    ReleaseNode(old);
    InsertPage(root, page, 1);
  }
  m_path.clear();
  m_index.clear();
  m_count = count + 1;
  while (page->IsLocked()) page->Unlock();
  if (!page->Flush(false)) return 0;
  page->Unload();
  return m_count + 1;
}

CObjectPtr CBTree::NewNode(const CObjectPtr& parent) {
  CObjectPtr node = m_file->CreateObject();
  node->Lock();
  node->AddEntry("Type", new CNameObject("Pages"));
  node->AddEntry("Kids", new CArrayObject);
  if (parent) node->AddEntry("Parent", parent);
  return node;
}

// Returns the page when there is no room for it below the node.
CObjectPtr CBTree::InsertPage(const CObjectPtr& node, const CObjectPtr& page, int level) {
  CObjectPtr kids = node["Kids"];
  if (!kids) {
    kids = new CArrayObject;
    node->AddEntry("Kids", kids);
  }
  if (level >= m_depth) {
    if (IsFull(node)) return page;
    kids->Add(page);
    page->AddEntry("Parent", node);
  } else if (kids->GetSize() == 0 || InsertPage(kids[kids->GetSize() - 1], page, level + 1)) {
    if (IsFull(node)) return page;
    CObjectPtr child = NewNode(node);
    kids->Add(child);
    InsertPage(child, page, level + 1);
  }
  node->AddEntry("Count", new CIntegerObject(node["Count"]->GetIntegerValue() + 1));
  return nullptr;
}

void CBTree::ReleaseNode(const CObjectPtr& node) {
  if (!node->IsDirty()) return;
  if (EqualsName(node["Type"], "Pages"))
    for (int i = 0; i < node["Kids"]->GetSize(); ++i) ReleaseNode(node["Kids"][i]);
  if (EqualsName(node["Type"], "Catalog")) ReleaseNode(node["Pages"]);
  if (!node->IsLocked()) return;
  node->Unlock();
  node->Flush(false);
}

bool CBTree::ReleaseNodes() {
  ReleaseNode(m_file->GetRoot());
  return true;
}

}  // namespace PDF
