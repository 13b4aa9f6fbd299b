#include <gtest/gtest.h>

#include <algorithm>

#include "tests/simulation/situations.h"

namespace {

using wyltest::Impression;

/// Each row fails when a rule that it needs is switched off. See docs/congestion.md.
TEST(CallsTest, PeopleSeeAndHearEachOtherOnBadLinks) {
  const struct {
    const char* situation;
    double still, longestMs, delayMs, leastKbps, mostKbps, voiceMs, missing;
  } rows[] = {
      {"good-joins", 0, 55, 50, 2400, 2600, 30, 0},         {"loss-up", 5, 500, 250, 1300, 2600, 55, 25},
      {"loss-begin", 11, 700, 450, 1100, 2600, 55, 25},     {"loss-half", 36, 1200, 600, 800, 2600, 30, 55},
      {"loss-bursts", 3, 400, 150, 2000, 2600, 30, 8},      {"loss-sudden", 5, 600, 100, 290, 500, 30, 8},
      {"satellite-later", 8, 900, 500, 1400, 2600, 310, 4}, {"jitter-60", 0, 100, 110, 1500, 2600, 95, 1},
      {"stall", 0, 100, 650, 2300, 2600, 850, 0},           {"narrow-two", 7, 700, 200, 60, 200, 230, 4},
      {"narrow-onset", 4, 600, 150, 230, 500, 200, 4},      {"narrow-later", 10, 900, 500, 300, 500, 240, 8},
      {"narrow-policer", 1, 250, 100, 420, 500, 30, 5},     {"narrow-sudden", 5, 600, 300, 420, 500, 30, 8},
      {"narrow-viewer", 0, 100, 130, 700, 1000, 100, 1},    {"narrow-after", 0, 60, 60, 1500, 2600, 30, 0},
      {"shared-bare", 0, 80, 90, 880, 1050, 80, 1},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.situation);
    const auto& all = wyltest::situations();
    const auto situation = std::find_if(all.begin(), all.end(), [&](const auto& s) { return s.name == row.situation; });
    ASSERT_NE(situation, all.end());
    const Impression kit = impressionOf(*situation, wyltest::Side::kit);
    EXPECT_LE(kit.still, row.still);
    EXPECT_LE(kit.longestMs, row.longestMs);
    EXPECT_LE(kit.delayMs, row.delayMs);
    EXPECT_GE(kit.kbps, row.leastKbps);
    EXPECT_LE(kit.kbps, row.mostKbps);
    EXPECT_LE(kit.voiceMs, row.voiceMs);
    EXPECT_LE(kit.voiceMissing, row.missing);
  }
}

/// The media engine would end the process.
TEST(CallsTest, NoLossStopsThePacer) {
  for (const double loss : {0.8, 0.95, 0.99}) {
    wyltest::Simulation simulation;
    wyltest::Links annas(simulation, {.loss = loss}), bens(simulation, {});
    wyltest::SimulatedCall call(simulation, wyltest::Side::kit, annas, bens);
    for (int second = 0; second < 30; ++second) {
      simulation.run(webrtc::TimeDelta::Seconds(1));
      EXPECT_GT(call.anna().pace().kbps(), 1) << loss;
    }
  }
}

}  // namespace
