/*
 * Keeps the outline of a document as a tree of nodes over its dictionaries, reads it piece by
 * piece and writes back what has changed. A node loads its children when they are first asked for,
 * by following "First" and "Next". A change marks the node and its ancestors, and saving starts at
 * the root and descends through marked nodes. Nodes own their children, while parents and siblings
 * are plain pointers, which are cut when a child leaves. One link object, shared by the nodes of a
 * document, lets them see that it has closed.
 */
#include "pdf/catalog/outline.h"

#include <algorithm>
#include <climits>
#include <ranges>

#include "bse/system/trace.h"
#include "pdf/color/color_array.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"
#include "pdf/object/met_objects.h"
#include "pdf/object/optional_entries.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

constexpr char OutlineTrace[] = "PDF Outlines";

std::string MakeTitleKey(const CTextString& title) {
  return BSE::WideToUtf8(BSE::CWString(title.GetUnicode()).GetView()).GetData();
}

CObjectPtr ReferTo(COutline* node, CDocument* document) { return node ? node->GetOrCreateObject(document) : nullptr; }

}  // namespace

// What nodes know their document by: they may be held for longer than it is open.
struct COutline::SDocumentLink : BSE::CObject {
  explicit SDocumentLink(CDocument* document) : document(document) {}
  CDocument* document;
};

struct COutline::SPart : IDocumentPart {
  static SPart& Of(CDocument& document) { return document.GetPart<SPart>(EDocumentPart::Outlines, document); }
  explicit SPart(CDocument& document) : link(new SDocumentLink(&document)) {}

  bool PrepareSave(CDocument& document) override {
    // A root that was made just because somebody asked for the outline has neither an object nor
    // children, and is not saved.
    if (!root || !(root->GetObject() || root->HasChildren())) return true;
    // A new root may have been written before now, and so be unchanged.
    const CObjectPtr dictionary(root->Serialize(&document));
    const bool isNew = dictionary->IsIndirect() && dictionary != document.GetCatalog()["Outlines"];
    if (isNew) document.GetCatalog()->AddEntry("Outlines", dictionary);
    return dictionary;
  }
  // Nodes that are still held find null as their document from now on.
  void OnClose() override { link->document = nullptr; }

  BSE::CObjectPtr<SDocumentLink> link;
  BSE::CObjectPtr<COutline> root;
};

COutline* CDocument::GetOutlines() {
  if (!IsOpen()) return nullptr;
  COutline::SPart& part = COutline::SPart::Of(*this);
  const CObjectPtr dictionary = m_catalog["Outlines"];
  if (!part.root) part.root = new COutline(dictionary->IsDictionary() ? dictionary : nullptr, this);
  return part.root;
}

// Nodes and their documents.

COutline::COutline() = default;

COutline::COutline(const CObjectPtr& dictionary, CDocument* document) { COutline::Load(dictionary, document); }

COutline::~COutline() {
  CDocument* document = GetDocument();
  // The number may stand for another object, which must stay registered.
  if (document && m_object->IsIndirect() && document->FindSemanticObject(m_object->GetObjNumber()) == this)
    document->UnregisterSemanticObject(m_object->GetObjNumber());
  ReleaseChildren();
}

CDocument* COutline::GetDocument() const { return m_link ? m_link->document : nullptr; }

void COutline::SetDocument(CDocument* document) {
  if (document && document != GetDocument()) m_link = SPart::Of(*document).link;
}

// A number that stands for a page or an annotation stays theirs.
void COutline::Register() {
  CDocument* document = GetDocument();
  if (document && m_object->IsIndirect() && !document->FindSemanticObject(m_object->GetObjNumber()))
    document->RegisterSemanticObject(m_object->GetObjNumber(), this);
}

// The ancestors are marked even if the node was marked before, as it may have got a new parent
// since.
void COutline::MarkChanged() {
  MarkItselfChanged();
  MarkAncestorsChanged();
}

void COutline::MarkItselfChanged() {
  m_needsUpdate = true;
  if (CDocument* document = GetDocument()) document->SetModified();
}

// The closed ones too, since saving finds changes from the root. Above a changed node all are marked already.
void COutline::MarkAncestorsChanged() {
  for (COutline* node = m_parent; node && !node->m_needsUpdate; node = node->m_parent) node->MarkItselfChanged();
}

// Reading.

bool COutline::Load(const CObjectPtr& dictionary, CDocument* document) {
  if (!CSemanticObject::Load(dictionary)) return false;
  SetDocument(document);
  Register();
  ReleaseChildren();
  // The lower limit keeps std::abs in SetOpen from overflowing, which it would for INT_MIN.
  m_count = std::max(GetInteger(dictionary["Count"]), -INT_MAX);
  if (m_count == 0 && dictionary["First"]) {
    BSE::Trace("E", OutlineTrace, "Outline has an invalid count.");
    // Any count but 0 will do: it makes the children load on first use, and ComputeCount then
    // finds the true one.
    m_count = 1;
  }
  m_isOpen = m_count >= 0;
  m_areChildrenLoaded = m_count == 0;
  m_needsUpdate = false;
  return true;
}

void COutline::LoadChildren() {
  // Set before reading, so that a chain that breaks off is not read again and calls from within do
  // not start over.
  m_areChildrenLoaded = true;
  CDocument* document = GetDocument();
  CMetObjects taken;
  for (CObjectPtr dictionary = m_object["First"]; dictionary->IsDictionary(); dictionary = dictionary["Next"]) {
    const int number = dictionary->IsIndirect() ? dictionary->GetObjNumber() : 0;
    BSE::IObject* known = document ? document->FindSemanticObject(number) : nullptr;
    // An item that somebody has held while it was unloaded comes back.
    auto* item = dynamic_cast<COutlineItem*>(known);
    // Stops at a number that belongs to something other than an item, at an item that already has
    // a parent, and at a dictionary met before in this chain, which also covers those without a
    // number. If "Next" leads back to the first item, that one has a parent by now. What was read
    // so far stays.
    if ((known && (!item || item->m_parent)) || !taken.IsNew(dictionary))
      return BSE::Trace("E", OutlineTrace, "Loop detected for object %d", number);
    Adopt(m_children.size(), item ? item : new COutlineItem(dictionary, document));
    // The mark of a held item could not reach this node while the item had no parent. Without
    // this, saving would pass the item by.
    if (item && item->IsChanged()) MarkChanged();
  }
}

const std::vector<COutlineItemPtr>& COutline::GetChildren() {
  if (!m_areChildrenLoaded) LoadChildren();
  return m_children;
}

COutlineItem* COutline::GetFirstChild() { return GetChildren().empty() ? nullptr : m_children.front().Get(); }

COutlineItem* COutline::GetLastChild() { return GetChildren().empty() ? nullptr : m_children.back().Get(); }

COutlineItem* COutline::GetChild(const CTextString& title) {
  GetChildren();
  const auto found = m_byTitle.find(MakeTitleKey(title));
  return found == m_byTitle.end() ? nullptr : found->second;
}

COutlineItem* COutline::FindChild(const CObjectPtr& dictionary) {
  for (const COutlineItemPtr& child : GetChildren())
    if (dictionary && child->GetObject() == dictionary) return child;
  return nullptr;
}

int COutline::IndexOf(const COutlineItem* item) {
  GetChildren();
  return static_cast<int>(std::ranges::find(m_children, item, &COutlineItemPtr::Get) - m_children.begin());
}

// Lists parents before their children, starting with this node, changed or not. The list grows
// while it is walked, hence the index instead of an iterator. With onlyChanged whole branches are
// skipped, which relies on nothing below an unmarked node being marked. Nothing is loaded on the
// way.
std::vector<COutline*> COutline::ListLoadedNodes(bool onlyChanged) {
  std::vector<COutline*> nodes = {this};
  for (size_t i = 0; i < nodes.size(); ++i) {
    for (const COutlineItemPtr& child : nodes[i]->m_children)
      if (!onlyChanged || child->m_needsUpdate) nodes.push_back(child);
  }
  return nodes;
}

int COutline::ComputeCount() {
  const std::vector<COutline*> nodes = ListLoadedNodes(false);
  // Runs from the leaves up, since a node needs the counts of its children. A child adds 1, and
  // its own count when that is positive: children with counts 3 and -5 give 1 + 3 + 1 = 5, which
  // is kept as -5 if the node is closed. Nodes whose children are not loaded keep the count that
  // they have.
  for (COutline* node : std::views::reverse(nodes)) {
    if (!node->m_areChildrenLoaded) continue;
    int64_t sum = 0;
    for (const COutlineItemPtr& child : node->m_children) sum += int64_t(1) + std::max(child->m_count, 0);
    node->m_count = static_cast<int>(std::min<int64_t>(sum, INT_MAX)) * (node->m_isOpen ? 1 : -1);
  }
  return m_count;
}

// Changing.

void COutline::SetOpen(bool open) {
  if (open == m_isOpen) return;
  m_isOpen = open;
  m_count = open ? std::abs(m_count) : -std::abs(m_count);
  MarkChanged();
}

// The item must have no parent. Nothing is marked as changed here, as LoadChildren just repeats
// what the file has; InsertChild marks for itself.
void COutline::Adopt(size_t index, COutlineItem* item) {
  m_children.insert(m_children.begin() + index, item);
  item->m_parent = this;
  item->m_previous = index > 0 ? m_children[index - 1].Get() : nullptr;
  item->m_next = index + 1 < m_children.size() ? m_children[index + 1].Get() : nullptr;
  if (item->m_previous) item->m_previous->m_next = item;
  if (item->m_next) item->m_next->m_previous = item;
  if (!item->m_title.IsEmpty()) m_byTitle[item->m_titleKey = MakeTitleKey(item->m_title)] = item;
}

bool COutline::InsertChild(int index, COutlineItem* item) {
  if (!item || item == this || size_t(index) > GetChildren().size()) return false;
  // An item must not end up below itself. An ancestor has loaded children, so an item without any
  // needs no check.
  for (COutline* above = item->m_children.empty() ? nullptr : m_parent; above; above = above->m_parent)
    if (above == item) return false;
  // The old parent may hold the last reference, which the removal drops.
  const COutlineItemPtr held = item;
  // Removal moves the later children up: among A, B, C, inserting A at 3 becomes 2 and gives B, C,
  // A.
  if (item->m_parent == this && IndexOf(item) < index) --index;
  item->SetParent(nullptr);
  Adopt(index, item);
  for (COutlineItem* changed : {item->m_previous, item, item->m_next})
    if (changed) changed->MarkChanged();
  return true;
}

bool COutline::RemoveChild(int index) {
  if (size_t(index) >= GetChildren().size()) return false;
  const COutlineItemPtr item = m_children[index];
  m_children.erase(m_children.begin() + index);
  m_byTitle.erase(item->m_titleKey);
  if (item->m_previous) item->m_previous->m_next = item->m_next;
  if (item->m_next) item->m_next->m_previous = item->m_previous;
  // Must come before the links are cut, since the mark travels up through m_parent.
  for (COutlineItem* changed : {item->m_previous, item.Get(), item->m_next})
    if (changed) changed->MarkChanged();
  item->m_parent = item->m_previous = item->m_next = nullptr;
  return true;
}

// An item that goes hands its children over first.
void COutline::ReleaseChildren() {
  // Works off a list instead of recursing, so that a deep outline does not exhaust the stack.
  std::vector<COutlineItemPtr> leaving = std::exchange(m_children, {});
  m_byTitle.clear();
  while (!leaving.empty()) {
    const COutlineItemPtr item = std::move(leaving.back());
    leaving.pop_back();
    item->m_parent = item->m_previous = item->m_next = nullptr;
    // Somebody else holds this one too: it lives on with its children, but without a parent.
    if (item->GetRefCount() > 1) continue;
    std::ranges::move(item->m_children, std::back_inserter(leaving));
    item->m_children.clear();
  }
}

bool COutline::UnloadChildren() {
  if (!m_areChildrenLoaded) return true;
  // Changes below this node exist in its children alone, so they are written before the children
  // are let go.
  if (m_needsUpdate && !Serialize(GetDocument())) return false;
  // Once the children are gone the count cannot be computed any more and stays as it is now.
  ComputeCount();
  ReleaseChildren();
  m_areChildrenLoaded = false;
  return true;
}

// Writing.

// One that the file has inside another object gets a number: others must be able to refer to it.
PDF::CObject* COutline::GetOrCreateObject(CDocument* document) {
  SetDocument(document);
  if (m_object->IsIndirect() || !GetDocument()) return m_object;
  m_object = MakeNumbered(*GetDocument()->GetFile(), m_object ? m_object : MakeDictionary());
  Register();
  return m_object;
}

PDF::CObject* COutline::Serialize(CDocument* document) {
  if (m_object && !m_needsUpdate) return m_object;
  if (!GetOrCreateObject(document)) return nullptr;
  ComputeCount();
  for (COutline* node : ListLoadedNodes(true)) {
    const CObjectPtr dictionary(node->GetOrCreateObject(GetDocument()));
    if (!dictionary) return nullptr;
    node->WriteEntries(GetDocument());
    node->m_needsUpdate = false;
    if (node != this) dictionary->Flush(false);  // so that a long outline does not stay in memory twice
  }
  return m_object;
}

void COutline::WriteEntries(CDocument* document) {
  SetOrDeleteEntry(m_object, "Count", HasChildren() ? MakeInteger(m_count) : nullptr);
  // While the children are not loaded, the "First" and "Last" that the dictionary has still hold.
  if (!m_areChildrenLoaded) return;
  SetOrDeleteEntry(m_object, "First", ReferTo(GetFirstChild(), document));
  SetOrDeleteEntry(m_object, "Last", ReferTo(GetLastChild(), document));
}

// Items.

bool COutlineItem::Load(const CObjectPtr& dictionary, CDocument* document) {
  if (!COutline::Load(dictionary, document)) return false;
  m_title = dictionary["Title"]->GetStringValue();
  m_destination = dictionary["Dest"];
  m_action = dictionary["A"];
  m_color = GetColorFromArray(dictionary["C"]);
  m_style = static_cast<unsigned>(GetInteger(dictionary["F"]));
  return true;
}

void COutlineItem::SetParent(COutline* parent) {
  // Past this line a null parent means that there is one to leave, so m_parent can be used without
  // a check.
  if (parent == m_parent) return;
  if (parent)
    parent->AppendChild(this);
  else
    m_parent->RemoveChild(m_parent->IndexOf(this));
}

CDestination COutlineItem::GetDest(CDocument& document) const { return document.GetNamedDestination(GetDest()); }

void COutlineItem::WriteEntries(CDocument* document) {
  COutline::WriteEntries(document);
  m_object->AddEntry("Title", MakeString(m_title));
  // One that is loaded on its own keeps its place in the file's tree.
  if (m_parent) {
    m_object->AddEntry("Parent", ReferTo(m_parent, document));
    SetOrDeleteEntry(m_object, "Prev", ReferTo(m_previous, document));
    SetOrDeleteEntry(m_object, "Next", ReferTo(m_next, document));
  }
  AddEntries(m_object, {{"Dest", m_destination}, {"A", m_action}});
  SetOrDeleteEntry(m_object, "C", Entry::Color(m_color));
  SetOrDeleteEntry(m_object, "F", Entry::Integer(m_style));
}

}  // namespace PDF
