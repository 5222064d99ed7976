// The objects and pages of a PDFInput.
#include "linearizer/pages/pdf_input.h"

#include <algorithm>

namespace {

// Collects what a value refers to, but for its parent and the page that it links to.
class PDReleaseObj final : public PDAttrScan {
public:
  bool OnReference(int slot, PDValue& reference) override {
    const int64_t number = reference.GetReference();
    if (slot != PDSlot::Dest && slot != PDSlot::Parent && m_seen.insert(number).second) m_waiting.push_back(number);
    return true;
  }

  bool TakeNext(int64_t& number) {
    if (m_waiting.empty()) return false;
    number = m_waiting.back();
    m_waiting.pop_back();
    return true;
  }

private:
  std::unordered_set<int64_t> m_seen;
  std::vector<int64_t> m_waiting;
};

}  // namespace

PDFInput::PDFInput(PDFile* output) : m_output(output) { m_scratch = std::make_unique<PDPage>(this, nullptr, nullptr); }

PDFInput::~PDFInput() = default;

PDFInput* PDFInput::From(PDFile* file) {
  return file && file->GetFileKind() >= 2 ? static_cast<PDFInput*>(file) : nullptr;
}

void PDFInput::PrepareClose(Mode mode) {
  PDFile::PrepareClose(mode);
  ReleasePageObjects();
  m_cache = {};
  m_newObjects.clear();
  m_onHold.clear();
  m_written.clear();
  m_copied.Clear();
  m_hasLostObjects = false;
  m_outputSerial = 0;
}

// Objects.

PDPagePtr PDFInput::FindLoaded(int64_t number) const {
  if (number >= m_objectCount) return number < GetObjectCount() ? m_newObjects[number - m_objectCount] : nullptr;
  if (PDPagePtr cached = m_cache.Find(number)) return cached;
  return m_currentPage && m_currentPage->GetNumber() == number ? m_currentPage : nullptr;
}

PDPagePtr PDFInput::ReadObj(int64_t number) {
  return std::unique_ptr<PDPage>(static_cast<PDPage*>(ReadObjectValue(number).release()));
}

PDPagePtr PDFInput::BorrowObj(int64_t number) {
  const PDPagePtr loaded = FindLoaded(number);
  return loaded ? loaded : ReadObj(number);
}

PDPage* PDFInput::GetObj(int64_t number) {
  const PDPagePtr object = BorrowObj(number);
  if (object && number < m_objectCount) {
    m_cache.Store(object);
    m_cache.CountUse(number);
  }
  return object.get();
}

PDValue* PDFInput::Follow(PDValue* value) {
  if (!value || !value->IsReference()) return value;
  const PDPage* object = GetObj(value->GetReference());
  return object ? object->GetValue() : nullptr;
}

const PDValue& PDFInput::Resolve(const PDValue* value) { return PDValue::OrNone(Follow(const_cast<PDValue*>(value))); }

PDPage* PDFInput::AddNewObject(PDValuePtr value) {
  const int64_t number = GetObjectCount();
  m_newObjects.Append(std::make_shared<PDPage>(this, nullptr, std::move(value)));
  m_newObjects.back()->SetNumber(number);
  ForgetCopy(number);  // of a purged object with this number
  return m_newObjects.back().get();
}

void PDFInput::ReleaseOne(int64_t number) {
  if (!IsOnHold(number) && !(m_currentPage && m_currentPage->GetNumber() == number)) m_cache.Remove(number);
}

void PDFInput::ReleaseObj(PDPage*& object, bool scan) {
  if (!object) return;
  const int64_t own = object->GetNumber();
  const PDPagePtr cached = m_cache.Find(own);
  if (cached && cached.get() != object) PDTrace::Printf("PDFInput::ReleaseObj - wrong object\n");
  PDReleaseObj references;
  if (scan) references.Scan(object->GetValue());
  for (int64_t number; references.TakeNext(number);) {
    if (const PDPage* loaded = FindObj(number); loaded && !loaded->IsInPageTree()) references.Scan(loaded->GetValue());
    ReleaseOne(number);
  }
  ReleaseOne(own);
  if (cached.get() == object && !m_cache.Find(own)) object = nullptr;
}

int64_t PDFInput::PurgeCache(bool keepHot) {
  std::unordered_set<int64_t> needed(m_onHold.begin(), m_onHold.end());
  if (keepHot) needed.insert(m_pagesRoot);
  if (m_currentPage)
    m_currentPage->FindUpward([&](PDPage& node) {
      needed.insert(node.GetNumber());
      return false;
    });
  if (!keepHot) {
    m_newObjects.clear();
    if (m_namesDests >= m_objectCount) m_namesDests = -1;
  }
  return m_cache.Purge(keepHot, [&](int64_t number) { return needed.contains(number); });
}

void PDFInput::ReleasePageObjects() {
  m_cache.RemovePageTree();
  m_currentPage = nullptr;
  m_cursor.Reset();
}

// Pages.

int64_t PDFInput::GetPageCount() {
  if (GetMode() != Reading) return -1;
  const PDPage* root = GetObj(m_pagesRoot);
  return root ? PDObjRef(this, root->Value()[PDSlot::Count])->GetInteger() : 0;
}

int64_t PDFInput::GetPageObjectNumber(int64_t index) {
  const int earlier = GetError();
  if (const int64_t listed = PDFile::GetPageObjectNumber(index)) return listed;
  const PDPage* page = GetPage(index);
  if (page) SetError(earlier);
  return page ? page->GetNumber() : 0;
}

PDPage* PDFInput::GetPage(int64_t index) {
  if (GetMode() != Reading || !m_root) {
    SetError(WrongState);
    return nullptr;
  }
  if (m_currentPage && index >= 0 && index == m_currentIndex) return m_currentPage.get();
  PDPage* page = m_cursor.MoveTo(index);
  if (page) {
    m_currentPage = page->shared_from_this();
    m_currentIndex = index;
  }
  return page;
}

PDPage* PDFInput::GetNextPage(PDPage& page) {
  PDPage* next = nullptr;
  auto findFirstPage = [&](int64_t number, int64_t parent) -> std::vector<int64_t> {
    PDPage* object = next ? nullptr : GetObj(number);
    if (!object) return {};
    SettleTreeKind(*object);
    if (parent) object->SetParent(GetObj(parent));
    if (object->IsPage()) next = object;
    return GetKidNumbers(object->Value());
  };
  page.FindUpward([&](PDPage& child) {
    const PDPage* parent = child.GetParent();
    const std::vector<int64_t> kids = parent ? GetKidNumbers(parent->Value()) : std::vector<int64_t>();
    auto kid = std::ranges::find(kids, child.GetNumber());
    if (kid == kids.end()) return true;
    while (!next && ++kid != kids.end()) PDDescendKids(*kid, findFirstPage);
    return next != nullptr;
  });
  return next;
}

PDValue* PDFInput::FindInherited(const PDAttrDict& dictionary, std::string_view key) {
  if (PDValue* own = dictionary.Lookup(key)) return own;
  PDPage* parent = GetObj(PDValue::OrNone(dictionary.At(PDSlot::Parent)).GetReference());
  const PDPage* holder = parent ? parent->FindUpward([&](PDPage& node) { return node.Value().Lookup(key); }) : nullptr;
  return holder ? holder->Value().Lookup(key) : nullptr;
}

std::vector<int64_t> PDFInput::GetKidNumbers(const PDValue& node) {
  std::vector<int64_t> numbers;
  for (const PDValue& kid : Resolve(node.At(PDSlot::Kids))) numbers.push_back(kid.GetReference());
  return numbers;
}

void PDFInput::SettleTreeKind(PDPage& kid) {
  if (kid.Value().At(PDSlot::Kids) && !kid.IsPage())
    kid.SetKind(PDObjKind::Pages);
  else if (kid.Value().IsDictionary() && kid.GetKind() != PDObjKind::Pages)
    kid.SetKind(PDObjKind::Page);
}
