/*
 * Turns arrays of numbers into colours and back.
 */
#include "pdf/color/color_array.h"

#include "pdf/object/direct_object.h"

namespace PDF {

DOC::CColor GetColorFromArray(const CObjectPtr& array) {
  DOC::CColor color;
  if (!array->IsArray()) return color;
  color.SetCount(array->GetSize());
  // Runs to the colour's own count, not the array's: of 40 numbers, 32 are read.
  for (int i = 0; i < color.GetCount(); ++i) color.Set(i, array[i]->GetRealValue());
  return color;
}

CObjectPtr CreateColorArray(const DOC::CColor& color) {
  CObjectPtr array = new CArrayObject;
  for (int i = 0; i < color.GetCount(); ++i) array->Add(new CRealObject(color[i]));
  return array;
}

}  // namespace PDF
