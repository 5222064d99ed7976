/*
 * Edits paths as plain texts, for char and WChar alike. PathRemoveDotSegments does the
 * normalizing; PathResolve puts the folder of the base in front of a relative path and leaves the
 * rest to it, and PathCombine reduces its own case to PathResolve. PathMakeRelative goes the other
 * way, from two paths to the one between them. An empty path stands for the base itself, which is
 * why some results are written as "." or "./" instead.
 */
#include "bse/text/path_text.h"

#include <algorithm>
#include <vector>

namespace BSE {
namespace {

// rfind returns the same value when it finds nothing.
constexpr size_t None = size_t(-1);

template <class T>
size_t FindLastSlash(const CBasicString<T>& path) {
  return path.GetView().rfind(T('/'));
}

template <class T>
bool IsDots(std::basic_string_view<T> segment, size_t count) {
  return segment.size() == count && std::all_of(segment.begin(), segment.end(), [](T unit) { return unit == '.'; });
}

}  // namespace

template <class T>
const T* PathLastSegment(const CBasicString<T>& path) {
  // A path that ends in '/' gives the empty text at its terminator.
  size_t slash = FindLastSlash(path);
  return path.GetData() + (slash == None ? 0 : slash + 1);
}

template <class T>
bool PathRemoveLastSegment(CBasicString<T>& path, bool strip) {
  size_t slash = FindLastSlash(path);
  // With strip "a/b" becomes "a" but "/b" becomes "/", since cutting the root would make the path
  // relative.
  path.Truncate(slash == None ? 0 : slash > 0 && strip ? slash : slash + 1);
  return true;
}

template <class T>
bool PathRemoveDotSegments(CBasicString<T>& path) {
  if (path.IsEmpty()) return true;
  const CBasicString<T> source = path;
  std::basic_string_view<T> text = source.GetView();
  bool isAbsolute = text[0] == '/';
  CBasicString<T> result;
  if (isAbsolute) result += T('/');
  std::vector<size_t> starts;  // of the segments that a ".." can still remove
  for (size_t begin = isAbsolute; begin < text.size();) {
    size_t slash = std::min(text.find(T('/'), begin), text.size());
    std::basic_string_view<T> segment = text.substr(begin, slash - begin);
    if (IsDots(segment, 2)) {
      if (!starts.empty()) {
        // The offset is where the removed segment began, so its '/' goes too: "a/b/" is cut to 2
        // units, "a/".
        result.Truncate(starts.back());
        starts.pop_back();
      } else if (!isAbsolute) {
        // This isn't entered in `starts`, so a second ".." can't remove it. In an absolute path a
        // ".." at the root is dropped.
        result.Append(segment.data(), 2);
        result += T('/');
      }
    } else if (!IsDots(segment, 1)) {
      starts.push_back(result.GetLength());
      result.Append(segment.data(), segment.size());
      if (slash < text.size()) result += T('/');
    }
    begin = slash + 1;
  }
  if (result.IsEmpty()) {
    result += T('.');
    result += T('/');
  }
  path = result;
  return true;
}

template <class T>
bool PathAppendSegment(CBasicString<T>& path, const T* segment, bool trailingSeparator, T replacement) {
  if (PathNeedsSeparator(path)) path += T('/');
  CBasicString<T> copy(segment);
  for (size_t i = 0; i < copy.GetLength(); ++i) {
    if (copy[i] != '/') continue;
    if (!replacement) return false;
    copy.SetAt(i, replacement);
  }
  path += copy;
  if (trailingSeparator) path += T('/');
  return true;
}

template <class T>
bool PathResolve(CBasicString<T>& path, const CBasicString<T>& base) {
  if (path.IsEmpty()) {
    path = base;
  } else if (PathIsRelative(path)) {
    size_t slash = FindLastSlash(base);
    if (slash != None) path.Prepend(base.GetData(), slash + 1);
  }
  return PathRemoveDotSegments(path);
}

template <class T>
bool PathCombine(CBasicString<T>& directory, const CBasicString<T>& relative) {
  if (!PathIsRelative(relative)) return false;
  // Without the '/' PathResolve would take the last segment for a file: "a/b" with "d" would give
  // "a/d".
  if (PathNeedsSeparator(directory)) directory += T('/');
  CBasicString<T> result = relative;
  PathResolve(result, directory);
  directory = result;
  return true;
}

template <class T>
bool PathMakeRelative(CBasicString<T>& path, const CBasicString<T>& base) {
  if (PathIsRelative(path) != PathIsRelative(base)) return true;
  size_t common = 0, place = 0;  // up to the last '/' that both share
  while (place < path.GetLength() && place < base.GetLength() && path[place] == base[place])
    if (path[place++] == '/') common = place;
  // Equal paths share their last segment too, which makes the result empty.
  if (place == path.GetLength() && place == base.GetLength()) common = place;
  path.Delete(0, common);
  std::basic_string_view<T> rest = base.GetView().substr(common);
  const T up[] = {'.', '.', '/', 0};
  // Each '/' left in the base is a folder to leave: for "/a/x" from "/a/b/c" the rest is "b/c",
  // which gives "../x".
  for (auto count = std::count(rest.begin(), rest.end(), T('/')); count > 0; --count) path.Prepend(up, 3);
  // A leading '/' would read as absolute and an empty path as the base itself, so "/b" becomes
  // "./b" and "" becomes ".".
  if (path[0] == '/' || (path.IsEmpty() && !rest.empty())) path.Prepend(T('.'));
  return true;
}

// The templates are defined here and not in the header, so another character type needs its own
// line below.
#define INSTANTIATE(T)                                                  \
  template const T* PathLastSegment(const CBasicString<T>&);            \
  template bool PathRemoveLastSegment(CBasicString<T>&, bool);          \
  template bool PathRemoveDotSegments(CBasicString<T>&);                \
  template bool PathAppendSegment(CBasicString<T>&, const T*, bool, T); \
  template bool PathResolve(CBasicString<T>&, const CBasicString<T>&);  \
  template bool PathCombine(CBasicString<T>&, const CBasicString<T>&);  \
  template bool PathMakeRelative(CBasicString<T>&, const CBasicString<T>&);

INSTANTIATE(char)
INSTANTIATE(WChar)

}  // namespace BSE
