/*
 * Ties the catalog's AcroForm dictionary to a tree of field objects. The document makes the root
 * on first demand and keeps it as a part; Load turns the entries of "Fields" into children, and
 * PrepareSave writes them back if m_hasChanges says so. Fields are registered by object number,
 * which is how a widget or the source of a copy leads to its field.
 */
#include "interactive/forms/form_field_root.h"

#include "bse/scoped_value.h"
#include "bse/system/trace.h"
#include "interactive/appearance/form_defaults.h"
#include "interactive/forms/terminal_form_field.h"
#include "pdf/document/document.h"
#include "pdf/document/page_tree.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"

namespace PDF {

CFormFieldRoot* CDocument::GetFormFieldRoot(bool create) {
  if (!IsOpen()) return nullptr;
  if (CFormFieldRoot* known = FindPart<CFormFieldRoot>(EDocumentPart::Forms)) return known;
  if (!m_catalog["AcroForm"]->IsDictionary()) {
    if (!create) return nullptr;
    m_catalog->AddEntry("AcroForm", AddEntries(m_file->CreateObject(), {{"Fields", MakeArray()}}));
    m_isModified = true;
  }
  // Stands after the creation above, so for a new form the value to be restored is already true.
  const BSE::CScopedValue reading(m_isModified, m_isModified);  // what loading mends is no reason to save
  CFormFieldRoot& root = GetPart<CFormFieldRoot>(EDocumentPart::Forms, this);
  if (root.Load()) return &root;
  BSE::Trace("E", "PDF Document", "Failed to load form fields.");
  // Otherwise FindPart would hand out the half-loaded root at the next call.
  SetPart(EDocumentPart::Forms, nullptr);
  return nullptr;
}

// A form with nothing but fields that do not load counts as having none.
bool CDocument::HasFormFields() {
  const CFormFieldRoot* root = GetFormFieldRoot(false);
  return root && !root->GetChildren().empty();
}

CFormFieldRoot::CFormFieldRoot(CDocument* document)
    : CSubForm(nullptr, document ? document->GetCatalog()["AcroForm"] : nullptr) {
  AttachDocument(document);
  if (m_object) LockDictionary();
}

bool CFormFieldRoot::Load() {
  if (!GetDocument()) return false;
  if (!m_object) m_object = GetDocument()->GetCatalog()["AcroForm"];
  // No dictionary means a form without fields, not a failure.
  if (!m_object) return true;
  LockDictionary();
  const CObjectPtr fields = m_object["Fields"];
  const int count = fields->IsArray() ? fields->GetSize() : 0;
  if (count == 0) BSE::Trace("I", "PDF Forms", "Document has AcroForm but no Fields.");
  for (int i = 0; i < count; ++i) {
    if (Create(this, fields[i])) continue;
    BSE::Trace("E", "PDF Forms", "Failed to load form field %d.", i);
    KeepUnloaded(fields[i]);
  }
  // The names of fields set aside stay taken, so that no new child can get the same one.
  ReserveUnloadedNames();
  m_visited.Clear();
  m_needsUpdate = count == 0;
  m_hasChanges = false;
  return true;
}

// Saving.

CObjectPtr CFormFieldRoot::Save() {
  if (!m_needsUpdate) return m_object;
  if (!SaveChildren()) return nullptr;
  if (m_appearance) m_object->AddEntry("DA", MakeString(m_appearance->GetString()));
  m_needsUpdate = false;
  return m_object;
}

CObjectPtr CFormFieldRoot::Flush() {
  if (GetChildren().empty()) return nullptr;
  if (!m_hasChanges) return m_object;
  return Save() ? FlushChildren("Fields") : nullptr;
}

// Unlike Flush, this goes on when no children are left, so a changed form that is now empty is
// written too.
bool CFormFieldRoot::PrepareSave(CDocument& document) {
  if (!m_hasChanges) return true;
  if (!Save() || !FlushChildren("Fields")) return false;
  // A direct dictionary is part of the catalog and is entered there again; an indirect one is
  // reached by its reference.
  if (!m_object->IsIndirect()) document.GetCatalog()->AddEntry("AcroForm", m_object);
  return true;
}

// Finding fields.

void CFormFieldRoot::RegisterField(int number, CFormField* field) {
  // Direct dictionaries share the number 0 and would displace one another.
  if (number != 0) m_fields[number] = field;
}

CFormField* CFormFieldRoot::FindFieldByObjectNumber(int number) const {
  const auto found = m_fields.find(number);
  return found == m_fields.end() ? nullptr : found->second;
}

// A dictionary with "T" is field and widget in one; without it the field is the parent. The cast
// gives null if the number belongs to a sub-form.
CTerminalFormField* CFormFieldRoot::FindTerminalField(CWidgetAnnotation* widget) const {
  if (!widget) return nullptr;
  const CObjectPtr own = widget->Serialize(GetDocument());
  return dynamic_cast<CTerminalFormField*>(
      FindFieldByObjectNumber((own["T"] ? own : widget->GetParent())->GetObjNumber()));
}

CFormField* CFormFieldRoot::FindCopyOf(const CFormField* source) const {
  const CObjectPtr original = source ? source->GetObject() : nullptr;
  if (!GetDocument() || !original->IsIndirect()) return nullptr;
  return FindFieldByObjectNumber(
      GetDocument()->GetFile()->GetCopiedObject(original->GetFile(), original->GetObjNumber())->GetObjNumber());
}

// What all fields share.

void CFormFieldRoot::RequestAppearances() {
  m_object->AddEntry("NeedAppearances", MakeBoolean(true));
  MarkModified();
}

CString CFormFieldRoot::GetDefaultAppearance() {
  // The flag is set only once there is a document and a dictionary, so a call that comes too early
  // does not use up the one attempt.
  if (GetDocument() && m_object && !std::exchange(m_hasDefaults, true)) ProvideDefaults();
  return m_appearance ? m_appearance->GetString() : CString();
}

CObjectPtr CFormFieldRoot::GetDR() {
  GetDefaultAppearance();
  return m_object["DR"];
}

void CFormFieldRoot::ProvideDefaults() {
  ProvideFormDefaults(*GetDocument(), m_object);
  if (!m_appearance) m_appearance = new CDefaultAppearance(m_object["DA"]->GetStringValue(), GetDocument());
}

void CFormFieldRoot::LinkAnnotationsToPages() {
  if (std::exchange(m_hasLinkedAnnotations, true) || !GetDocument()) return;
  CBTree& tree = *GetDocument()->GetPageTree();
  for (int number = 1; number <= tree.GetPageCount(); ++number) {
    const CObjectPtr page = tree.GetPage(number), annotations = page["Annots"];
    // A direct page has no number that "P" could refer to, so its annotations are left alone.
    for (int i = 0; page->IsIndirect() && annotations->IsArray() && i < annotations->GetSize(); ++i)
      if (const CObjectPtr annotation = annotations[i]; annotation->IsDictionary() && annotation["P"] != page)
        annotation->AddEntry("P", page);
  }
}

}  // namespace PDF
