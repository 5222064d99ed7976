#include "interactive/forms/form_field.h"

#include "bse/system/trace.h"
#include "interactive/forms/form_field_root.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/inherited.h"
#include "pdf/object/make.h"
#include "pdf/object/optional_entries.h"
#include "pdf/object/values.h"

namespace PDF {

void TraceFormError(const char* text) { BSE::Trace("E", "PDF Forms", "%s", text); }

// Making.

CFormField::CFormField(CSubForm* parent, const CObjectPtr& dictionary) : m_parent(parent) { m_object = dictionary; }

CFormField::CFormField(CDocument* document) {
  AttachDocument(document);
  m_object = document->GetFile()->CreateObject();
  Register();
  LockDictionary();
}

CFormField::CFormField(CDocument* document, const CFormField& source)
    : m_alternateName(source.m_alternateName), m_mappingName(source.m_mappingName), m_flags(source.m_flags) {
  AttachDocument(document);
  m_object = document->GetFile()->GetOrCreateCopyOf(source.m_object);
  Register();
  LockDictionary();
}

CFormField::~CFormField() {
  if (m_isLocked) m_object->Unlock();
  CDocument* document = GetDocument();
  auto* root = document ? document->FindPart<CFormFieldRoot>(EDocumentPart::Forms) : nullptr;
  if (root && root->FindFieldByObjectNumber(m_object->GetObjNumber()) == this)
    root->UnregisterField(m_object->GetObjNumber());
}

void CFormField::AttachDocument(CDocument* document) { m_file = document ? document->GetFile()->GetLink() : nullptr; }
CDocument* CFormField::GetDocument() const { return GetLinkedDocument(m_file); }

CFormFieldRoot* CFormField::GetRoot() const {
  CDocument* document = GetDocument();
  return document ? document->GetFormFieldRoot(true) : nullptr;
}

void CFormField::Register() {
  if (CFormFieldRoot* root = GetRoot()) root->RegisterField(m_object->GetObjNumber(), this);
}

void CFormField::LockDictionary() {
  if (!std::exchange(m_isLocked, true)) m_object->Lock();
}

bool CFormField::IsBelowRoot() const { return dynamic_cast<const CFormFieldRoot*>(m_parent); }

// Changing.

void CFormField::MarkModified() {
  m_needsUpdate = true;
  for (CFormField* field = this; field; field = field->m_parent) field->m_hasChanges = true;
  if (CDocument* document = GetDocument()) document->SetModified();
}

bool CFormField::ChangeText(BSE::CWString& own, const BSE::WChar* text) {
  if (own == text) return false;
  own = text;
  MarkModified();
  return true;
}

bool CFormField::SetName(const BSE::WChar* name, CSubForm* parent) {
  if ((m_parent && m_parent != parent) || BSE::StrLen(name) == 0 || BSE::StrChr(name, '.')) return false;
  if (parent && !parent->Rename(this, name)) return false;
  m_name = name;
  m_parent = parent;
  MarkModified();
  return true;
}

void CFormField::GetFullName(BSE::CWString& name) const {
  if (m_parent) m_parent->GetFullName(name);
  if (!name.IsEmpty() && !m_name.IsEmpty()) name += BSE::WChar('.');
  name += m_name;
}

unsigned CFormField::SetFlag(unsigned mask) {
  if (LacksFlag(mask)) SetFlags(m_flags | mask);
  return m_flags;
}

unsigned CFormField::ClearFlag(unsigned mask) {
  const unsigned old = m_flags;
  SetFlags(old & ~mask);
  return old;
}

void CFormField::SetFlags(unsigned flags) {
  if (std::exchange(m_flags, flags) != flags) MarkModified();
}

// The default appearance.

CString CFormField::GetDefaultAppearance() {
  if (m_appearance) return m_appearance->GetString();
  if (m_parent) return m_parent->GetDefaultAppearance();
  return {};
}

CString CFormField::FindDefaultAppearance() const {
  const CFormField* field = this;
  while (!field->m_appearance && field->m_parent) field = field->m_parent;
  return field->m_appearance ? field->m_appearance->GetString() : field->m_object["DA"]->GetStringValue();
}

void CFormField::SetDefaultAppearance(const CString& text) {
  if (!m_appearance && m_parent && m_parent->GetDefaultAppearance() == text) return;
  m_appearance = new CDefaultAppearance(text, GetDocument());
  MarkModified();
}

double CFormField::GetFontSize() const { return m_appearance && GetDocument() ? m_appearance->GetFontSize() : 0; }

// Loading and saving.

CObjectPtr CFormField::GetEntryInherited(const char* key) const {
  for (const CFormField* field = this; field; field = field->m_parent)
    if (CObjectPtr value = field->m_object[key]) return value;
  return nullptr;
}

CObjectPtr CFormField::GetDictEntryInherited(const CObjectPtr& dictionary, const char* key) {
  return FindInheritedFieldEntry(dictionary, key);
}

bool CFormField::Load() {
  const BSE::CWString name = GetText(m_object["T"]);
  if (!m_object || !(m_parent ? m_parent->AddChild(name, this) : SetName(name, nullptr))) return false;
  AttachDocument(m_parent ? m_parent->GetDocument() : PDF::GetDocument(m_object));
  Register();
  if (m_parent && !IsBelowRoot() && m_parent->m_object->IsIndirect() && m_object["Parent"] != m_parent->m_object)
    m_object->AddEntry("Parent", m_parent->m_object);
  m_alternateName = GetText(m_object["TU"]);
  m_mappingName = GetText(m_object["TM"]);
  m_flags = static_cast<unsigned>(GetEntryInherited("Ff")->GetIntegerValue());
  if (const CObjectPtr text = m_object["DA"])
    m_appearance = new CDefaultAppearance(text->GetStringValue(), GetDocument());
  return true;
}

// A text that says the same keeps its bytes.
void CFormField::WriteText(const char* key, const BSE::CWString& text) {
  if (GetText(m_object[key]) != text) SetOrDeleteEntry(m_object, key, Entry::Text(text));
}

CObjectPtr CFormField::Save() {
  if (!m_object || !GetDocument()) return nullptr;
  if (!m_object["T"]) m_object->AddEntry("T", MakeString({}));
  WriteText("T", m_name);
  WriteText("TU", m_alternateName);
  WriteText("TM", m_mappingName);
  if (m_flags != static_cast<unsigned>(GetEntryInherited("Ff")->GetIntegerValue()))
    m_object->AddEntry("Ff", MakeInteger(m_flags));
  if (m_appearance) m_object->AddEntry("DA", MakeString(m_appearance->GetString()));
  if (IsBelowRoot())
    m_object->DeleteEntry("Parent");
  else if (m_parent && m_parent->m_object->IsIndirect())
    m_object->AddEntry("Parent", m_parent->m_object);
  return m_object;
}

CObjectPtr CFormField::Flush() {
  if (!m_hasChanges) return m_object;
  return Save() ? WriteDictionary() : nullptr;
}

// A direct dictionary is written with what lists it.
CObjectPtr CFormField::WriteDictionary() {
  if (m_isLocked) m_object->Unlock();
  const bool isWritten = !m_object->IsIndirect() || m_object->IsLocked() || m_object->Flush(false);
  if (m_isLocked) m_object->Lock();
  if (!isWritten) return nullptr;
  m_needsUpdate = m_hasChanges = false;
  return m_object;
}

}  // namespace PDF
