// The resources of a PDPage.
#include "linearizer/pages/pdf_input.h"

PDValue* PDPage::FindResources() {
  if (!Value().IsDictionary()) {
    PDTrace::Printf("no dictionary found on page object\n");
    return nullptr;
  }
  if (!Value().At(PDSlot::Resources) && !Value().At(PDSlot::Parent)) PDTrace::Printf("no /Resources and no /Parent");
  const PDPage* holder = FindUpward([](PDPage& object) { return object.Value().At(PDSlot::Resources); });
  PDValue* resources = holder ? holder->Value().At(PDSlot::Resources) : nullptr;
  if (!resources || !(resources->IsReference() || resources->IsDictionary())) return nullptr;
  m_resourcesHolder = resources->IsReference() ? resources->GetReference() : holder->GetNumber();
  return Follow(resources);
}

PDAttrDict* PDPage::GetResources(bool create) {
  if (const PDValue* resources = FindResources()) return resources->GetDict();
  if (!create || !Value().IsDictionary()) return nullptr;
  m_resourcesHolder = GetNumber();
  return Value().GetDict()->Set("/Resources", PDValue::NewDictionary()).GetDict();
}

void PDPage::AddResource(std::string_view category, std::string_view name, int64_t number) {
  if (PDAttrDict* resources = GetResources(true)) AddResource(resources->AddKey(category), name, number);
}

void PDPage::AddResource(int slot, std::string_view name, int64_t number) {
  PDAttrDict* resources = GetResources(true);
  if (!resources) return;
  if (m_input) m_input->HoldChanged(m_resourcesHolder);
  if (!resources->At(slot) && !resources->SetValue(slot, number ? PDValue::NewDictionary() : PDValue::NewArray()))
    return;
  PDValue* entry = resources->At(slot);
  PDValue* category = Follow(entry);
  if (!category) return PDTrace::Printf("object missing (%d)\n", entry->GetReference());
  if (category != entry) m_input->HoldChanged(entry->GetReference());
  AddToCategory(*category, name, number);
}

void PDPage::AddToCategory(PDValue& category, std::string_view name, int64_t number) {
  if (category.IsArray()) {
    for (const PDValue& element : category)
      if (element.GetText() == name) return;
    if (number) return PDTrace::Printf("AddResource: null id expected for array type resource entry\n");
    category.AppendEl(PDValue::NewText(name));
  } else if (!category.IsDictionary()) {
    PDTrace::Printf("AddResource: resource entry must be dictionary or array\n");
  } else if (const PDValue* known = category.Lookup(name)) {
    if (known->GetInteger() == number) return;
    PDTrace::Printf("resource alias collision\n");
    if (GetOutput()) GetOutput()->SetError(PDFile::BadPageTree);
  } else if (number) {
    category.GetDict()->Set(name, PDValue::NewReference(number));
  } else {
    PDTrace::Printf("dictionary expected for /Resources\n");
  }
}
