#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "tests/simulation/simulatedcall.h"

namespace {

using namespace std::chrono_literals;
using std::chrono::milliseconds;
using webrtc::TimeDelta;
using wyltest::LinkQuality;

class Dice {
 public:
  explicit Dice(unsigned seed) : chance_(seed) {}

  bool happens(double often) { return std::uniform_real_distribution<>(0, 1)(chance_) < often; }
  /// As many small numbers as large ones.
  int number(double from, double to) {
    return static_cast<int>(std::exp(std::uniform_real_distribution<>(std::log(from), std::log(to))(chance_)));
  }

 private:
  std::mt19937 chance_;
};

LinkQuality badLink(Dice& dice, unsigned seed) {
  LinkQuality link = {.delay = milliseconds(dice.number(2, 2000)), .seed = seed};
  if (dice.happens(0.3)) link.jitter = milliseconds(dice.number(5, 300));
  if (dice.happens(0.4)) link.loss = dice.number(1, 100) / 100.;
  if (dice.happens(0.3)) link.burst = dice.number(2, 20);
  if (dice.happens(0.2)) link.isPolicer = true;
  if (!dice.happens(0.6)) return link;
  link.kbps = dice.number(15, 4000);
  if (dice.happens(0.3)) link.mostKbps = link.kbps * dice.number(2, 20);
  link.queue = milliseconds(dice.number(50, 5000));
  return link;
}

/// Whatever has happened to the links: when they are good again, so is the call, by itself.
TEST(HistoriesTest, NoBadMomentStaysForEver) {
  constexpr LinkQuality kGood{.delay = 25ms};
  for (unsigned seed = 1; seed <= 60; ++seed) {
    SCOPED_TRACE(seed);
    Dice dice(seed);
    wyltest::Simulation simulation;
    wyltest::Links annas(simulation, kGood), bens(simulation, kGood);
    wyltest::SimulatedCall call(simulation, wyltest::Side::kit, annas, bens, seed);
    simulation.run(TimeDelta::Seconds(10));
    for (int troubles = dice.number(1, 5); troubles > 0; --troubles) {
      if (dice.happens(0.6)) annas.change(badLink(dice, seed));
      if (dice.happens(0.6)) bens.change(badLink(dice, seed));
      simulation.run(TimeDelta::Millis(dice.number(100, 20'000)));
    }
    annas.change(kGood);
    bens.change(kGood);
    simulation.run(TimeDelta::Seconds(45));
    call.takeImpression();
    simulation.run(TimeDelta::Seconds(10));
    const wyltest::Impression impression = call.takeImpression();
    EXPECT_LT(impression.still, 1);
    EXPECT_GT(impression.kbps, 500);
    EXPECT_LT(impression.voiceMs, 150);
    EXPECT_LT(impression.voiceMissing, 1);
  }
}

}  // namespace
