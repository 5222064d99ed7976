/*
 * Looks up two codes that have a text and three that have none, such as 1, which is an errno
 * value.
 */
#include "bse/error_catalog.h"

#include <gtest/gtest.h>

#include "bse/text/string.h"

namespace BSE {
namespace {

TEST(Error, CatalogKnowsItsCodesOnly) {
  EXPECT_EQ(ToNarrow(FindMessage(0)), "The operation was completed successfully.");
  EXPECT_EQ(ToNarrow(FindMessage(0x8030FFFF)), "Unknown fatal error.");
  for (unsigned code : {1u, 0x80300001u, 0xFFFFFFFFu}) EXPECT_EQ(FindMessage(code), nullptr);
}

}  // namespace
}  // namespace BSE
