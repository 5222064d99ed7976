// What a PDFInput has given to its output, and the copying of single pages.
#include "linearizer/pages/copy_obj.h"
#include "linearizer/pages/pdf_output.h"

int PDFInput::UseOutput(PDFile& output) {
  m_output = &output;
  if (m_outputSerial == output.GetSerial()) return m_section;
  m_outputSerial = output.GetSerial();
  m_copied.Clear();
  m_written.clear();
  m_outputPageList.clear();
  m_outputIndexes.clear();
  return m_section = output.NewSection();
}

void PDFInput::DetachOutput() {
  if (auto* output = dynamic_cast<PDFOutput*>(m_output); output && output->GetSerial() == m_outputSerial)
    output->FreeInputSection(this);
  m_output = nullptr;
  m_outputSerial = 0;
}

bool PDFInput::NeedsCopy(int64_t number) const {
  return number > 0 && number < GetObjectCount() && !m_copied.Get(number);
}

void PDFInput::SetCopied(int64_t number, bool isCopied) {
  if (number > 0 && number < GetObjectCount()) m_copied[number] = isCopied;
}

// A number that is only promised, to a link or an annotation, must stay.
void PDFInput::ForgetWritten(int64_t number) {
  if (!m_output) return;
  const int section = UseOutput(*m_output);
  if (WasWritten(number) && m_output->IsWritten(number, section)) m_output->ClearMapEntry(number, section);
}

void PDFInput::ForgetCopy(int64_t number) {
  if (!m_copied.Get(number)) return;
  SetCopied(number, false);
  if (m_output) m_output->ClearMapEntry(number, UseOutput(*m_output));
}

// Objects on hold.

void PDFInput::HoldChanged(int64_t number) {
  const PDPage* object = GetObj(number);
  if (!object) return;
  if (!object->IsInPageTree()) ForgetCopy(number);
  if (number < m_objectCount) m_onHold.insert(number);
}

bool PDFInput::WriteHeldObjects(bool followParents) { return WriteHeld(followParents, true); }

bool PDFInput::WriteHeld(bool followParents, bool drops) {
  if (!m_output) return true;
  const int section = UseOutput(*m_output);
  auto* document = dynamic_cast<PDFOutput*>(m_output);
  std::vector<int64_t> finished, plain;
  bool hasAll = true;
  for (int64_t number : m_onHold) {
    PDPage* held = GetObj(number);
    if (held && held->IsInPageTree()) continue;  // pages and nodes are written in their turn
    finished.push_back(number);
    if (!held || !NeedsCopy(number)) {
      PDTrace::Printf("should not have copied obj on hold\n");
      continue;
    }
    const PDPagePtr object = held->Clone();
    SetCopied(number, true);
    m_written.insert(number);
    hasAll &= object->Write(*m_output, section);
    if (document && document->FindStoredField(*object, *this))
      object->RemoveEntry(PDSlot::Kids);
    else
      plain.push_back(number);
    hasAll &= PDCopyObjNoParent(*this, *m_output, false, followParents).CopyFrom(*object);
  }
  for (int64_t number : finished) m_onHold.erase(number);
  if (drops) {
    for (int64_t number : finished) ReleaseOne(number);
    for (int64_t number : plain) ForgetCopy(number);
  }
  return hasAll;
}

// Pages.

bool PDFInput::BeginCopy(PDFile& output, int64_t first, int64_t last) {
  SetError(0);
  if (GetMode() != Reading || !m_root || output.GetMode() != Writing) return Fail(WrongState);
  if (HasEncryptEntry() && !IsEncrypting()) return Fail(InputUnreadable);
  UseOutput(output);
  m_firstPage = std::max<int64_t>(first, 1);
  m_lastPage = last;
  return true;
}

// The page is a copy of the input's, and has just been counted by the output.
bool PDFInput::WritePage(PDPage& page, int64_t parent, bool useCache) {
  const int64_t number = page.GetNumber(), index = m_output->GetPageCounter() - 1;
  page.Value().GetDict()->SetValue(PDSlot::Parent, PDValue::NewReference(parent));
  SetCopied(number, true);
  m_onHold.erase(number);
  m_written.insert(number);
  m_outputPageList.Append(index);
  m_outputIndexes.emplace(number, index);
  return page.Write(*m_output, m_section) && PDCopyObj(page, useCache).CopyFrom(page);
}

bool PDFInput::CopySinglePage(PDPage& page) {
  ForgetWritten(page.GetNumber());
  page.PushDownInherited();
  if (!AcceptPage(page)) return true;
  const PDPagePtr copy = page.Clone();
  return WritePage(*copy, m_output->AddPage(page.GetNumber(), m_section), true);
}

bool PDFInput::InsertPages(PDFile& output, int64_t first, int64_t last) {
  if (!BeginCopy(output, first, last) || first < 1 || (last != ToTheEnd && first > last)) return false;
  const int64_t pagesBefore = output.GetPageCounter();
  std::vector<int64_t> numbers;
  bool hasAll = true;
  for (int64_t index = first - 1; hasAll && (last == ToTheEnd || index < last); ++index) {
    SetError(0);
    PDPage* page = GetPage(index);
    hasAll = !GetError();
    if (!page) break;
    numbers.push_back(page->GetNumber());
    hasAll &= CopySinglePage(*page->shared_from_this());
  }
  hasAll &= WriteHeld(false, false);
  // Only now, so that these pages can link back to each other.
  if (m_forgetsCopiedPages)
    for (int64_t number : numbers) ForgetWritten(number);
  return hasAll && output.GetPageCounter() > pagesBefore;
}

bool PDFInput::ExtractPages(PDFile& output, int64_t first, int64_t last) {
  if (!BeginCopy(output, first, last)) return false;
  const PDPagePtr root = BorrowObj(m_pagesRoot);
  const bool hasAll = root ? CopySubtree(root, 1) : Fail(ObjectUnreadable);
  return WriteHeldObjects(last == ToTheEnd || last == GetPageCount()) && hasAll;
}

bool PDFInput::CopySubtree(const PDPagePtr& node, int64_t position) {
  if (!node->Value().IsDictionary()) return Fail(ObjectUnreadable);
  SettleTreeKind(*node);
  if (position + node->GetPagesBelow() <= m_firstPage || position > m_lastPage) return true;
  if (node->IsPage()) {
    if (const PDObjRef contents(this, node->Value()[PDSlot::Contents]); contents.GetObject() && contents->IsArray())
      node->Value().GetDict()->SetValue(PDSlot::Contents, contents->Copy());
    m_currentPage = node;
    m_currentIndex = -1;
    const bool isCopied = CopySinglePage(*node);
    m_currentPage = nullptr;
    return isCopied;
  }
  const PDDescent::Level level(m_descent, node->GetNumber());
  if (!level || !Resolve(node->Value().At(PDSlot::Kids)).IsArray()) return Fail(BadPageTree);
  for (int64_t number : GetKidNumbers(node->Value())) {
    if (position > m_lastPage) break;
    const PDPagePtr kid = BorrowObj(number);
    if (!kid) return Fail(ObjectUnreadable);
    kid->SetParent(node.get());
    if (!CopySubtree(kid, position)) return false;
    position += kid->GetPagesBelow();
  }
  return true;
}

// The default resources of the form.

bool PDFInput::CopyFormResources(PDFOutput& output, std::string_view fontName) {
  const int section = UseOutput(output);
  const PDValue& resources = Resolve(Resolve(GetAcroForm()).Lookup("/DR"));
  const PDValue* encoding = Follow(resources.Lookup("/Encoding"));
  if (encoding && encoding->IsDictionary() && !output.GetFormFontEncoding()) {
    const int64_t number = AddNewObject(encoding->Copy())->GetNumber();
    if (!PDCopyObj(*this, output, false).CopyFrom(*PDValue::NewReference(number))) return false;
    output.SetFormFontEncoding(output.MapObjectNumber(number, section));
  }
  const PDObjRef fonts(this, resources[PDSlot::Font]);
  if (!fonts->IsDictionary()) return true;
  for (const auto& [slot, font] : *fonts->GetDict()) {
    const std::string_view name = fonts->GetDict()->KeyAt(slot);
    if ((!fontName.empty() && name != fontName) || output.HasFormFont(name)) continue;
    const int64_t number = font->IsDictionary() ? AddNewObject(font->Copy())->GetNumber() : font->GetReference();
    if (!PDCopyObj(*this, output, false).CopyFrom(*PDValue::NewReference(number))) return false;
    if (m_copied.Get(number) || IsOnHold(number)) output.AddFormFont(name, output.MapObjectNumber(number, section));
  }
  return true;
}
