#include "bse/containers/inline_array.h"

#include <gtest/gtest.h>

#include "bse/error.h"

namespace BSE {
namespace {

TEST(InlineArray, GrowsByItsRuleAndKeepsItsBytes) {
  const size_t cases[][2] = {{0, 8}, {8, 8}, {9, 32}, {33, 64}, {65, 128}, {1000, 1024}};
  for (auto [size, capacity] : cases) EXPECT_EQ(CInlineArray<char>::GetCapacityFor(size), capacity);
  EXPECT_EQ((CInlineArray<char, 256>::GetCapacityFor(257)), 512u);

  CInlineArray<unsigned char> bytes;
  memcpy(bytes.GetData(), "abcdefgh", 8);
  bytes.Reserve(60);
  EXPECT_EQ(std::string(bytes.GetData(), bytes.GetData() + 64), "abcdefgh" + std::string(56, 0));
  EXPECT_THROW(bytes.Reserve(SIZE_MAX), const CError*);
  bytes.SetSize(3, true);
  EXPECT_EQ(std::string(bytes.GetData(), bytes.GetData() + bytes.GetCapacity()), std::string("abc\0\0\0\0\0", 8));
}

}  // namespace
}  // namespace BSE
