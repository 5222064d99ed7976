/*
 * Checks which products and row sizes are granted and which are refused.
 */
#include "bse/limits.h"

#include <gtest/gtest.h>

namespace {

TEST(Limits, ProductsThatDoNotFitAreRefused) {
  EXPECT_EQ(BSE::CheckedMultiply({3, 4, 5}), 60);
  // The 0 decides, although the factors before it would overflow.
  EXPECT_EQ(BSE::CheckedMultiply({INT64_MAX, 2, 0}), 0);
  EXPECT_FALSE(BSE::CheckedMultiply({INT64_MAX, 2}));
  EXPECT_FALSE(BSE::CheckedMultiply({INT64_MAX, 2, -1}));
  EXPECT_FALSE(BSE::CheckedMultiply({1000, 1000}, 999999));
  // 9 bits need a second byte.
  EXPECT_EQ(BSE::RowBytes(9, 1, 1), 2);
  EXPECT_FALSE(BSE::RowBytes(int64_t(1) << 40, 4, 16));
}

}  // namespace
