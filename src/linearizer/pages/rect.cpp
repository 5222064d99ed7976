#include "linearizer/pages/rect.h"

#include "linearizer/pages/obj_ref.h"

PDRect ReadRect(const PDValue& array, PDFile* file) {
  const PDObjRef numbers(file, array);
  auto get = [&](int i) { return PDObjRef(file, PDValue::OrNone(numbers->GetElement(i)))->GetReal(); };
  return {get(0), get(1), get(2), get(3)};
}

PDValuePtr NewRectArrayValue(const PDRect& rect) {
  PDValuePtr array = PDValue::NewArray();
  for (float number : rect.GetNumbers()) array->AppendEl(PDValue::NewReal(number));
  return array;
}

void WriteRectArray(PDFile& output, const PDRect& rect) { output.WriteValue(NewRectArrayValue(rect).get()); }
