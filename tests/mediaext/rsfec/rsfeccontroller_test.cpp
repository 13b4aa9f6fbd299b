#include "wyl/mediaext/rsfec/rsfeccontroller.h"

#include <gtest/gtest.h>

#include <random>

#include "tests/mediaext/rsfec/packets.h"
#include "wyl/mediaext/rsfec/rsfecencoder.h"

namespace {

/// The share of groups that lose more packets than there is parity for. `toldLoss` is of 255.
double shareOfGroupsInNeedOfResends(uint8_t toldLoss, double loss, int64_t roundTripMs) {
  const auto protection = std::make_shared<rtcimp::Protection>();
  rtcimp::RsfecController(protection).UpdateFecRates(1'000'000, 30, toldLoss, {}, roundTripMs);
  rtcfec::RsfecEncoder encoder;
  encoder.SetProtectionLevel(protection->loss);
  std::mt19937 chance(1);
  std::bernoulli_distribution isLost(loss);
  int groups = 0, failed = 0;
  for (int number = 0; number < 50'000; ++number) {
    const bool endsPicture = number % 7 == 6;
    const int64_t nowMs = 1'000'000 + number / 7 * 33;
    const auto parity = encoder.AddMediaPacket(wyltest::mediaPacket(number, 100, endsPicture), 1, nowMs);
    if (parity.empty()) continue;
    int lost = 0;
    for (int packet = parity[0][1] + static_cast<int>(parity.size()); packet > 0; --packet) lost += isLost(chance);
    ++groups;
    if (lost > std::ssize(parity)) ++failed;
  }
  return groups > 0 ? static_cast<double>(failed) / groups : 1;
}

// The controller is told somewhat more than what gets lost.
TEST(RsfecControllerTest, OnAFarWayParitySufficesForNearlyAllGroups) {
  EXPECT_LT(shareOfGroupsInNeedOfResends(70, 0.2, /*roundTripMs=*/500), 0.01);
  EXPECT_LT(shareOfGroupsInNeedOfResends(10, 0.03, /*roundTripMs=*/300), 0.01);
}

TEST(RsfecControllerTest, AFarWayIsFarWhilePicturesHaveToWait) {
  const auto protection = std::make_shared<rtcimp::Protection>();
  rtcimp::RsfecController controller(protection);
  const auto protectionAt = [&](int64_t roundTripMs) {
    controller.UpdateFecRates(1'000'000, 30, /*loss=*/3, {}, roundTripMs);
    return protection->loss.load();
  };
  const int far = protectionAt(500);
  EXPECT_GT(far, 0);
  EXPECT_EQ(protectionAt(0), far) << "what has left the encoder is still on its way";
  EXPECT_EQ(protectionAt(50), 0);
}

}  // namespace
