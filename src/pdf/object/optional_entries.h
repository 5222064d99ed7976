// Values for entries that may be left out. One that says nothing, or only what is usual, becomes null: MakeDictionary
// and AddEntries pass over that, and SetOrDeleteEntry deletes the entry. For colours see pdf/color/color_array.h.
#pragma once

#include <algorithm>
#include <vector>

#include "bse/text/date.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace PDF::Entry {

inline CObjectPtr Flag(bool value) { return value ? MakeBoolean(true) : nullptr; }
inline CObjectPtr Integer(int64_t value, int64_t usual = 0) { return value == usual ? nullptr : MakeInteger(value); }
inline CObjectPtr Real(double value, double usual = 0) { return value == usual ? nullptr : MakeReal(value); }
inline CObjectPtr Name(const char* text) { return text && *text ? MakeName(text) : nullptr; }
inline CObjectPtr String(const CString& bytes) { return bytes.IsEmpty() ? nullptr : MakeString(bytes); }
inline CObjectPtr Text(const BSE::CWString& text) { return text.IsEmpty() ? nullptr : MakeTextString(text); }
inline CObjectPtr Date(const BSE::CDate& date) { return date.IsSet() ? CreateDateString(date) : nullptr; }
inline CObjectPtr Matrix(const BSE::CMatrix& m) { return m.IsIdentity() ? nullptr : CreateMatrixArray(m); }
inline CObjectPtr Reals(std::span<const double> values, const std::vector<double>& usual = {}) {
  return values.empty() || std::ranges::equal(values, usual) ? nullptr : MakeRealArray(values);
}

}  // namespace PDF::Entry
