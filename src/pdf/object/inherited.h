// The one walk up the "Parent" links of form fields, which a file may make into a ring or a chain of any length.
#pragma once

#include "pdf/object/object.h"

namespace PDF {

// The entry of the field or of its nearest ancestor that has one. Null when there is none within 1,000 steps; that the
// walk was cut short is traced.
CObjectPtr FindInheritedFieldEntry(const CObjectPtr& field, const char* key);

}  // namespace PDF
