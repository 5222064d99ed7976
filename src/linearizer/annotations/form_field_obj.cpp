#include "linearizer/annotations/form_field_obj.h"

#include "linearizer/pages/pdf_input.h"

PDFormFieldObj::PDFormFieldObj(int64_t number, PDValuePtr value, PDString fullName, PDFInput* input)
    : PDObj(PDObjKind::Field, std::move(value), nullptr), m_fullName(std::move(fullName)) {
  SetNumber(number);
  if (input) InlineRect(*input);
}

PDFormFieldObj::PDFormFieldObj(const PDObj& source, PDFile& output, PDFInput& input)
    : PDFormFieldObj(output.MapObjectNumber(source.GetNumber(), input.UseOutput(output)), source.Value().Copy(),
                     PDFInput::GetFullFieldName(source, input), &input) {
  for (const char* key : {"/Kids", "/T", "/FT", "/Ff"}) Inline(key, input);  // merging looks at these
  GetValue()->RenumberReferences(output, input.GetSection());
}

PDString PDFormFieldObj::GetPartialName() const { return ReadDecodedText(nullptr, Value()["/T"]); }

void PDFormFieldObj::AddKid(int64_t number) {
  if (!Value()[PDSlot::Kids].IsArray()) Entries().SetValue(PDSlot::Kids, PDValue::NewArray());
  Value().At(PDSlot::Kids)->AppendEl(PDValue::NewReference(number));
}

void PDFormFieldObj::CopyMissing(const PDValue& source, std::initializer_list<std::string_view> keys) {
  for (std::string_view key : keys)
    if (source.Lookup(key) && !Value().Lookup(key)) Entries().Set(key, source[key].Copy());
}

void PDFormFieldObj::Inline(std::string_view key, PDFInput& input) {
  if (const PDObjRef target(&input, Value()[key]); target.GetObject()) Entries().Set(key, target->Copy());
}

void PDFormFieldObj::InlineRect(PDFInput& input) {
  Inline("/Rect", input);
  for (PDValue& element : Value()["/Rect"])
    if (const PDObjRef target(&input, element); target.GetObject()) element = std::move(*target->Copy());
}
