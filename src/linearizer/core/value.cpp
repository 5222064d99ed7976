#include "linearizer/core/value.h"

#include <utility>

#include "linearizer/core/file.h"
#include "linearizer/core/trace.h"

PDValue::PDValue(PDString text)
    : m_kind(text.starts_with('(') ? PDKind::String : PDKind::Token), m_text(std::move(text)) {}

PDValue& PDValue::operator=(PDValue&& other) {
  // The other value may be a part of this one.
  const PDValuePtr oldElements = std::exchange(m_first, std::move(other.m_first));
  const auto oldEntries = std::exchange(m_dict, std::move(other.m_dict));
  m_kind = std::exchange(other.m_kind, PDKind::None);
  m_number = std::exchange(other.m_number, 0);
  m_last = std::exchange(other.m_last, nullptr);
  m_text = std::move(other.m_text);
  m_data = std::move(other.m_data);
  return *this;
}

// A loop, since a chain may be longer than the stack is deep.
PDValue::~PDValue() {
  while (m_next) m_next = std::move(m_next->m_next);
}

PDValuePtr PDValue::New(int64_t number, PDKind kind) {
  auto value = std::make_unique<PDValue>();
  value->InitNumber(number, kind);
  return value;
}

PDValuePtr PDValue::NewString(std::string_view bytes, PDStringForm form) {
  return std::make_unique<PDValue>(PDKind::String, EncodeString(bytes, form));
}

PDValuePtr PDValue::Copy() const {
  PDValuePtr copy = New(m_number, m_kind);
  copy->m_text = m_text;
  copy->CopyData(*this);
  for (const PDValue& element : *this) copy->AppendEl(element.Copy());
  if (m_dict)
    for (const auto& [slot, value] : *m_dict) copy->m_dict->Set(m_dict->KeyAt(slot), value->Copy());
  return copy;
}

const PDValue& PDValue::OrNone(const PDValue* value) {
  static const PDValue none;
  return value ? *value : none;
}

int64_t PDValue::GetInteger() const { return m_kind == PDKind::Token ? ParseInteger(m_text) : m_number; }

float PDValue::GetReal() const { return static_cast<float>(IsInteger() ? m_number : ParseReal(m_text)); }

void PDValue::FreeContents() {
  if (!IsNone()) *this = PDValue();
}

void PDValue::InitNumber(int64_t number, PDKind kind) {
  FreeContents();
  m_kind = kind;
  m_number = IsArray() ? 0 : number;
  if (IsDictionary()) m_dict = std::make_unique<PDAttrDict>();
}

void PDValue::SetIntegerText(std::string_view text, PDKind kind) {
  const int64_t number = ParseInteger(text);
  if (kind == PDKind::Integer && (number == INT64_MAX || number == -INT64_MAX))
    *this = PDValue(PDKind::Token, text);
  else
    InitNumber(number, kind);
}

void PDValue::SetNameOrString(PDString text) {
  const PDKind kind = text.starts_with('/') ? PDKind::Token : PDKind::String;
  *this = PDValue(kind, std::move(text));
}

// Arrays.

PDValue* PDValue::GetElement(int64_t index) const {
  for (PDValue& element : *this)
    if (index-- == 0) return &element;
  return nullptr;
}

void PDValue::SetFirstEl(PDValuePtr chain) {
  TakeElements();
  AppendEl(std::move(chain));
}

void PDValue::AppendEl(PDValuePtr chain) {
  if (!IsArray()) return PDTrace::Printf("element assignment to non-array\n");
  PDValuePtr& link = m_last ? m_last->m_next : m_first;
  link = std::move(chain);
  for (PDValue* element = link.get(); element; element = element->Next()) {
    m_last = element;
    ++m_number;
  }
}

PDValuePtr PDValue::TakeElements() {
  if (IsArray()) m_number = 0;
  m_last = nullptr;
  return std::move(m_first);
}

bool PDValue::DeleteRef(int64_t number) {
  PDValue* before = nullptr;
  for (PDValuePtr* link = &m_first; *link; before = link->get(), link = &before->m_next) {
    if (!(*link)->IsReference() || (*link)->m_number != number) continue;
    *link = std::move((*link)->m_next);
    if (!*link) m_last = before;
    --m_number;
    return true;
  }
  return false;
}

void PDValue::RemoveElementsIf(const std::function<bool(PDValue&)>& isRefused) {
  PDValue* last = nullptr;
  for (PDValuePtr* link = &m_first; *link;) {
    if (isRefused(**link)) {
      *link = std::move((*link)->m_next);
      --m_number;
    } else {
      last = link->get();
      link = &last->m_next;
    }
  }
  m_last = last;
}

// Streams.

PDString PDValue::TakeData() { return m_data ? std::move(*std::exchange(m_data, nullptr)) : PDString(); }

void PDValue::SetData(PDString bytes) {
  if (!m_dict) return PDTrace::Printf("PDValue::AssignStream: not a dictionary\n");
  m_dict->SetValue(PDSlot::Length, NewInteger(bytes.GetLength()));
  m_data = std::make_unique<PDString>(std::move(bytes));
}

void PDValue::AssignStream(PDString bytes, std::string_view filter) {
  SetData(std::move(bytes));
  if (!m_dict) return;
  if (filter.empty())
    m_dict->RemoveAt(PDSlot::Filter);
  else
    m_dict->SetValue(PDSlot::Filter, NewText(filter));
}

void PDValue::CopyData(const PDValue& source) {
  m_data = source.m_data ? std::make_unique<PDString>(*source.m_data) : nullptr;
}

bool PDValue::WriteData(PDFile* file) const { return file && m_data && file->Write(m_data->data(), m_data->size()); }

// Trees.

void PDValue::ForEachNode(const std::function<void(PDValue&)>& visit) {
  visit(*this);
  for (PDValue& element : *this) element.ForEachNode(visit);
  if (m_dict)
    for (const auto& entry : *m_dict) entry.value->ForEachNode(visit);
}

void PDValue::RenumberReferences(PDFile& output, int section) {
  ForEachNode([&](PDValue& node) {
    if (node.IsReference()) node.m_number = output.MapObjectNumber(node.m_number, section);
  });
}
