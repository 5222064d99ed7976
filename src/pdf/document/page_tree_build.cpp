// New pages. They are appended at the right edge of a tree whose nodes hold up to 20 kids; finished parts are written
// out at once, so that a document of any length needs memory for that edge only.
#include "pdf/document/page.h"
#include "pdf/document/page_tree.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace PDF {

static constexpr int FanOut = 20;

static bool IsFull(const CObjectPtr& node) { return node["Kids"]->GetSize() >= FanOut; }

// The node stays locked, and so unwritten, until it has all its pages.
static void AppendKid(const CObjectPtr& node, const CObjectPtr& kid) {
  if (!node->IsLocked()) node->Lock();
  ProvideArray(node, "Kids")->Add(kid);
  kid->AddEntry("Parent", node);
}

static void CountPages(const CObjectPtr& node, int64_t more) {
  if (!node->IsLocked()) node->Lock();
  node->AddEntry("Count", MakeInteger(node["Count"]->GetIntegerValue() + more));
}

// What the nodes of an opened file hand down was meant for the pages that they had.
static void RefuseInheritance(const CObjectPtr& page) {
  if (!page["Rotate"] && GetInheritedAttribute(page, "Rotate")) page->AddEntry("Rotate", MakeInteger(0));
  if (!page["CropBox"] && GetInheritedAttribute(page, "CropBox")) page->AddEntry("CropBox", page["MediaBox"]);
}

CObjectPtr CBTree::NewPageObject(const CObjectPtr& source) {
  CObjectPtr page = m_file->GetOrCreateCopyOf(source);
  if (!page) return nullptr;
  page->Lock();  // until AddPage writes it out
  page->AddEntry("Type", MakeName("Page"));
  if (m_conformance && m_conformance->GetLevel() == CConformance::LevelA &&
      m_conformance->GetCode() >= CConformance::Pdf15)
    page->AddEntry("Tabs", MakeName("S"));
  return page;
}

int CBTree::AddPage(const CObjectPtr& page) {
  const int count = GetPageCount();
  if (!m_file->GetRoot()->IsDictionary()) return 0;
  for (const char* key : {"MediaBox", "Resources", "CropBox", "Rotate"})  // it is about to get another parent
    if (const CObjectPtr value = GetInheritedAttribute(page, key)) page->AddEntry(key, value);
  if (!page["MediaBox"]) page->AddEntry("MediaBox", CreateRectArray(CPage::GetDefaultMediaBox()));
  if (!page["Resources"]) page->AddEntry("Resources", MakeDictionary());

  if (count == 0 && !(GetRoot()->IsIndirect() && GetRoot()["Kids"]->IsArray()))
    m_file->GetRoot()->AddEntry("Pages", NewNode());
  const CObjectPtr root = GetRoot();
  const bool isTree = count == 0 || (root->IsIndirect() && root["Kids"]->IsArray());
  if (!isTree || !InsertPage(root, page, 1)) SplitRoot(page);
  RefuseInheritance(page);
  m_path.clear();
  m_count = count + 1;
  if (count == 0) m_isIndexed = true;
  if (m_isIndexed) {
    m_objectNumbers.resize(count);  // some may be missing
    AddToIndex(page);
  }
  while (page->IsLocked()) page->Unlock();
  return page->Flush(true) ? m_count + 1 : 0;
}

CObjectPtr CBTree::NewNode() { return AddEntries(m_file->CreateObject(), {{"Type", MakeName("Pages")}}); }

// The old root becomes the first kid of a new one.
void CBTree::SplitRoot(const CObjectPtr& page) {
  CObjectPtr old = GetRoot();
  const CObjectPtr root = NewNode();
  if (!old->IsIndirect()) old = MakeNumbered(*m_file, old);
  m_file->GetRoot()->AddEntry("Pages", root);
  AppendKid(root, old);
  CountPages(root, m_count);
  ++m_depth;
  AddBranch(root, page, 1);
}

// False when there is no room for the page below the node.
bool CBTree::InsertPage(const CObjectPtr& node, const CObjectPtr& page, int level) {
  const CObjectPtr kids = node["Kids"];
  if (level < m_depth && InsertPage(kids[kids->GetSize() - 1], page, level + 1))
    CountPages(node, 1);
  else if (IsFull(node))
    return false;
  else
    AddBranch(node, page, level);
  return true;
}

// A new last kid that leads down to the page. The one before it is finished.
void CBTree::AddBranch(const CObjectPtr& node, const CObjectPtr& page, int level) {
  CountPages(node, 1);
  if (level >= m_depth) return AppendKid(node, page);
  ReleaseNode(node["Kids"][node["Kids"]->GetSize() - 1]);
  const CObjectPtr child = NewNode();
  AppendKid(node, child);
  AddBranch(child, page, level + 1);
}

// Only the right edge is locked.
bool CBTree::ReleaseNode(const CObjectPtr& node) {
  if (!node->IsLocked() || !node["Kids"]) return true;
  while (node->IsLocked()) node->Unlock();
  const CObjectPtr kids = node["Kids"];
  return ReleaseNode(kids[kids->GetSize() - 1]) && node->Flush(false);
}

bool CBTree::ReleaseNodes() {
  const CObjectPtr& catalog = m_file->GetRoot();
  if (catalog->IsLocked() && catalog->IsDirty()) catalog->Unlock();
  return ReleaseNode(GetRoot());
}

}  // namespace PDF
