#include <gtest/gtest.h>

#include <algorithm>
#include <ostream>
#include <vector>

#include "tests/simulation/situations.h"

namespace {

using wyltest::Impression;

struct Row {
  const char* situation;
  double still, longestMs, delayMs, leastKbps, mostKbps, voiceMs, missing;

  friend void PrintTo(const Row& row, std::ostream* out) { *out << row.situation; }
};

/// What calls have to reach. Each row fails when a rule that it needs is switched off. See docs/congestion.md.
std::vector<Row> rows() {
  return {
      {"good-joins", 0, 55, 50, 2400, 2600, 80, 0},  // The room gets larger all the time.
      {"loss-up", 3, 500, 250, 2000, 2600, 150, 1},
      {"loss-down", 3, 500, 250, 2000, 2600, 145, 1},
      {"loss-begin", 14, 1000, 650, 1300, 2600, 145, 2},
      {"loss-half", 17, 1000, 500, 1400, 2600, 170, 5},
      {"loss-half-viewer", 15, 900, 400, 1500, 2600, 170, 5},
      {"loss-bursts", 3, 400, 150, 2200, 2600, 100, 1},
      {"loss-sudden", 6, 650, 90, 330, 500, 160, 2},
      {"satellite-later", 4, 900, 500, 2000, 2600, 370, 1},
      {"jitter-60", 0, 100, 110, 2000, 2600, 145, 1},
      {"jitter-gone", 0, 60, 60, 2300, 2650, 130, 0},
      {"stall", 2, 250, 650, 2300, 2650, 380, 1},
      {"narrow-two", 9, 800, 350, 60, 200, 270, 3},
      {"narrow-onset", 3, 400, 100, 320, 500, 215, 4},
      {"narrow-later", 5, 700, 150, 230, 500, 280, 4},
      {"narrow-policer", 1, 250, 100, 458, 500, 100, 1},
      {"narrow-sudden", 7, 600, 300, 460, 500, 110, 2},
      {"narrow-viewer", 0, 100, 130, 600, 1000, 100, 1},
      {"narrow-voice", 100, 30'000, 30'000, 40, 50, 135, 1},
      {"narrow-small", 1, 200, 130, 120, 200, 260, 1},
      {"repeats-voice", 100, 30'000, 30'000, 25, 50, 150, 1},
      {"repeats-picture", 1, 300, 70, 190, 260, 190, 1},
      {"narrow-after", 0, 60, 60, 1500, 2600, 90, 0},
      {"narrow-moment", 0, 60, 60, 1500, 2600, 90, 0},
      {"narrow-noise", 2, 400, 200, 2000, 2600, 170, 0.5},
      {"queue-gone", 0, 60, 60, 700, 2600, 120, 0},
      {"mutual-onset", 20, 2000, 400, 170, 300, 385, 5},
      {"mutual-viewer", 32, 3000, 800, 150, 300, 430, 8},
      {"shared-bare", 0, 80, 90, 690, 900, 120, 1},
      {"mobile-viewer", 1, 400, 200, 250, 2600, 190, 2},
      {"mobile-sender", 0.5, 200, 150, 400, 2600, 230, 1},
      {"shared-home", 12, 3000, 550, 105, 200, 430, 1},
      {"voice-barely", 100, 60'000, 60'000, 40, 50, 450, 5},
      {"voice-queue", 100, 60'000, 60'000, 40, 50, 350, 5},
      {"voice-longer", 100, 60'000, 60'000, 40, 50, 260, 1},
      {"hiccups", 0, 200, 50, 1200, 2600, 165, 0.3},
      {"mobile-edge", 100, 30'000, 6000, 40, 70, 1200, 12},
      {"mobile-edge-up", 75, 25'000, 2500, 50, 80, 1950, 9},
  };
}

class BadLinkTest : public testing::TestWithParam<Row> {};

TEST_P(BadLinkTest, PeopleSeeAndHearEachOther) {
  const Row& row = GetParam();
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

INSTANTIATE_TEST_SUITE_P(Rows, BadLinkTest, testing::ValuesIn(rows()));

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
