/*
 * Fills a cache past its bytes and checks which values remain.
 */
#include "bse/containers/recent_cache.h"

#include <gtest/gtest.h>

namespace PDF {
namespace {

TEST(RecentCache, DropsWhatWasNotAskedForLongest) {
  constexpr size_t Third = 300'000;
  CRecentCache<int, char> cache(1'000'000);
  for (int key : {1, 2, 3}) cache.Add(key, 'a' + key, Third);
  // Moves 1 to the front, so that 2 is the oldest when the fourth value exceeds the limit.
  ASSERT_TRUE(cache.Find(1));
  cache.Add(4, 'e', Third);
  cache.Add(5, 'f', 2 * Third);  // too large to be worth the others
  EXPECT_FALSE(cache.Find(2));
  EXPECT_FALSE(cache.Find(5));
  for (int key : {1, 3, 4}) EXPECT_TRUE(cache.Find(key) && *cache.Find(key) == 'a' + key) << key;
}

}  // namespace
}  // namespace PDF
