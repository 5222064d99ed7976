// Colours written as arrays of numbers.
#pragma once

#include "doc/color.h"
#include "pdf/object/object.h"

namespace PDF {

// The numbers of an array, at most 32; an unset colour for anything that is no array.
DOC::CColor GetColorFromArray(const CObjectPtr& array);
inline DOC::CColor GetColor(const CObjectPtr& array) { return GetColorFromArray(array); }
CObjectPtr CreateColorArray(const DOC::CColor& color);

namespace Entry {
inline CObjectPtr Color(const DOC::CColor& color) { return color.IsSet() ? CreateColorArray(color) : nullptr; }
}  // namespace Entry

}  // namespace PDF
