#include "wyl/mediaext/congestion/lossjudge.h"

#include <gtest/gtest.h>

#include "tests/mediaext/congestion/link.h"

namespace {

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
      {40, 0, false, false},  // So narrow that the rest looks like noise.
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.kbps << " kbit/s, noise " << c.noise);
    SimulatedLink link(c.kbps, c.noise);
    rtcimp::LossJudge judge;
    auto now = webrtc::Timestamp::Seconds(1000);
    for (int step = 0; step < 20'000 / SimulatedLink::kStepMs; ++step) {
      const double kbps = 300 + 100 * (step / 20 % 10);  // Another rate each second.
      const auto packets = link.carry(now, kbps);
      for (const auto& packet : packets) judge.onSent(packet.sent_packet);
      judge.onFeedback(packets);
      now += webrtc::TimeDelta::Millis(SimulatedLink::kStepMs);
    }
    EXPECT_EQ(judge.isNarrow(), c.isNarrow);
    EXPECT_EQ(judge.isNoiseProved(), c.isNoiseProved);
    if (c.isNoiseProved) EXPECT_NEAR(judge.noise(), c.noise, 0.08);  // As well as 15 s can tell.
  }
}

}  // namespace
