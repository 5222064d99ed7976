/*
 * Stores the children of arrays, structures and qualifiers and keeps three things in step: the
 * reference a container holds, the child's parent context, and the key or index the child
 * remembers. A child that leaves a container gets the root as its parent again, since it may live
 * longer than the container. Reports climb along these parents, and each node on the way uses the
 * remembered place to put its step in front of the error's path. Field keys are URIs interned in
 * the root's pool, so they are compared as pointers.
 */
#include "meta/xmp/node.h"

#include <algorithm>

#include "bse/text/date.h"
#include "meta/xmp/meta.h"

namespace XMP {

CNode::CNode(CMeta* meta) : CNode(meta, meta) {}
CNode::~CNode() = default;

CUri* CNode::GetValueAsUri() const { return m_meta->GetUri(GetValue()); }
bool CNode::GetValueAsDate(BSE::CDate& date) const { return GetValue() && date.Parse(GetValue(), BSE::eDateFormatXMP); }

std::vector<SField> CNode::GetQualifiers() const {
  return m_qualifiers ? m_qualifiers->GetFields() : std::vector<SField>();
}

CNode* CNode::GetQualifier(CUri* ns, CTextRef name) const {
  return m_qualifiers ? m_qualifiers->GetProperty(ns, name) : nullptr;
}

CNode* CNode::SetQualifier(CUri* ns, CTextRef name, CNode* value) {
  // The structure for qualifiers exists only while there are some. This node becomes its parent,
  // so that reports from a qualifier pass through here.
  if (!m_qualifiers) {
    m_qualifiers = m_meta->CreateStructure();
    m_qualifiers->SetParentContext(this);
  }
  CNode* stored = m_qualifiers->SetProperty(ns, name, value);
  // A refused name or a null value can leave the new structure empty. Dropping it keeps
  // HasQualifiers true only where there is a qualifier.
  if (m_qualifiers->IsEmpty()) m_qualifiers = nullptr;
  return stored;
}

CNodePtr CNode::RemoveQualifier(CUri* ns, CTextRef name) {
  if (!m_qualifiers) return nullptr;
  CNodePtr removed = m_qualifiers->RemoveProperty(ns, name);
  if (m_qualifiers->IsEmpty()) m_qualifiers = nullptr;
  return removed;
}

int CNode::GetFirstQualifierPosition() const { return m_qualifiers ? m_qualifiers->GetStartPosition() : -1; }
int CNode::GetEndQualifierPosition() const { return m_qualifiers ? m_qualifiers->GetEndPosition() : -1; }
int CNode::GetNextQualifierPosition(int position) const {
  return m_qualifiers ? m_qualifiers->GetNextPosition(position) : -1;
}

CNode* CNode::GetQualifierAt(int position) const { return m_qualifiers ? m_qualifiers->GetAt(position) : nullptr; }
CUri* CNode::GetQualifierKeyAt(int position) const { return m_qualifiers ? m_qualifiers->GetKeyAt(position) : nullptr; }

CUri* CNode::GetQualifierNamespaceAt(int position) const {
  return m_qualifiers ? m_qualifiers->GetNamespaceAt(position) : nullptr;
}

CTextRef CNode::GetQualifierNameAt(int position) const {
  return m_qualifiers ? m_qualifiers->GetNameAt(position) : nullptr;
}

// "ChildPtr" is the node that the error has just come from.
void CNode::OnReport(BSE::IError* reported) {
  auto* error = dynamic_cast<BSE::CContextError*>(reported);
  if (!error) return;
  // Builds the path from the inside out. For an item of dc:title the array writes *[0], then the
  // root puts dc:title and a slash before it. The structure of qualifiers adds its step like any
  // other, and its owner only puts @ before that, as in @xmpidq:Scheme.
  if (const auto* child = static_cast<const CNode*>(error->GetProperties().FindPointer("ChildPtr"))) {
    const BSE::CErrorProperty* below = error->GetProperties().Find("XmpPath");
    const bool isQualifier = child == m_qualifiers;
    std::u16string path = isQualifier ? (below ? u"@" : u"") : GetStepTo(child);
    if (!path.empty()) {
      if (below) path.append(isQualifier ? u"" : u"/").append(CTextRef(below->GetText()).GetView());
      error->ReplaceProperty("XmpPath", CTextRef(path));
    }
  }
  error->RemoveProperty("ChildPtr");
  // The next node up needs to know which child the error came from. The root sets nothing, so the
  // pointer does not leave the tree.
  if (this != m_meta) error->SetProperty("ChildPtr", static_cast<const void*>(this));
}

CNode* CArray::GetFirst() const {
  const auto first = std::ranges::find_if(m_items, &CNodePtr::Get);
  return first != m_items.end() ? first->Get() : nullptr;
}

void CArray::SetAt(size_t index, CNode* item) {
  // Takes a reference first, so the item survives even if the slot's old value held the only other
  // one.
  CNodePtr held = item;
  if (index >= m_items.size()) m_items.resize(index + 1);
  // Must precede the new parent below: when the same item is stored again, it ends up with this
  // array as its parent and not the root.
  if (m_items[index]) m_items[index]->SetParentContext(m_meta);
  m_items[index] = std::move(held);
  if (!item) return;
  item->SetParentContext(this);
  item->m_index = index;
}

void CArray::InsertAt(size_t index, CNode* item) {
  // Opens an empty slot, so that SetAt replaces nothing. Inserting x at 1 into a, b gives a, x, b,
  // and the loop then moves the index of b from 1 to 2. At or past the end SetAt grows the array
  // itself.
  if (index < m_items.size()) m_items.emplace(m_items.begin() + index);
  SetAt(index, item);
  while (++index < m_items.size())
    if (m_items[index]) m_items[index]->m_index = index;
}

void CArray::SetSize(size_t size) {
  for (size_t i = size; i < m_items.size(); ++i) SetAt(i, nullptr);  // an item may outlive the array
  m_items.resize(size);
}

CLiteral* CArray::FindByLanguage(CTextRef language) const {
  // A null item fails the cast and is passed over.
  for (CNode* item : m_items)
    if (auto* literal = dynamic_cast<CLiteral*>(item); literal && literal->GetLanguage() == language) return literal;
  return nullptr;
}

std::u16string CArray::GetStepTo(const CNode* child) const {
  // The remembered index counts only if the child is really there; otherwise the step is empty and
  // the path stays as it was.
  return GetAt(child->m_index) == child ? u"*[" + XML::ToDecimal(child->m_index) + u']' : u"";
}

CUri* CStructure::MakeKey(CUri* ns, CTextRef name) const {
  // Interning first lets a namespace from any pool lead to the same key pointer.
  RDF::CUriNamespacePool* names = m_meta->GetNamespacePool();
  return names->MakeProperty(names->Intern(ns), name);
}

std::vector<SField> CStructure::GetFields() const {
  const RDF::CUriNamespacePool* names = m_meta->GetNamespacePool();
  std::vector<SField> fields;
  fields.reserve(m_fields.GetCount());
  for (auto [key, value] : m_fields) fields.push_back({key, names->GetNamespace(key), names->GetLocalName(key), value});
  return fields;
}

CUri* CStructure::FindKey(const CNode* value) const {
  // Tries the key under which the value was last stored, and searches all fields only if another
  // value, or none, is found there.
  if (value && GetPropertyByKey(value->m_key) == value) return value->m_key;
  return GetKeyAt(FindPosition(value));
}

CUri* CStructure::GetNamespaceAt(int position) const {
  return m_meta->GetNamespacePool()->GetNamespace(GetKeyAt(position));
}

CTextRef CStructure::GetNameAt(int position) const {
  return m_meta->GetNamespacePool()->GetLocalName(GetKeyAt(position));
}

int CStructure::FindPosition(const CNode* value) const {
  for (int i = GetStartPosition(); i != GetEndPosition(); i = GetNextPosition(i))
    if (m_fields.GetValueAt(i) == value) return i;
  return -1;
}

CNode* CStructure::SetProperty(CUri* ns, CTextRef name, CNode* value) {
  // New nodes come without a reference. This one frees a value that is refused and has no other
  // owner.
  const CNodePtr held = value;
  CUri* key = MakeKey(ns, name);
  if (!key || !value) return nullptr;
  ns = m_meta->GetNamespacePool()->GetNamespace(key);
  // Has to run before the field is stored, while IsEmpty still tells whether it is the first. Once
  // two namespaces have met, the result stays null until the structure is empty again or
  // SetCommonNamespace is called.
  m_commonNamespace = IsEmpty() || ns == m_commonNamespace ? ns : nullptr;
  // The old value is released from this parent before the new one is attached, so storing the same
  // value again leaves it attached.
  if (CNode* old = GetPropertyByKey(key)) old->SetParentContext(m_meta);
  value->SetParentContext(this);
  value->m_key = key;
  return m_fields.SetAt(key, value);
}

bool CStructure::SetLiteralProperty(CUri* ns, CTextRef name, CTextRef text) {
  return SetProperty(ns, name, m_meta->CreateLiteral(text));
}

bool CStructure::SetArrayProperty(CUri* ns, CTextRef name, EArrayKind kind, CTextRef text, CTextRef language) {
  const BSE::CObjectPtr<CArray> array = m_meta->CreateArray(kind);
  array->Append(m_meta->CreateLiteral(text, language));
  return SetProperty(ns, name, array);
}

CNodePtr CStructure::RemovePropertyByKey(CUri* key) {
  CNodePtr removed = m_fields.RemoveKey(key);
  if (removed) removed->SetParentContext(m_meta);
  return removed;
}

void CStructure::RemoveNamespace(CUri* ns) {
  ns = m_meta->GetNamespacePool()->Intern(ns);
  // GetFields returns a copy of the list, so removing fields does not disturb the loop.
  for (const SField& field : GetFields())
    if (field.ns == ns) RemovePropertyByKey(field.key);
}

void CStructure::SetCommonNamespace(CUri* ns) {
  ns = m_meta->GetNamespacePool()->Intern(ns);
  std::vector<std::pair<CTextRef, CNodePtr>> moved;  // all leave first: one may take another's place
  for (const SField& field : GetFields())
    if (field.ns != ns) moved.emplace_back(field.name, RemovePropertyByKey(field.key));
  // Set before the fields return: SetProperty compares with it and would otherwise store null when
  // some fields had stayed. If two moved fields share a local name, the later one replaces the
  // earlier.
  m_commonNamespace = ns;
  for (const auto& [name, value] : moved) SetProperty(ns, name, value);
}

std::u16string CStructure::GetStepTo(const CNode* child) const {
  const RDF::CUriNamespacePool* names = m_meta->GetNamespacePool();
  const CUri* key = FindKey(child);
  const CTextRef prefix = names->GetPrefix(names->GetNamespace(key));
  // Without a known prefix the step is the bare local name.
  return (prefix ? prefix.ToString() + u':' : u"").append(names->GetLocalName(key).GetView());
}

}  // namespace XMP
