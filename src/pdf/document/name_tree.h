// Looking up the names and numbers that a document sorts into trees.
#pragma once

#include <functional>

#include "pdf/object/object.h"
#include "pdf/object/string.h"

namespace PDF {

// The value under exactly this key, or null.
CObjectPtr FindNameTreeEntry(const CObjectPtr& root, const CString& key);
// All entries, in the order of the tree. A node counts once, however often it is listed.
void ForEachNameTreeEntry(const CObjectPtr& root, const std::function<void(const CString&, const CObjectPtr&)>& visit);
// The value of the last key that is not above this one; `matched` receives that key.
CObjectPtr FindNumberTreeEntry(const CObjectPtr& root, int key, int& matched);

}  // namespace PDF
