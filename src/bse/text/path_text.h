// Texts that are paths of segments between '/': those of addresses and of file specifications. They never touch the
// file system; file names are CFile's. T is char or WChar.
#pragma once

#include "bse/text/string.h"

namespace BSE {

// Where the last segment begins: behind the last '/'.
template <class T>
const T* PathLastSegment(const CBasicString<T>& path);

// Removes what stands behind the last '/', with strip also the '/' itself unless it is the root.
template <class T>
bool PathRemoveLastSegment(CBasicString<T>& path, bool strip);

// Takes out "." and lets ".." remove the segment before it. Relative paths keep the ".." they begin with.
template <class T>
bool PathRemoveDotSegments(CBasicString<T>& path);

template <class T>
bool PathIsRelative(const CBasicString<T>& path) {
  return path[0] != '/';
}
template <class T>
bool PathNeedsSeparator(const CBasicString<T>& path) {
  return !path.IsEmpty() && path[path.GetLength() - 1] != '/';
}

// Appends a segment. A '/' within it becomes the replacement; with 0 as replacement that is refused.
template <class T>
bool PathAppendSegment(CBasicString<T>& path, const T* segment, bool trailingSeparator, T replacement);

// Follows the path from the folder in which the base lies.
template <class T>
bool PathResolve(CBasicString<T>& path, const CBasicString<T>& base);

// Follows a relative path from the directory; false for an absolute one.
template <class T>
bool PathCombine(CBasicString<T>& directory, const CBasicString<T>& relative);

// Turns the path into the one that leads there from the folder in which the base lies.
template <class T>
bool PathMakeRelative(CBasicString<T>& path, const CBasicString<T>& base);

}  // namespace BSE
