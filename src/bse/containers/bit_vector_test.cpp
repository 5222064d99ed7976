#include "bse/containers/bit_vector.h"

#include <gtest/gtest.h>

namespace BSE {
namespace {

TEST(BitVector, TextsOfDigits) {
  CBitVector bits;
  bits.AppendBits(0xABC, 12);
  EXPECT_STREQ("ABC", bits.ToText(4));
  EXPECT_STREQ("MF", bits.ToText(5));
  bits.SetSize(3);
  bits.SetSize(16);
  EXPECT_EQ(5u << 13, bits.GetBits(0, 16));
  CBitVector base32;
  base32.AppendBase32(u"mzxw6===");
  EXPECT_EQ(25u, base32.GetSize());
  EXPECT_STREQ("MZXW6", base32.ToBase32());
}

}  // namespace
}  // namespace BSE
