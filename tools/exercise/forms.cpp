// Copies the file, and appends an update in which every field of its form is written anew, with its full name as the
// name to export it by.
#include "interactive/forms/form_field_root.h"
#include "tools/exercise/road.h"

namespace EXERCISE {

static void NameFields(const PDF::CSubForm* form) {
  if (!form) return;
  for (const auto& field : form->GetChildren()) {
    BSE::CWString name;
    field->GetFullName(name);
    field->SetMappingName(name);
    NameFields(dynamic_cast<const PDF::CSubForm*>(field.Get()));
  }
}

static bool RewriteFields(const SJob& job) {
  return job.UpdateCopy([](PDF::CDocument& document) { NameFields(document.GetFormFieldRoot(false)); });
}

static const CRoad FormsRoad("forms", RewriteFields);

}  // namespace EXERCISE
