/*
 * Walks a PDF from its catalog and Info and puts the objects it reaches into lists by page, shared
 * use or document group. Analyze drives this once: the page tree comes first, so that pages are
 * known before links are followed, then Info, the pages in order, the catalog's other entries, and
 * last what only passed-by references lead to. Load reads an object once and Describe keeps its
 * references as a route; Walk steps through routes on a stack of its own, and AddObject picks the
 * list, guided by m_group and the number of pages begun.
 */
#include "linearizer/linearizer_input.h"

#include <algorithm>
#include <utility>

namespace {

// Takes the key with its slash. A key that is not in the table falls to Rest, so this never
// answers PageTree, which CollectReference relies on to tell pages from the document.
PDLInput::Group GetGroupOf(std::string_view catalogKey) {
  constexpr std::pair<std::string_view, PDLInput::Group> Groups[] = {
      {"/Threads", PDLInput::Threads}, {"/Outlines", PDLInput::Outlines},     {"/Names", PDLInput::Names},
      {"/AcroForm", PDLInput::Form},   {"/PageLabels", PDLInput::PageLabels}, {"/StructTreeRoot", PDLInput::Structure}};
  for (const auto& [key, group] : Groups)
    if (key == catalogKey) return group;
  return PDLInput::Rest;
}

}  // namespace

void PDLInput::OnTrailer(const PDValue& trailer) { m_infoValue = trailer["/Info"].Copy(); }

int64_t PDLInput::GetPageCount() {
  if (m_isAnalyzed) return std::ssize(m_pages);
  const PDObjPtr root = ReadObjectValue(m_pagesRoot);
  return root ? Resolve(root->Value()[PDSlot::Count])->GetInteger() : 0;
}

PDF::ELinearized PDLInput::Analyze() {
  // The flag is set before the walk and stays set, so a second call only repeats the verdict. The
  // identifiers come last because they need the finished lists.
  if (!std::exchange(m_isAnalyzed, true)) {
    CollectCatalog();
    CollectRest();
    AssignSharedIds();
  }
  if (m_isDamaged) return PDF::ELinearized::Failed;
  const bool isSuitable = m_isSuitable && !m_pages.empty() && GetSecurity().isUniform;
  return isSuitable ? PDF::ELinearized::Done : PDF::ELinearized::Unsuitable;
}

// Reading objects.

PDObjPtr PDLInput::ReadObject(int64_t number) {
  // An Info that CollectInfo has given a new number does not exist in the file, so it is built
  // from the value kept in m_infoValue.
  if (number == m_info && IsMissing(number)) {
    PDObjPtr info = NewObject(PDObjKind::Other, nullptr, number, 0);
    info->SetValue(m_infoValue->Copy());
    return info;
  }
  PDObjPtr object = ReadObjectValue(number);
  if (object && GetKind(number) == PageObject) InheritPageAttributes(*object);
  return object;
}

PDLInput::Record* PDLInput::Load(int64_t number) {
  // After the first damaged object nothing more is loaded, so the walk soon runs dry and Analyze
  // answers Failed. A missing object is no damage.
  if (IsMissing(number) || m_isDamaged) return nullptr;
  Record& record = m_records[number];
  if (record.isRead) return &record;
  const PDObjPtr object = ReadObject(number);
  m_isDamaged = !object;
  if (m_isDamaged) return nullptr;
  Describe(record, object->Value());
  object->GetValue()->ForEachNode([&](PDValue& node) { m_isSuitable &= !IsSignatureOfFile(node); });
  return &record;
}

void PDLInput::Describe(Record& record, const PDValue& value) {
  record.isRead = true;
  record.route = MakeRoute(value);
  record.hasType = value.At(PDSlot::Type) != nullptr;
  record.isAnnotation = value[PDSlot::Type].Is("/Annot");
  record.isPageLike = PDObj::GetKindOf(value) != PDObjKind::Other;
  // The kind must be set before an object is described, or the contents of a page would not be
  // marked. Contents may be one reference or an array of them, and both forms are handled here.
  if (record.kind != PageObject) return;
  const PDValue& contents = value[PDSlot::Contents];
  auto mark = [&](int64_t number) {
    if (!IsMissing(number) && GetKind(number) == OtherObject) m_records[number].kind = ContentStream;
  };
  mark(contents.GetReference());
  for (const PDValue& element : contents) mark(element.GetReference());
}

// A signature that was copied from another file leaves out some other bytes than its own, and is void already.
bool PDLInput::IsSignatureOfFile(const PDValue& value) {
  if (!value.At(PDSlot::Contents)) return false;
  const PDResolved range = Resolve(value["/ByteRange"]);
  if (range->GetCount() < 4) return false;
  // The signed parts leave out the signature's own hex string, from the end of the first part to
  // the start of the second. With [0 100 104 9] the byte at 100 must be "<" and the one at 103
  // ">".
  const int64_t begin = range->GetElement(1)->GetInteger(), end = range->GetElement(2)->GetInteger();
  return begin > 0 && end > begin && ReadAt(begin, 1) == "<" && ReadAt(end - 1, 1) == ">";
}

// The page tree.

bool PDLInput::StaysInNode(int slot) {
  return slot == PDSlot::Kids || slot == PDSlot::Parent || slot == PDSlot::Type || slot == PDSlot::Count;
}

void PDLInput::CollectPageTree(Numbers& pages) {
  m_isSuitable &= PDDescendKids(m_pagesRoot, [&](int64_t number, int64_t parent) -> std::vector<int64_t> {
    if (IsMissing(number)) return {};
    Record& record = m_records[number];
    // A page or node that was met before, or the catalog, which is already visited, cannot stand
    // here again. This also ends rings among the kids.
    if (record.kind != OtherObject || record.isVisited) {
      m_isSuitable = false;
      return {};
    }
    const PDObjPtr object = ReadObjectValue(number);
    m_isDamaged |= !object;
    if (!object || !object->Value().IsDictionary()) return {};
    record.parent = static_cast<int32_t>(parent);
    const PDObjKind kind = object->GetKind();
    // An object without a type counts as a node when it has kids. Any other dictionary is taken
    // for a page, even an empty one.
    if (kind == PDObjKind::Pages || (kind != PDObjKind::Page && object->Value().At(PDSlot::Kids)))
      return CollectNode(*object);
    record.kind = PageObject;
    pages.push_back(static_cast<int32_t>(number));
    return {};
  });
}

// Answers its kids.
std::vector<int64_t> PDLInput::CollectNode(PDObj& node) {
  const auto number = static_cast<int32_t>(node.GetNumber());
  PDValuePtr& inheritable = m_nodeEntries[number] = PDValue::NewDictionary();
  PDAttrDict& entries = *node.GetValue()->GetDict();
  // Taken out before the node is described, so that its route no longer leads to resources that
  // will be written with the pages. The copies are kept for GetInherited.
  entries.RemoveIf([&](int slot, PDValue& value) {
    if (!StaysInNode(slot)) inheritable->GetDict()->Set(entries.KeyAt(slot), value.Copy());
    return !StaysInNode(slot);
  });
  m_records[number].kind = PagesNode;
  Describe(m_records[number], node.Value());
  AddObject(number, false);

  const PDValue& kids = node.Value()[PDSlot::Kids];
  // The kids may be an array that is an object of its own; it then belongs to the page tree group
  // too.
  if (Load(kids.GetReference())) AddObject(static_cast<int32_t>(kids.GetReference()), false);
  const PDResolved list = Resolve(kids);
  m_isSuitable &= list->IsArray() || list->IsNone();
  // A kid that stands directly in the array has no number under which it could be listed as a
  // page.
  for (const PDValue& kid : *list) m_isSuitable &= !kid.IsDictionary();
  return GetKids(node.Value());
}

const PDValue& PDLInput::GetInherited(int64_t node) {
  if (const auto known = m_inherited.find(node); known != m_inherited.end()) return *known->second;
  PDValuePtr inherited = PDValue::NewDictionary();
  // Climbs from the node upwards and sets only what is not there yet, so the nearest node wins:
  // /Rotate 90 in the parent hides /Rotate 0 in the root. A node with a known result already holds
  // all from above it, so the climb ends there.
  PDClimbParents(node, [&](int64_t number) -> int64_t {
    const auto known = m_inherited.find(number);
    const PDAttrDict& entries = *(known != m_inherited.end() ? known->second : m_nodeEntries.at(number))->GetDict();
    for (const auto& [slot, value] : entries)
      if (!inherited->Lookup(entries.KeyAt(slot))) inherited->GetDict()->Set(entries.KeyAt(slot), value->Copy());
    return known != m_inherited.end() ? 0 : m_records.Get(number).parent;
  });
  return *(m_inherited[node] = std::move(inherited));
}

// By the way down to the page, which holds even where "Parent" is wrong.
void PDLInput::InheritPageAttributes(PDObj& page) {
  PDAttrDict* own = page.Value().GetDict();
  const PDAttrDict& inherited = *GetInherited(m_records.Get(page.GetNumber()).parent).GetDict();
  for (const auto& [slot, value] : inherited) {
    const std::string_view key = inherited.KeyAt(slot);
    // An entry that is null counts as absent and is replaced.
    if (own && (!own->Lookup(key) || own->Lookup(key)->Is("null"))) own->Set(key, value->Copy());
  }
}

// The walk.

void PDLInput::CollectCatalog() {
  // Marked before the page tree is read, so that the catalog is refused as a kid and never enters
  // a list.
  if (Record* catalog = Load(m_root)) catalog->isVisited = true;
  Numbers pages;
  CollectPageTree(pages);
  CollectInfo();
  for (int32_t page : pages) CollectPage(page);

  const PDAttrDict& catalog = *m_catalog->GetDict();
  for (const auto& [slot, value] : catalog) {
    const std::string_view key = catalog.KeyAt(slot);
    m_group = GetGroupOf(key);
    // The mode is only read here. Outlines that are shown at once move into the first page's
    // section. The entry for the pages is left out, as the tree has been sorted already.
    if (key == "/PageMode")
      m_showsOutlines = Resolve(*value)->Is("/UseOutlines");
    else if (slot != PDSlot::Pages)
      CollectValue(*value, m_group == Outlines);
  }
}

// One that stands in the trailer, or serves as something else too, becomes an object of its own.
void PDLInput::CollectInfo() {
  const bool isOwnObject = !IsMissing(m_info) && m_info != m_root && GetKind(m_info) == OtherObject;
  if (isOwnObject) {
    Load(m_info);
  } else {
    m_infoValue = Resolve(*m_infoValue)->Copy();
    // The new number lies just past those of the file, and the count grows with it so that later
    // loops reach it. Without a dictionary there is no Info.
    m_info = m_infoValue->IsDictionary() ? m_objectCount++ : 0;
    if (!m_info) return;
    // Were Info to point at a page tree node, its copy would otherwise still carry the type and
    // the links of that node.
    m_infoValue->GetDict()->RemoveIf([](int slot, PDValue&) { return StaysInNode(slot); });
    Describe(m_records[m_info], *m_infoValue);
  }
  m_records[m_info].isVisited = true;
}

void PDLInput::CollectPage(int32_t number) {
  // Comes first because AddObject takes the number of begun pages as the current page.
  m_pages.emplace_back();
  if (const Record* record = Load(number); record && AddObject(number, true)) Walk(record->route, false);
}

void PDLInput::CollectValue(const PDValue& value, bool chainsSiblings) {
  PDLRoute route = MakeRoute(value);
  if (value.IsReference() && !route.empty()) route[0].action = PDLStep::FollowFirst;  // hands the option on
  Walk(route, chainsSiblings);
}

void PDLInput::Walk(const PDLRoute& route, bool chainsSiblings) {
  m_frames.push_back({route.data(), route.data() + route.size(), false, chainsSiblings});
  while (!m_frames.empty() || m_deferred) {
    if (m_frames.empty()) m_frames.push_back(*std::exchange(m_deferred, std::nullopt));
    // A copy, since the frame is popped before its sibling is followed. A long chain of siblings
    // thus leaves the stack flat, and an item's descendants are listed before its next sibling.
    if (const Frame frame = m_frames.back(); frame.step == frame.end) {
      m_frames.pop_back();
      CollectReference(frame.sibling, false, true);
    } else {
      TakeStep();
    }
  }
}

void PDLInput::TakeStep() {
  Frame& frame = m_frames.back();
  const PDLStep& step = *frame.step;
  // A deferred part runs before the first step that is no reference. The step itself is not passed
  // yet and is taken when that part is done.
  if (!step.IsReference() && m_deferred) return m_frames.push_back(*std::exchange(m_deferred, std::nullopt));
  // Must move on before anything is followed, as a push may relocate the frames and leave this
  // reference dangling.
  ++frame.step;
  const bool inAnnotation = frame.inAnnotation && !step.inResources;
  if (step.action == PDLStep::Defer) {
    // A Defer whose number is 3 sets the next three steps aside and lets the frame go on with the
    // fourth.
    m_deferred = {frame.step, frame.step + step.number, frame.inAnnotation, false};
    frame.step += step.number;
  } else if (step.action == PDLStep::FollowNext && frame.chainsSiblings) {
    frame.sibling = step.number;
  } else if (step.action < PDLStep::Note && !(step.action == PDLStep::FollowP && inAnnotation) &&
             !(step.leavesStructure && m_group == Structure)) {
    CollectReference(step.number, inAnnotation, step.action == PDLStep::FollowFirst && frame.chainsSiblings);
  }
}

void PDLInput::CollectReference(int32_t number, bool inAnnotation, bool chainsSiblings) {
  // Links and destinations end at a page, or they would draw its objects into the list of another.
  if (GetKind(number) == PageObject) return;
  const Record* record = Load(number);
  if (!record || record->isPageLike || !AddObject(number, m_group == PageTree)) return;
  const PDLRoute& route = record->route;
  // A type settles whether this is an annotation; an object without one takes over the state of
  // what refers to it.
  if (record->hasType) inAnnotation = record->isAnnotation;
  m_frames.push_back({route.data(), route.data() + route.size(), inAnnotation, chainsSiblings});
}

// True when the object is new to the current page or to the document, so that its references must be followed.
bool PDLInput::AddObject(int32_t number, bool forPage) {
  Record& record = m_records[number];
  const auto page = static_cast<int32_t>(m_pages.size());
  if (record.isVisited || (forPage && record.page == page)) return false;
  const bool wasOnPage = record.page != 0;
  // Font 9 on pages 2 and 3 enters the shared list when page 3 meets it, and a fourth page would
  // not add it again. Font 8 on pages 1 and 2 never does, as it stays with the first page.
  if (wasOnPage && !record.isShared && !record.isOnFirstPage) {
    m_shared.push_back(number);
    record.isShared = true;
  }
  if (!forPage) {
    record.isVisited = true;
    // An object that a page already uses joins no group, and its references were followed with
    // that page.
    if (!wasOnPage) m_groups[m_group].push_back(number);
    return !wasOnPage;
  }
  record.isShared = wasOnPage;
  record.isOnFirstPage |= page == 1;
  record.page = page;
  m_pages.back().push_back(number);
  return true;
}

// The walk passes some references by. What only those lead to must be written all the same.
void PDLInput::CollectRest() {
  m_group = Rest;
  auto collectFrom = [&](int64_t number) {
    for (const PDLStep& step : m_records.Get(number).route) {
      const Record& target = m_records.Get(step.number);
      if (step.IsReference() && !target.isVisited && !target.page && Load(step.number)) AddObject(step.number, false);
    }
  };
  // The first loop covers what has a place by now, including these. The second works through the
  // list as a queue while collectFrom still appends to it.
  size_t done = m_groups[Rest].size();
  for (int64_t number = 1; number < m_objectCount; ++number)
    if (m_records.Get(number).isVisited || m_records.Get(number).page) collectFrom(number);
  while (done < m_groups[Rest].size()) collectFrom(m_groups[Rest][done++]);
}

PDLInput::Numbers PDLInput::GetFirstPageSection() const {
  Numbers numbers = m_pages.empty() ? Numbers() : m_pages[0];
  if (m_showsOutlines) numbers.insert(numbers.end(), m_groups[Outlines].begin(), m_groups[Outlines].end());
  return numbers;
}

void PDLInput::AssignSharedIds() {
  m_sharedOrder = GetFirstPageSection();
  m_sharedOrder.insert(m_sharedOrder.end(), m_shared.begin(), m_shared.end());
  // The identifier is the index in the order, so page 1 itself has 0.
  for (int32_t id = 0; int32_t number : m_sharedOrder) m_records[number].sharedId = id++;
}

void PDLInput::AppendSharedObjects(int64_t page, Numbers& numbers) const {
  if (page > 1)
    std::ranges::copy_if(GetPageList(page), std::back_inserter(numbers), [&](int n) { return IsShared(n); });
}

void PDLInput::AppendSharedIds(Group group, Numbers& ids) const {
  // Gives one identifier for each object, in group order; FillExtendedGenericTable writes their
  // number as a count.
  for (int32_t number : m_groups[group]) ids.push_back(GetSharedId(number));
}
