/*
 * Checks that addresses split into the expected parts and compose to the same text, that
 * references resolve against a base, and that escapes and queries decode as intended.
 */
#include "bse/text/uri.h"

#include <gtest/gtest.h>

namespace BSE {
namespace {

TEST(Uri, SplitsAndComposes) {
  struct {
    const char *text, *scheme, *host, *path;
  } cases[] = {{"a:b/c", "a", "", "b/c"},
               {"/a:b", "", "", "/a:b"},
               {"a/b:c", "", "", "a/b:c"},
               {":x", "", "", "x"},
               {"//", "", "", ""},
               {"x?", "", "", "x"},
               {"s://u@h:8/p?q#f", "s", "h", "/p"},
               {"s://[::1]:8/p", "s", "[::1]", "/p"},
               {"s://@h:port/p", "s", "h", "/p"}};
  for (auto& c : cases) {
    CURI uri(c.text);
    EXPECT_EQ(uri.scheme, c.scheme);
    EXPECT_EQ(uri.authority.host, c.host);
    EXPECT_EQ(uri.path, c.path);
    uri.Compose();
    EXPECT_EQ(uri.GetText(), c.text);
  }
  CURI uri("HTTP://Host:80/a/./b/../c");
  uri.Normalize(80, true);
  EXPECT_EQ(uri.GetText(), "http://host/a/c");
  EXPECT_EQ(CURIAuthority("1.2.3.4").GetHostType(), CURIAuthority::IPv4);
  EXPECT_EQ(CURIAuthority("1.2.3.400").GetHostType(), CURIAuthority::Name);
}

TEST(Uri, ResolvesAgainstABase) {
  // Each row has a reference and its result against the base below, from a plain name up to one
  // with its own authority or scheme.
  const char* cases[][2] = {{"d", "http://h/a/b/d"},    {"../d?x", "http://h/a/d?x"}, {"", "http://h/a/b/c?q"},
                            {"?x", "http://h/a/b/c?x"}, {"//i/x", "http://i/x"},      {"m:x", "m:x"}};
  for (auto& c : cases) {
    CURI uri(c[0]);
    uri.Resolve(CURI("http://h/a/b/c?q"));
    EXPECT_EQ(uri.GetText(), c[1]);
  }
}

TEST(Uri, EscapesAndQueries) {
  EXPECT_EQ(PercentEncode("a b&c"), "a%20b%26c");
  std::string text;
  EXPECT_TRUE(PercentDecode("%41%4a%4A%I0", text));
  EXPECT_EQ(text, "AJJ\x10");
  for (const char* broken : {"%4", "%", "%G1"}) EXPECT_FALSE(PercentDecode(broken, text));
  CQuery query = ParseQuery("x=1&y&z=&x=2%20");
  // "z=" is left out, and the second x replaces the value of the first without moving it.
  EXPECT_EQ(query, (CQuery{{"x", "2 "}, {"y", ""}}));
  EXPECT_EQ(FormatQuery(query), "x=2%20&y");
}

}  // namespace
}  // namespace BSE
