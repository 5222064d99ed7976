/*
 * Turns a number or a value into something to look at, sharing ownership of objects but not of
 * direct values.
 */
#include "linearizer/pages/obj_ref.h"

#include "linearizer/pages/pdf_input.h"

PDObjRef::PDObjRef(PDFile* file, const PDValue& value) : PDObjRef(file, value.GetReference()) {
  // Set after the delegated constructor, whose Reset clears it. The value must outlive this
  // holder.
  if (!value.IsReference()) m_direct = &value;
}

void PDObjRef::Reset(int64_t number) {
  m_direct = nullptr;
  if (!m_file || number <= 0)
    m_object = nullptr;
  else if (PDFInput* input = PDFInput::From(m_file))
    m_object = input->BorrowObj(number);
  else
    m_object = m_file->ReadObjectValue(number);
}

PDString ReadDecodedText(PDFile* file, const PDValue& value, bool keepWide) {
  const PDObjRef text(file, value);
  const bool isText = text->IsString() || text->GetText().starts_with('/');
  return isText ? PDValue::DecodeString(text->GetText(), keepWide) : PDString();
}
