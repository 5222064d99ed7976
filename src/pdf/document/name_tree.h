// Looking up the names and numbers that a document sorts into trees.
#pragma once

#include "pdf/object/object.h"
#include "pdf/object/string.h"

namespace PDF {

// The value under exactly this key, or null.
CObjectPtr FindNameTreeEntry(const CObjectPtr& root, const CString& key);
// The value of the last key that is not above this one; `matched` receives that key.
CObjectPtr FindNumberTreeEntry(const CObjectPtr& root, int key, int& matched);

}  // namespace PDF
