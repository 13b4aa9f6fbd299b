#include "wyl/mediaext/repeats/standingqueue.h"

#include <gtest/gtest.h>

namespace {

/// In how many seconds of ten minutes a sender repeats, whose packets take so long with repeats and without.
int secondsWithRepeats(int roundTripWithMs, int roundTripWithoutMs) {
  rtcimp::StandingQueue queue;
  int seconds = 0;
  for (int64_t nowMs = 1'000'000; nowMs < 1'600'000; nowMs += 1000) {
    const bool isRepeating = !queue.isAvoided(nowMs);
    if (isRepeating) ++seconds;
    queue.onRoundTrip(isRepeating ? roundTripWithMs : roundTripWithoutMs, isRepeating, nowMs);
  }
  return seconds;
}

TEST(StandingQueueTest, OnlyRepeatsThatMakeSoundWaitAreAvoided) {
  EXPECT_EQ(secondsWithRepeats(50, 50), 600);
  EXPECT_LT(secondsWithRepeats(450, 50), 60);
  EXPECT_GT(secondsWithRepeats(600, 600), 500) << "it is a long way, and no queue";
}

}  // namespace
