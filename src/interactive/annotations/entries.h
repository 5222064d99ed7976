// Values for the entries of annotations. Those that say nothing become null, which leaves the entry out.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "bse/text/date.h"
#include "doc/color.h"
#include "pdf/object/make.h"

namespace PDF::Entry {

inline CObjectPtr String(const CString& bytes) { return bytes.IsEmpty() ? nullptr : new CStringObject(bytes); }
inline CObjectPtr Name(const char* text) { return text && *text ? new CNameObject(text) : nullptr; }
inline CObjectPtr Flag(bool value) { return value ? new CBooleanObject(true) : nullptr; }
inline CObjectPtr Integer(int value, int usual = 0) { return value == usual ? nullptr : new CIntegerObject(value); }
inline CObjectPtr Real(double value, double usual = 0) { return value == usual ? nullptr : new CRealObject(value); }
CObjectPtr Date(const BSE::CDate& date);
CObjectPtr Color(const DOC::CColor& color);

// 0 for elements that are no numbers; none for anything but an array, and when the work for the page is used up.
std::vector<double> ReadNumbers(const CObjectPtr& array);
std::array<double, 4> ReadFour(const CObjectPtr& array);  // 0 for what is missing
// The bytes of a string or the data of a stream.
CString ReadText(const CObjectPtr& object);

// With six decimals; each component is followed by the separator.
std::string FormatFixed(double value);
std::string FormatComponents(const DOC::CColor& color, char separator);

}  // namespace PDF::Entry
