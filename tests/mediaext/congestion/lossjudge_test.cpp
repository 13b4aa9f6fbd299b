#include "wyl/mediaext/congestion/lossjudge.h"

#include <gtest/gtest.h>

#include "tests/mediaext/congestion/link.h"

namespace {

using wyltest::SimulatedLink;

/// Sends over the link, at another rate each second.
void send(rtcimp::LossJudge& judge, SimulatedLink link, int seconds) {
  static auto now = webrtc::Timestamp::Seconds(1000);
  for (int step = 0; step < 1000 * seconds / SimulatedLink::kStepMs; ++step) {
    const double kbps = 300 + 100 * (step / 20 % 10);
    const auto packets = link.carry(now, kbps);
    for (const auto& packet : packets) judge.onSent(packet.sent_packet);
    judge.onFeedback(packets);
    now += webrtc::TimeDelta::Millis(SimulatedLink::kStepMs);
  }
}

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
    send(judge, {c.kbps, c.noise}, 23);  // Less was sent in the end.
    EXPECT_EQ(judge.isNarrow(), c.isNarrow);
    EXPECT_EQ(judge.isNoiseProved(), c.isNoiseProved);
    if (c.isNoiseProved) EXPECT_NEAR(judge.noise(), c.noise, 0.08);  // As well as 15 s can tell.
  }
}

TEST(LossJudgeTest, SoonKnowsThatALinkHasChanged) {
  const SimulatedLink good(SimulatedLink::kWide, 0), noisy(SimulatedLink::kWide, 0.2), narrow(600, 0);
  rtcimp::LossJudge judge;
  send(judge, good, 20);
  send(judge, noisy, 5);
  EXPECT_TRUE(judge.isNoiseProved());
  EXPECT_FALSE(judge.isNarrow());
  send(judge, good, 5);
  EXPECT_FALSE(judge.isNoiseProved());
  send(judge, narrow, 10);
  EXPECT_TRUE(judge.isNarrow());
}

}  // namespace
