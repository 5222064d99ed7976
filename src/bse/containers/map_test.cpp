#include "bse/containers/map.h"

#include <gtest/gtest.h>

#include <string>

namespace BSE {
namespace {

TEST(Map, KeepsOrderAndNumbersThroughGrowthAndRemoval) {
  CBasicMap map;
  int values[100];
  auto key = [](int i) { return (i % 2 ? "key " : "a key that is too long to lie in its entry ") + std::to_string(i); };
  for (int i = 0; i < 100; ++i) EXPECT_EQ(i, map.SetAt(key(i).data(), key(i).size(), &values[i]));
  for (int i = 0; i < 100; i += 3) EXPECT_EQ(&values[i], map.RemoveKey(key(i).data(), key(i).size()));
  EXPECT_EQ(66, map.GetCount());
  CBasicMap copy(map);
  int position = copy.GetStartPosition();
  for (int i = 0; i < 100; ++i) {
    void* expected = i % 3 ? &values[i] : nullptr;
    EXPECT_EQ(expected, map.Lookup(key(i).data(), key(i).size())) << i;
    if (!expected) continue;
    EXPECT_EQ(i, position);
    EXPECT_EQ(key(i), copy.GetKey(position));
    position = copy.GetNextPosition(position);
  }
  EXPECT_EQ(100, map.SetAt(key(0).data(), key(0).size(), nullptr));
}

TEST(StringMap, CopiesItsValues) {
  CStringMap<char> map, copy;
  map.SetAt("", "of nothing");
  map.SetAt("key", "a value");
  map.SetAt("key", map.Lookup("key") + 2);
  copy = map;
  map.RemoveKey("key");
  EXPECT_EQ(map.Lookup("key"), nullptr);
  EXPECT_STREQ(copy.Lookup("key"), "value");
  EXPECT_STREQ(copy.Lookup(""), "of nothing");
}

}  // namespace
}  // namespace BSE
