// What becomes of a PDPage that is copied: most are written at once, some are left to the output.
#include "linearizer/pages/pdf_input.h"
#include "linearizer/pages/pdf_output.h"

bool PDPage::Write(PDFile& output, int section) {
  auto* document = dynamic_cast<PDFOutput*>(&output);
  const PDValue& value = Value();
  if (!document || !value.IsDictionary() || IsInPageTree()) return PDObj::Write(output, section);
  // A parent is stored with its first kid, whatever it looks like.
  const bool isField = IsFormField() || (m_input && document->FindStoredField(*this, *m_input));
  if (isField && document->StoreField(*this, m_input)) return true;
  if (value.At(PDSlot::Length) && value.Lookup("/BBox")) NoteFormFonts(*document, section);
  const bool isSimpleFont = value[PDSlot::Type].Is("/Font") && value.Lookup("/Widths") && value.Lookup("/BaseFont");
  if (!isSimpleFont || document->WritesFontsDirectly()) return PDObj::Write(output, section);
  StoreAsFont(*document, section);
  return true;
}

bool PDPage::IsFormField() const {
  const PDValue &value = Value(), *type = value.At(PDSlot::Type), *subtype = value.Lookup("/Subtype");
  if (IsStream()) return false;
  if (subtype && (!type || type->Is("/Annot")) && subtype->Is("/Widget")) return true;
  if (subtype && type && type->Is("/Annot")) return false;
  const bool hasKids = value.At(PDSlot::Kids), hasName = value["/T"].IsString();
  return (hasKids && hasName) || (value[PDSlot::Parent].IsReference() && !subtype && (hasKids || hasName));
}

void PDPage::NoteFormFonts(PDFOutput& output, int section) const {
  const PDAttrDict* fonts = Value()[PDSlot::Resources][PDSlot::Font].GetDict();
  if (!fonts) return;
  for (const auto& [slot, font] : *fonts)
    if (font->IsReference())
      output.AddFormFont(fonts->KeyAt(slot), output.MapObjectNumber(font->GetReference(), section));
}

void PDPage::StoreAsFont(PDFOutput& output, int section) const {
  PDValuePtr font = Value().Copy();
  for (const char* key : {"/Widths", "/BaseFont"})
    if (const PDValue* target = Follow(Value().Lookup(key))) font->GetDict()->Set(key, target->Copy());
  font->RenumberReferences(output, section);
  output.StoreFont(std::move(font), output.MapObjectNumber(GetNumber(), section));
}
