#include <gtest/gtest.h>

#include <algorithm>

#include "tests/simulation/situations.h"

namespace {

using wyltest::Impression;

/// What bench_congestion shows of the kit must not get worse than this.
TEST(CallsTest, PeopleSeeAndHearEachOtherOnBadLinks) {
  const struct {
    const char* situation;
    double still, delayMs, kbps, voiceMs;
  } rows[] = {
      {"good", 0, 50, 2400, 30},          {"loss-up", 6, 250, 1300, 60},      {"loss-down", 6, 250, 1300, 60},
      {"satellite", 6, 600, 1500, 310},   {"jitter-60", 0, 120, 1500, 100},   {"narrow-two", 6, 300, 70, 250},
      {"narrow-onset", 6, 250, 250, 250}, {"narrow-sudden", 8, 250, 400, 30}, {"narrow-policer", 1, 100, 400, 30},
      {"after-narrow", 0, 60, 1700, 30},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.situation);
    const auto& all = wyltest::situations();
    const auto situation = std::find_if(all.begin(), all.end(), [&](const auto& s) { return s.name == row.situation; });
    ASSERT_NE(situation, all.end());
    const Impression kit = impressionOf(*situation, wyltest::Side::kit);
    EXPECT_LE(kit.still, row.still);
    EXPECT_LE(kit.delayMs, row.delayMs);
    EXPECT_GE(kit.kbps, row.kbps);
    EXPECT_LE(kit.voiceMs, row.voiceMs);
  }
}

}  // namespace
