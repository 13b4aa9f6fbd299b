#include "wyl/mediaext/congestion/lossjudge.h"

#include <gtest/gtest.h>

#include "tests/mediaext/congestion/link.h"

namespace {

using wyltest::sendOver;
using wyltest::SimulatedLink;

TEST(LossJudgeTest, TellsNoiseFromANarrowLink) {
  const struct {
    double kbps, noise;
    bool isNarrow, isNoiseProved;
  } cases[] = {
      {SimulatedLink::kWide, 0, false, false},
      {SimulatedLink::kWide, 0.05, false, true},
      {SimulatedLink::kWide, 0.2, false, true},
      {600, 0, true, false},
      {600, 0.15, true, true},
      {40, 0, true, false},  // So narrow that the rest looks like noise.
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.kbps << " kbit/s, noise " << c.noise);
    rtcimp::LossJudge judge;
    sendOver({c.kbps, c.noise}, 23, judge);  // Less was sent in the end.
    EXPECT_EQ(judge.isNarrow(), c.isNarrow);
    if (c.isNarrow) EXPECT_NEAR(judge.capacity().kbps() / c.kbps, 1, 0.25);
    EXPECT_EQ(judge.isNoiseProved(), c.isNoiseProved);
    if (c.isNoiseProved) EXPECT_NEAR(judge.noise(), c.noise, 0.08);  // As well as 15 s can tell.
  }
}

TEST(LossJudgeTest, SoonKnowsThatALinkHasChanged) {
  const SimulatedLink good(SimulatedLink::kWide, 0), noisy(SimulatedLink::kWide, 0.2), narrow(600, 0);
  rtcimp::LossJudge judge;
  sendOver(good, 20, judge);
  sendOver(noisy, 5, judge);
  EXPECT_TRUE(judge.isNoiseProved());
  EXPECT_FALSE(judge.isNarrow());
  sendOver(good, 5, judge);
  EXPECT_FALSE(judge.isNoiseProved());
  sendOver(narrow, 10, judge);
  EXPECT_TRUE(judge.isNarrow());
}

}  // namespace
