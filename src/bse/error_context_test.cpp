#include "bse/error_context.h"

#include <gtest/gtest.h>

#include <thread>

namespace BSE {
namespace {

TEST(Error, LastErrorIsSuccessUntilSomethingFails) {
  SetLastError(nullptr);
  EXPECT_EQ(GetLastError()->GetCode(), 0u);
  SetLastError(new CErrnoError(5));
  EXPECT_EQ(GetLastError()->GetCode(), 5u);
  SetLastError(nullptr);
  EXPECT_EQ(GetLastError()->GetCode(), 0u);
}

TEST(Error, LastErrorBelongsToItsThreadAndEndsWithIt) {
  struct CWatched : CError {
    explicit CWatched(bool& isGone) : CError(7), isGone(isGone) {}
    ~CWatched() override { isGone = true; }
    bool& isGone;
  };
  bool isGone = false;
  SetLastError(nullptr);
  std::thread([&] { SetLastError(new CWatched(isGone)); }).join();
  EXPECT_TRUE(isGone);
  EXPECT_EQ(GetLastError()->GetCode(), 0u);
}

}  // namespace
}  // namespace BSE
