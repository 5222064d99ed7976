/*
 * Loads the C maths library and a path that does not exist, and checks that symbols are found or
 * null and that a failed load explains itself.
 */
#include "bse/system/dynamic_library.h"

#include <gtest/gtest.h>

namespace BSE {
namespace {

TEST(DynamicLibrary, FindsSymbolsOrSaysWhyNot) {
  CDynamicLibrary math("libm.so.6"), missing("/no/such.so");
  EXPECT_TRUE(math.GetSymbol("cos"));
  EXPECT_FALSE(math.GetSymbol("no_such_function"));
  EXPECT_FALSE(missing.IsValid());
  EXPECT_FALSE(missing.GetSymbol("cos"));
  EXPECT_TRUE(missing.GetMessage().StartsWith(u"Error loading \"/no/such.so\": "));
  EXPECT_TRUE(missing.GetMessage().EndsWith(u"No such file or directory"));
}

}  // namespace
}  // namespace BSE
