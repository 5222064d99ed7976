// Copies the page tree of a PDFInput with its nodes, pruned to a range of pages.
#include "bse/scoped_value.h"
#include "linearizer/pages/copy_obj.h"

bool PDFInput::CopyPageTree(PDFile& output, int64_t first, int64_t last) {
  if (!BeginCopy(output, first, last)) return false;
  const BSE::CScopedValue isCopying(m_isCopyingTree, true);
  m_pageCounter = 0;
  m_hasCopyFailed = false;
  const bool hasAll = CountPages(m_pagesRoot);
  return WriteHeldObjects(true) && hasAll && !m_hasCopyFailed && !GetError();
}

PDPagePtr PDFInput::ReadForTreeCopy(int64_t number) {
  PDPagePtr object = FindLoaded(number);
  object = object ? object->Clone() : ReadObj(number);
  if (!object) return nullptr;
  SettleTreeKind(*object);
  object->SetParent(m_currentNode);
  if (const PDObjRef kids(this, object->Value()[PDSlot::Kids]); kids.GetObject() && kids->IsArray())
    object->Value().GetDict()->SetValue(PDSlot::Kids, kids->Copy());
  return object;
}

bool PDFInput::CountPages(int64_t number) {
  if (!m_isCopyingTree) return PDFile::CountPages(number);
  const PDPagePtr object = ReadForTreeCopy(number);
  if (!object) return Fail(ObjectUnreadable);
  return number == m_pagesRoot && !m_currentNode ? CopyTreeRoot(*object) : CopyTreeObject(*object);
}

bool PDFInput::CopyTreeRoot(PDPage& root) {
  if (!root.GetCountValue()) {
    PDTrace::Printf("number expected for page count\n");
    return Fail(BadPageTree);
  }
  if (m_firstPage > root.GetPagesBelow()) return Fail(OutOfRange);
  // A root that hands nothing down to its only kid is not needed.
  const PDValue& kids = root.Value()[PDSlot::Kids];
  const int64_t onlyKid = kids.GetCount() == 1 ? kids.FirstElement()->GetReference() : 0;
  const bool isBare = root.Value().GetDict()->GetCount() == 3 && root.Value().At(PDSlot::Type);
  return isBare && onlyKid && onlyKid != m_pagesRoot ? CountPages(onlyKid) : CopyTreeObject(root);
}

bool PDFInput::CopyTreeObject(PDPage& object) {
  if (!object.IsInPageTree()) {
    PDTrace::Printf("page or pages expected\n");
    return Fail(BadPageTree);
  }
  const bool hasCount = object.IsPage() || object.GetCountValue();
  const int64_t count = object.GetPagesBelow();
  const bool isAfter = m_lastPage >= 0 && m_pageCounter >= m_lastPage;
  const bool isBefore = hasCount && m_firstPage > 1 && m_pageCounter + count < m_firstPage;
  if (isAfter && !hasCount) {
    PDTrace::Printf("/Count key missing in /Pages object\n");
    return Fail(BadPageTree);
  }
  if (isBefore || isAfter) {
    if (m_currentNode) m_currentNode->RemoveKidPages(object.GetNumber(), count);
    m_pageCounter += count;
    return true;
  }
  ForgetWritten(object.GetNumber());
  if (object.IsPage()) {
    ++m_pageCounter;
    OnPage(object);
  } else {
    WalkKids(object);
  }
  return !m_hasCopyFailed;
}

void PDFInput::OnPage(PDObj& object) {
  if (!m_isCopyingTree) return;
  const int64_t number = m_output->MapObjectNumber(object.GetNumber(), m_section);
  const int64_t parent = m_currentNode ? m_currentNode->GetNumber() : m_output->AllocateParent(number, 1);
  m_output->CountPage(number);
  m_hasCopyFailed |= !WritePage(static_cast<PDPage&>(object), parent, false);
}

void PDFInput::HoldNodeResources(PDPage& node) {
  const PDValue& resources = node.Value()[PDSlot::Resources];
  if (resources.IsNone()) return;
  m_resourcesHolder = resources.IsReference() ? resources.GetReference() : node.GetNumber();
  if (resources.IsReference() && NeedsCopy(m_resourcesHolder)) HoldChanged(m_resourcesHolder);
}

void PDFInput::WalkKids(PDObj& pages) {
  if (!m_isCopyingTree) return PDFile::WalkKids(pages);
  auto& node = static_cast<PDPage&>(pages);
  const PDValue& kids = node.Value()[PDSlot::Kids];
  const PDDescent::Level level(m_descent, node.GetNumber());
  if (!level) return SetError(BadPageTree);
  if (kids.IsNone()) PDTrace::Printf("pages object without kids\n");
  if (!kids.IsNone() && !kids.IsArray()) PDTrace::Printf("/Kids entry: array of references expected\n");
  if (!kids.IsNone() && !kids.IsArray() && !kids.IsReference()) PDTrace::Printf("/Kids neither Reference or Array\n");

  PDPage* parent = m_currentNode;
  const BSE::CScopedValue current(m_currentNode, &node);
  const BSE::CScopedValue holder(m_resourcesHolder, m_resourcesHolder);
  HoldNodeResources(node);
  // A node can go before its kids only if neither they nor the resources in it may change.
  const bool isWhole = m_firstPage == 1 && m_lastPage < 0;
  const bool goesFirst = isWhole && m_written.empty() && !m_writesTopNodeLast && m_resourcesHolder != node.GetNumber();
  if (goesFirst) WriteTreeNode(node, parent);
  for (int64_t kid : kids.IsReference() ? std::vector{kids.GetReference()} : GetKidNumbers(node.Value()))
    if (!m_hasCopyFailed && !CountPages(kid)) m_hasCopyFailed = true;
  if (!isWhole && node.GetPagesBelow() == 0) {
    if (parent) parent->RemoveKidPages(node.GetNumber(), 0);
    return;
  }
  if (!goesFirst) WriteTreeNode(node, parent);
  node.RemoveEntry(PDSlot::Kids);
  m_hasCopyFailed |= !PDCopyObj(node, false).CopyFrom(node);
}

void PDFInput::WriteTreeNode(PDPage& node, PDPage* parent) {
  const int64_t number = m_output->MapObjectNumber(node.GetNumber(), m_section);
  const int64_t above = parent ? parent->GetNumber() : m_output->AllocateParent(number, node.GetPagesBelow());
  node.Value().GetDict()->SetValue(PDSlot::Parent, PDValue::NewReference(above));
  SetCopied(node.GetNumber(), true);
  m_written.insert(node.GetNumber());
  m_hasCopyFailed |= !node.Write(*m_output, m_section);
}
