#include "linearizer/pages/pdf_output.h"

#include "linearizer/pages/copy_obj.h"
#include "linearizer/pages/token_writer.h"

void PDFOutput::FreeInputSection(const PDFInput* input) {
  if (input) FreeSection(input->GetSection());
}

// Named destinations.

bool PDFOutput::AddNamedDest(const PDString& name, int64_t page, const PDString& fit) {
  return m_namedDests.Insert({.name = name,
                              .fit = PDString(fit.starts_with('/') ? "" : "/", fit),
                              .page = page == LastPage ? GetPageCounter() - 1 : page});
}

bool PDFOutput::AddNamedDestXYZ(const PDString& name, int64_t page, int16_t left, int16_t top, float zoom) {
  PDDest dest = left && top ? PDDest::AtPoint(PDDest::XYZ, page, left, top) : PDDest(PDDest::XYZ, page);
  dest.zoom = zoom;
  return AddNamedDest(name, page, dest.FitText());
}

bool PDFOutput::AddNamedDestValue(const PDString& name, const PDValue& value) {
  return m_namedDests.Insert({.name = name, .value = value.Copy()});
}

bool PDFOutput::ImportNamedDest(const PDString& name, PDFInput& input, const PDValue* value, bool check) {
  if (!value || value->Is("null") || (value->IsReference() && !value->GetReference())) return false;
  if (check && m_namedDests.Has(name)) return false;
  const PDValuePtr copy = value->Copy();
  if (!PDCopyObj(input, *this, false).CopyFrom(*copy)) return false;
  copy->RenumberReferences(*this, input.GetSection());
  m_namedDests.Remove(name);
  return AddNamedDestValue(name, *copy);
}

// The form.

PDFormFieldObj* PDFOutput::FindField(int64_t number, const PDString& name, int64_t parent) const {
  return m_fields.Find(number, name, parent);
}

PDFormFieldObj* PDFOutput::FindStoredField(const PDObj& object, PDFInput& input) {
  PDFormFieldObj* field =
      m_fields.Find(m_fields.GetSurvivor(MapObjectNumber(object.GetNumber(), input.UseOutput(*this))));
  return field && field->GetParent() && field->IsWidget() ? nullptr : field;
}

bool PDFOutput::AddFormFont(std::string_view name, int64_t number) {
  if (HasFormFont(name)) return false;
  m_formFontResources.Set(name, PDValue::NewReference(number));
  return true;
}

// Closing.

bool PDFOutput::WriteContents() {
  WriteStoredFonts();
  for (const auto& object : m_storedObjects) object->Write(*this);
  m_fields.Write();
  if (!m_namedDests.IsEmpty()) m_namesEntries.Set("/Dests", PDValue::NewReference(m_namedDests.WriteTree(*this)));
  if (!m_fields.GetRoots().empty()) WriteForm();
  if (m_namesEntries.GetCount()) WriteNames();
  return PDFile::WriteContents();
}

void PDFOutput::WriteForm() {
  const int64_t form = PDWriteObject(*this, [&](PDTokenWriter out) {
    out << "<< /Fields [";
    for (const PDFormFieldObj* root : m_fields.GetRoots()) out << PDRef{root->GetNumber()};
    out << "]"
        << "/DR << /Font";
    WriteDictNoSection(&m_formFontResources);
    if (m_formEncodingNumber) out << "/Encoding" << PDRef{m_formEncodingNumber};
    out << ">>";
    if (!m_formEntries.Lookup("/DA")) out << "/DA" << PDQuoted{"/Helv 0 Tf 0 g"};
    if (!m_calculationOrder.empty()) {
      out << PDLineEnd{} << "/CO [";
      for (int64_t field : m_calculationOrder) out << PDRef{m_fields.GetSurvivor(field)};
      out << "]" << PDLineEnd{};
    }
    WriteDictNoSection(&m_formEntries, false);
    out << ">>";
  });
  if (form) m_acroForm = &m_catalog->GetDict()->Set("/AcroForm", PDValue::NewReference(form));
}

void PDFOutput::WriteNames() {
  m_namesNumber = PDWriteObject(*this, [&](PDTokenWriter out) {
    out << "<<";
    for (const auto& [slot, value] : m_namesEntries) {
      out << m_namesEntries.KeyAt(slot);
      if (m_namesEntries.KeyAt(slot) == "/JavaScript" && value->IsDictionary())
        WriteScriptTree(*value);
      else
        out << *value;
    }
    out << ">>";
  });
}

// Scripts are collected in any order; the first of a name stays.
void PDFOutput::WriteScriptTree(const PDValue& tree) {
  std::map<std::string, const PDValue*> keys;
  for (const PDValue* key = tree["/Names"].FirstElement(); key && key->Next(); key = key->Next()->Next())
    keys.emplace(key->GetBytes(), key);
  const PDTokenWriter out(*this);
  out << "<</Names [";
  for (const auto& [name, key] : keys) out << *key << *key->Next();
  out << "]>>";
}

bool PDFOutput::WriteCatalogEntries() {
  return PDFile::WriteCatalogEntries() && (!m_namesNumber || WriteReferenceEntry("/Names", m_namesNumber));
}

void PDFOutput::OnClosed() {
  m_storedObjects.clear();
  m_namedDests.DeleteAll();
  m_storedFonts = {};
  m_fields.Clear();
  for (PDAttrDict* table : {&m_namesEntries, &m_formFontResources, &m_formEntries}) table->DeleteValues();
  m_calculationOrder.clear();
  m_formEncodingNumber = m_namesNumber = 0;
  m_writeFontsDirectly = true;
}
