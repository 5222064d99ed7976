/*
 * Converts between PDF objects and plain values. Reading falls back to a default where an entry is
 * missing or unfit, and creating gives new objects. Dates pass through text in both directions,
 * with one size limit for both.
 */
#include "pdf/object/values.h"

#include <algorithm>
#include <climits>

#include "bse/text/date.h"
#include "pdf/object/direct_object.h"

namespace PDF {

constexpr size_t DateTextSize = 40;  // with the terminator

int GetInteger(const CObjectPtr& entry, int absent) {
  // Clamped as 64 bits before the cast: 3000000000 becomes 2147483647 instead of a negative
  // number.
  return entry ? static_cast<int>(std::clamp<int64_t>(entry->GetIntegerValue(), INT_MIN, INT_MAX)) : absent;
}

BSE::CWString GetText(const CObjectPtr& string) {
  if (!string->IsString()) return {};
  return CTextString(string->GetStringValue()).GetUnicode();
}

BSE::CRect GetRect(const CObjectPtr& array) {
  double v[4];
  for (int i = 0; i < 4; ++i) v[i] = array[i]->GetRealValue();
  return {v[0], v[1], v[2], v[3]};
}

void GetRect(BSE::CRect& rect, const CObjectPtr& array) {
  if (array) rect = GetRect(array);
}

BSE::CMatrix GetMatrix(const CObjectPtr& array) {
  BSE::CMatrix matrix;
  if (!array->IsArray() || array->GetSize() != 6) return matrix;
  double* fields[] = {&matrix.a, &matrix.b, &matrix.c, &matrix.d, &matrix.e, &matrix.f};
  // A null element leaves the identity's value, so [2 0 0 null 5 5] keeps d = 1.
  for (int i = 0; i < 6; ++i) *fields[i] = GetReal(array[i], *fields[i]);
  return matrix;
}

// The number of values in the braces sets `Count`: 4 for a rectangle, 6 for a matrix.
template <size_t Count>
static CObjectPtr CreateRealArray(const double (&values)[Count]) {
  CObjectPtr array(new CArrayObject);
  array->SetSize(Count);
  for (size_t i = 0; i < Count; ++i) array->SetAt(static_cast<int>(i), new CRealObject(values[i]));
  return array;
}

CObjectPtr CreateRectArray(const BSE::CRect& rect) { return CreateRealArray({rect.x1, rect.y1, rect.x2, rect.y2}); }

CObjectPtr CreateMatrixArray(const BSE::CMatrix& matrix) {
  return CreateRealArray({matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f});
}

BSE::CMatrix GetRotationMatrix(int angle, const BSE::CRect& box) {
  BSE::CMatrix matrix;
  matrix.SetPageRotation(angle, box);
  return matrix;
}

BSE::CDate GetDateFromString(const CString& text) {
  BSE::CDate date;
  // The bytes of a string have no terminator, which Parse needs, so up to 39 of them are copied; a
  // longer text is cut.
  std::string terminated(text.GetView().substr(0, DateTextSize - 1));
  // Whatever a failed Parse leaves in `date` is dropped in favour of a fresh, empty one.
  return date.Parse(terminated.c_str(), BSE::eDateFormatPDF) ? date : BSE::CDate();
}

BSE::CDate GetDate(const CObjectPtr& string) { return GetDateFromString(string->GetStringValue()); }

void ClearDate(BSE::CDate& date) { date.Clear(); }

void CopyDate(BSE::CDate& target, const BSE::CDate& source) { target = source; }

CString FormatDate(const BSE::CDate& date) {
  char text[DateTextSize];
  return date.Format(text, sizeof text, BSE::eDateFormatPDF) ? CString(text) : CString();
}

CObjectPtr CreateDateString(const BSE::CDate& date) { return new CStringObject(FormatDate(date)); }

}  // namespace PDF
