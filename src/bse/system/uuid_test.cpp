#include "bse/system/uuid.h"

#include <gtest/gtest.h>

namespace BSE {
namespace {

TEST(Uuid, HasVersionAndVariant) {
  std::string one = CreateUUID(), other = CreateUUID();
  EXPECT_NE(one, other);
  EXPECT_EQ(one[14], '4');
  EXPECT_NE(std::string("89AB").find(one[19]), std::string::npos);
  // The example of RFC 4122's successor: www.example.com in the DNS name space.
  EXPECT_EQ(CreateNameUUID("6ba7b810-9dad-11d1-80b4-00c04fd430c8", "www.example.com"),
            "2ED6657D-E927-568B-95E1-2665A8AEA6A2");
  EXPECT_EQ(FormatUUID("6ba7b8109dad11d180b400c04fd430c8"), "6BA7B810-9DAD-11D1-80B4-00C04FD430C8");
  EXPECT_EQ(FormatUUID("6ba7b8109dad11d180b400c04fd430c"), "");
}

}  // namespace
}  // namespace BSE
