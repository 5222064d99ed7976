// Reading and writing the entries of annotations and fields.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "pdf/color/color_array.h"
#include "pdf/object/optional_entries.h"

namespace PDF::Entry {

// 0 for elements that are no numbers; none for anything but an array, and when the work for the page is used up.
std::vector<double> ReadNumbers(const CObjectPtr& array);
std::array<double, 4> ReadFour(const CObjectPtr& array);  // 0 for what is missing
// The bytes of a string or the data of a stream.
CString ReadText(const CObjectPtr& object);
// A string; or, for a text that is too long for one, a new stream of the file where `allowsStream` is set.
CObjectPtr MakeLongText(const CString& text, CFile& file, bool allowsStream);

// With six decimals; each component is followed by the separator.
std::string FormatFixed(double value);
std::string FormatComponents(const DOC::CColor& color, char separator);

}  // namespace PDF::Entry
