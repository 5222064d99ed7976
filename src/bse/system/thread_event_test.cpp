/*
 * Checks an event's waits before and after another thread sets it.
 */
#include "bse/system/thread_event.h"

#include <gtest/gtest.h>

#include <thread>

namespace BSE {
namespace {

TEST(Event, WakesAndResets) {
  for (bool manualReset : {false, true}) {
    CEvent event(manualReset);
    EXPECT_FALSE(event.Wait(0));
    std::jthread setter([&] { event.Set(); });
    EXPECT_TRUE(event.Wait());
    // Without manual reset the wait above has cleared the flag, so this one times out.
    EXPECT_EQ(event.Wait(0), manualReset);
  }
}

}  // namespace
}  // namespace BSE
