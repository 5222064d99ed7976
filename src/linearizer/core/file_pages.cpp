// The page tree of a PDFile: walked in an input, built for an output.
#include <algorithm>

#include "linearizer/core/file.h"

namespace {
constexpr size_t KidsPerNode = 6;
}

std::vector<int64_t> PDFile::GetKids(const PDValue& node) {
  const PDResolved kids = Resolve(node[PDSlot::Kids]);
  std::vector<int64_t> numbers;
  for (const PDValue& kid : *kids) numbers.push_back(kid.GetReference());
  return numbers;
}

void PDFile::CountPage(int64_t number, int section) {
  number = MapObjectNumber(number, section) % PDOutputBase;
  if (m_pageCounter >= m_pageList.GetCount())
    m_pageList.Append(number);
  else if (m_pageList[m_pageCounter] != number)
    PDTrace::Printf("PDFile::CountPage - assertion failed\n");
  ++m_pageCounter;
}

int64_t PDFile::GetPageObjectNumber(int64_t index) {
  if (index >= 0 && index < m_pageList.GetCount()) return m_pageList[index];
  m_error = OutOfRange;
  return 0;
}

int64_t PDFile::GetPageCount() {
  if (!m_pageList.empty() || m_mode != Reading) return m_pageList.GetCount();
  PDDescendKids(m_pagesRoot, [&](int64_t number, int64_t) -> std::vector<int64_t> {
    PDObj object(this);
    if (!object.Read(*this, number)) return {};
    if (!object.Value().At(PDSlot::Kids)) m_pageList.Append(number);
    return GetKids(object.Value());
  });
  return m_pageList.GetCount();
}

int64_t PDFile::FindPageIndex(int64_t number) {
  if (auto found = std::ranges::find(m_pageList, number); found != m_pageList.end()) return found - m_pageList.begin();
  if (m_mode != Reading) return -1;
  int64_t index = 0, child = 0;
  bool isKnown = number > 0;
  auto read = [&](PDObj& object, int64_t wanted) {
    if (object.Read(*this, wanted)) return true;
    PDTrace::Printf("cannot read obj %ld\n", wanted);
    return isKnown = false;
  };
  const bool isTree = PDClimbParents(number, [&](int64_t current) -> int64_t {
    PDObj node(this), kid(this);
    if (!read(node, current)) return 0;
    if (!child) isKnown = node.GetKind() == PDObjKind::Page;
    for (int64_t earlier : GetKids(node.Value())) {
      if (earlier == child || !read(kid, earlier)) break;
      const PDResolved count = Resolve(kid.Value()[PDSlot::Count]);
      index += count->IsInteger() ? std::clamp<int64_t>(count->GetInteger(), 0, PDHighestObjectNumber) : 1;
    }
    child = current;
    return isKnown ? node.Value()[PDSlot::Parent].GetReference() : 0;
  });
  return isTree && isKnown ? index : -1;
}

bool PDFile::ScanPageTree() {
  m_pageCounter = 0;
  return CountPages(m_pagesRoot);
}

bool PDFile::CountPages(int64_t number) {
  const PDObjPtr object = NewObject(PDObjKind::Other, nullptr, number, 0);
  if (!object->Read(*this, number)) {
    PDTrace::Printf("cannot read pages object %ld\n", number);
    return Fail(ObjectUnreadable);
  }
  const PDValue& value = object->Value();
  if (value.IsArray()) {
    const PDDescent::Level level(m_descent, number);
    if (!level) return Fail(BadPageTree);
    bool hasAll = true;
    for (const PDValue& kid : value) {
      if (!kid.IsReference()) PDTrace::Printf("Reference expected for Kid entry\n");
      hasAll &= kid.IsReference() && CountPages(kid.GetReference());
    }
    return hasAll;
  }
  if (number == m_pagesRoot && !Resolve(value[PDSlot::Count])->IsInteger()) {
    PDTrace::Printf("number expected for page count\n");
    return Fail(BadPageTree);
  }
  if (object->GetKind() == PDObjKind::Pages) {
    WalkKids(*object);
  } else if (object->GetKind() == PDObjKind::Page || value.At(PDSlot::Parent)) {
    CountPage(number);
    OnPage(*object);
  } else {
    PDTrace::Printf("page or pages expected\n");
    return Fail(BadPageTree);
  }
  return true;
}

void PDFile::WalkKids(PDObj& pages) {
  const PDDescent::Level level(m_descent, pages.GetNumber());
  if (!level) {
    m_error = BadPageTree;
    return PDTrace::Printf("object id recursion in /Pages object %ld\n", pages.GetNumber());
  }
  const PDValue* kids = pages.Value().At(PDSlot::Kids);
  if (!kids) return PDTrace::Printf("pages object without kids\n");
  for (int64_t kid : kids->IsReference() ? std::vector{kids->GetReference()} : GetKids(pages.Value()))
    if (!CountPages(kid)) PDTrace::Printf("cannot read kid of %ld\n", pages.GetNumber());
}

// Writing.

int64_t PDFile::AddPage(int64_t number, int section) {
  CountPage(number, section);
  return AllocateParent(MapObjectNumber(number, section), 1);
}

int64_t PDFile::AllocateParent(int64_t number, int64_t pageCount) {
  if (m_mode != Writing) return 0;
  const Kid kid = {MapObjectNumber(number), pageCount};
  if (m_leafRecords.size() % KidsPerNode == 0) m_leafNumbers.push_back(NewObjectNumber());
  m_leafRecords.push_back(kid);
  return m_leafNumbers.back();
}

int64_t PDFile::WriteLeafPagesNode(int64_t parent, int64_t number, int64_t first, int64_t count) {
  if (first >= 0 && count >= 0 && first + count <= std::ssize(m_leafRecords))
    return WritePagesNode(parent, number, std::span(m_leafRecords).subspan(first, count));
  PDTrace::Printf("PDArr: index out of range\n");
  return 0;
}

int64_t PDFile::WritePagesNode(int64_t parent, int64_t number, std::span<const Kid> kids) {
  int64_t pageCount = 0;
  for (const Kid& kid : kids) pageCount += kid.pageCount;
  if (!BeginObject(number)) return pageCount;
  WriteLine({"<<"});
  WriteLine({"/Type /Pages"});
  WriteToken("/Kids [");
  for (const Kid& kid : kids) WriteReference(kid.number);
  WriteLine({"]"});
  WriteEntry("/Count", pageCount);
  if (parent) WriteReferenceEntry("/Parent", parent);
  WriteLine({">>"});
  WriteEndObj();
  return pageCount;
}

// Level by level from the leaves up. Answers the root.
int64_t PDFile::WritePageTree() {
  if (m_leafNumbers.empty()) m_leafNumbers.push_back(NewObjectNumber());
  std::vector<Kid> kids = m_leafRecords;
  for (std::vector<int64_t> nodes = m_leafNumbers;;) {
    std::vector<int64_t> parents;
    std::vector<Kid> written;
    for (size_t i = 0; i < nodes.size(); ++i) {
      if (i % KidsPerNode == 0) parents.push_back(nodes.size() > 1 ? NewObjectNumber() : 0);
      const auto rest = std::span(kids).subspan(i * KidsPerNode);
      written.push_back(
          {nodes[i], WritePagesNode(parents.back(), nodes[i], rest.first(std::min(rest.size(), KidsPerNode)))});
    }
    if (nodes.size() == 1) return nodes[0];
    kids = std::move(written);
    nodes = std::move(parents);
  }
}
