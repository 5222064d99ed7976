// Numbers, rectangles, matrices and dates from PDF objects and back.
#pragma once

#include "bse/geometry.h"
#include "bse/text/string.h"
#include "pdf/object/object.h"
#include "pdf/object/string.h"

namespace BSE {
class CDate;
}

namespace PDF {

// The value of an entry that may be missing: `absent` for a null object. Integers are cut to the range of int.
int GetInteger(const CObjectPtr& entry, int absent = 0);
inline double GetReal(const CObjectPtr& entry, double absent) { return entry ? entry->GetRealValue() : absent; }
inline bool GetBoolean(const CObjectPtr& entry, bool absent) { return entry ? entry->GetBooleanValue() : absent; }
BSE::CWString GetText(const CObjectPtr& string);  // empty for anything but a string

// Elements 0 to 3 of an array with x1 <= x2 and y1 <= y2; what is missing or no number counts as 0.
BSE::CRect GetRect(const CObjectPtr& array);
// Reads such a rectangle into `rect`, which stays as it is for a null object.
void GetRect(BSE::CRect& rect, const CObjectPtr& array);
// Six numbers; the identity for anything but an array of six elements.
BSE::CMatrix GetMatrix(const CObjectPtr& array);
CObjectPtr CreateRectArray(const BSE::CRect& rect);
CObjectPtr CreateMatrixArray(const BSE::CMatrix& matrix);
// Turns a page box with its corner at 0 0 clockwise; the identity for anything but quarter turns.
BSE::CMatrix GetRotationMatrix(int angle, const BSE::CRect& box);

// Dates that cannot be read are empty.
BSE::CDate GetDateFromString(const CString& text);
BSE::CDate GetDate(const CObjectPtr& string);
void ClearDate(BSE::CDate& date);
void CopyDate(BSE::CDate& target, const BSE::CDate& source);
CString FormatDate(const BSE::CDate& date);
CObjectPtr CreateDateString(const BSE::CDate& date);

}  // namespace PDF
