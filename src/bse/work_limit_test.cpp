/*
 * Checks that processor time counts against a limit even when hardly any work is reported, that
 * nested limits don't charge each other, and that a paused account can go on in other threads. The
 * tests burn real processor time through Toil, under limits of a tenth of a second.
 */
#include "bse/work_limit.h"

#include <ctime>
#include <thread>

#include "gtest/gtest.h"

namespace BSE {

namespace {

double GetThreadSeconds() {
  timespec time = {};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return time.tv_sec + time.tv_nsec * 1e-9;
}

// Uses the processor, and hardly counts it. False when the work was used up before.
bool Toil(double seconds) {
  for (const double end = GetThreadSeconds() + seconds; GetThreadSeconds() < end;)
    if (!CWorkLimit::Spend(1)) return false;
  return true;
}

class CWorkLimitTest : public testing::Test {
protected:
  // The seconds hold for the whole process, so the destructor puts the usual ones back for other
  // tests.
  CWorkLimitTest() { CWorkLimit::SetSeconds(0.1); }
  ~CWorkLimitTest() { CWorkLimit::SetSeconds(CWorkLimit::UsualSeconds); }
};

TEST_F(CWorkLimitTest, EndsWhatTakesLongerThanItCounts) {
  const CWorkLimit limit(0);
  EXPECT_FALSE(Toil(60));
  EXPECT_TRUE(limit.WasReached());
  EXPECT_TRUE(CWorkLimit::UseReserve());
  // The reserve is an eighth of the work, here 12.5 ms, and is granted once.
  EXPECT_TRUE(CWorkLimit::Spend(1));
  EXPECT_FALSE(Toil(60));
  EXPECT_FALSE(CWorkLimit::UseReserve());
}

TEST_F(CWorkLimitTest, EachTaskPaysItsOwnTime) {
  const CWorkLimit outer(0);
  for (int i = 0; i < 10; ++i) {
    const CWorkLimit inner(0);
    // Ten times 0.02 seconds are twice what the outer limit allows, so it would fail below if it
    // paid for them.
    EXPECT_TRUE(Toil(0.02));
  }
  EXPECT_TRUE(Toil(0.02));
}

TEST_F(CWorkLimitTest, PausedTaskGoesOnWithWhatItHadLeft) {
  CWorkLimit::SAccount rest = [] {
    const CWorkLimit limit(0);
    return limit.GetAccount();
  }();
  int slices = 0;
  for (bool isUsedUp = false; !isUsedUp && slices < 1000; ++slices) {
    EXPECT_TRUE(Toil(0.05));  // between the slices
    std::thread([&] {
      const CWorkLimit limit(rest);
      Toil(0.02);
      rest = CWorkLimit::GetAccount();
      isUsedUp = limit.WasReached();
    }).join();
  }
  // At 0.02 of 0.1 seconds a slice, about five are expected; the bounds leave room for coarse
  // clocks.
  EXPECT_GT(slices, 3);
  EXPECT_LT(slices, 1000);
}

}  // namespace

}  // namespace BSE
