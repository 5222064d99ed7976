/*
 * Checks with a log of letters that a failed start is repeated, a running module is left alone and
 * stopping goes backwards.
 */
#include "bse/system/library.h"

#include <gtest/gtest.h>

#include <string>

namespace BSE {
namespace {

TEST(Library, StartsModulesOnceAndStopsThemInReverse) {
  static std::string log;
  // The second start succeeds only when the log exceeds two letters: "AB" fails, "ABB" passes.
  static constinit CLibraryHandle first([] { return log += "A", true; }, [] { log += "a"; }),
      second([] { return log += "B", log.size() > 2; }, [] { log += "b"; }), without(nullptr, nullptr);
  log.clear();
  EXPECT_TRUE(CLibrary::Initialize(first));
  EXPECT_FALSE(CLibrary::Initialize(second));
  EXPECT_TRUE(CLibrary::Initialize(second));
  EXPECT_TRUE(CLibrary::Initialize(first));
  EXPECT_FALSE(CLibrary::Initialize(without));
  CLibrary::DestroyInstance();
  EXPECT_EQ(log, "ABBba");
}

}  // namespace
}  // namespace BSE
