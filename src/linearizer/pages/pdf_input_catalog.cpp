// The form, the viewer's preferences and the annotations of a PDFInput.
#include <algorithm>

#include "linearizer/annotations/action.h"
#include "linearizer/annotations/annot_data.h"
#include "linearizer/pages/pdf_input.h"

namespace {

PDString JoinReals(const PDValue& array) {
  PDString text;
  for (const PDValue& element : array) text += (text.empty() ? "" : " ") + PDString::FromReal(element.GetReal());
  return text;
}

int16_t ToBorderWidth(float width) { return static_cast<int16_t>(std::clamp<float>(width, INT16_MIN, INT16_MAX)); }

}  // namespace

PDValue* PDFInput::GetAcroForm() { return m_acroForm = PDValue::OrNone(GetCatalogValue()).Lookup("/AcroForm"); }

bool PDFInput::NeedAppearances() { return Resolve(GetAcroForm())["NeedAppearances"].Is("true"); }

bool PDFInput::RemoveViewerRights() {
  const PDValue& preferences = Resolve(PDValue::OrNone(GetCatalogValue()).Lookup("/ViewerPreferences"));
  if (!preferences.Lookup("/Rights")) return false;
  preferences.GetDict()->Remove("/Rights");
  return true;
}

bool PDFInput::RemoveAnnotReference(PDObj& page, int64_t number) {
  PDValue* entry = page.Value().At(PDSlot::Annots);
  if (entry && number == -1) {
    RemoveAnnots(page);
    return true;
  }
  PDValue* list = Follow(entry);
  return list && list->DeleteRef(number);
}

PDString PDFInput::GetFullFieldName(const PDObj& field, PDFile& file) {
  PDString name = ReadDecodedText(&file, field.Value()["/T"]);
  PDClimbParents(field.Value()[PDSlot::Parent].GetReference(), [&](int64_t number) {
    const PDObjRef parent(&file, number);
    if (const PDValue* part = parent->Lookup("/T"))
      name = ReadDecodedText(&file, *part) + (name.empty() ? "" : ".") + name;
    return (*parent)[PDSlot::Parent].GetReference();
  });
  return name;
}

bool PDFInput::GetLinkBorder(PDFile& file, int64_t number, PDString& style, int16_t& width, int64_t& color,
                             PDString& dash) {
  const PDObjRef link(&file, number);
  if (!(*link)["Subtype"].Is("/Link")) return false;
  const PDObjRef borderStyle(&file, (*link)["BS"]), border(&file, (*link)["Border"]);
  style = ReadDecodedText(&file, (*borderStyle)["/S"]);
  width = borderStyle->Lookup("/W") ? ToBorderWidth((*borderStyle)["/W"].GetReal()) : 1;
  dash = JoinReals((*borderStyle)["/D"]);
  if (border->IsArray()) {
    const PDValue& third = PDValue::OrNone(border->GetElement(2));
    width = third.IsInteger() ? ToBorderWidth(third.GetReal()) : 1;
    dash += JoinReals(PDValue::OrNone(border->GetElement(3)));
  }
  color = PDColor::Read((*link)["C"], &file).Pack(255, 0.5f);
  return true;
}

std::unique_ptr<PDAction> PDFInput::ReadAction(const PDValue& value, bool resolvePath) {
  const PDObjRef action(this, value);
  const PDValue& kind = (*action)["/S"];
  if (kind.Is("/URI")) return std::make_unique<PDURIAction>(ReadDecodedText(this, (*action)["/URI"]));
  PDString file = ReadDecodedText(this, (*action)["/F"]);
  if (resolvePath) ResolveRelativePath(GetFileName(), file);
  if (kind.Is("/Launch")) return std::make_unique<PDLaunchAction>(file);
  if (!kind.Is("/GoToR")) return nullptr;
  const int64_t page = PDValue::OrNone((*action)["/D"].FirstElement()).GetInteger();
  return std::make_unique<PDGoToRAction>(file, PDDest(PDDest::XYZ | PDDest::PageAsNumber, page));
}
