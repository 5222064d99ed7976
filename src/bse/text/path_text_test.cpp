/*
 * Runs tables of paths through the functions, with the expected text last in each row.
 */
#include "bse/text/path_text.h"

#include <gtest/gtest.h>

namespace BSE {
namespace {

TEST(PathText, ResolvesAndRelates) {
  const char* normalized[][2] = {
      {"a/./b/../c", "a/c"}, {"../a", "../a"}, {"/../a", "/a"}, {"a/..", "./"}, {"a//b", "a//b"}};
  for (auto& c : normalized) {
    CString path(c[0]);
    PathRemoveDotSegments(path);
    EXPECT_STREQ(path, c[1]);
  }
  const char* resolved[][3] = {
      {"", "/x/y", "/x/y"}, {"c", "/x/y", "/x/c"}, {"/c", "/x/y", "/c"}, {"../c", "a/b/c", "a/c"}};
  for (auto& c : resolved) {
    CString path(c[0]);
    PathResolve(path, CString(c[1]));
    EXPECT_STREQ(path, c[2]);
  }
  // The last segment of the base counts as a file, so "/a/b/" seen from "/a/b/c" is the folder
  // itself.
  const char* relative[][3] = {{"/a/x", "/a/b/c", "../x"}, {"/a/b/", "/a/b/c", "."}, {"/a", "/a", ""}};
  for (auto& c : relative) {
    CString path(c[0]);
    PathMakeRelative(path, CString(c[1]));
    EXPECT_STREQ(path, c[2]);
  }
  // The directory has no '/' at its end, yet "b" must stay in the result.
  CWString folder(u"a/b");
  EXPECT_TRUE(PathCombine(folder, CWString(u"c/../d")));
  EXPECT_STREQ(ToNarrow(folder), "a/b/d");
}

}  // namespace
}  // namespace BSE
