#include <gmock/gmock.h>

#include "modules/video_coding/timing/timestamp_extrapolator.h"

namespace {

using webrtc::TimeDelta;
using webrtc::Timestamp;

constexpr uint32_t kTicksPerMs = 90;

TEST(SenderClockTest, TwoPicturesThatTookDifferentlyLongMisplaceNoneThatCome) {
  constexpr int kSecondMs = 33, kLaterMs = 9'000;
  for (const int lateMs : {60, 0, -30}) {
    const Timestamp start = Timestamp::Seconds(100);
    webrtc::TimestampExtrapolator clock(start);
    clock.Update(start, 0);
    clock.Update(start + TimeDelta::Millis(kSecondMs + lateMs), kSecondMs * kTicksPerMs);

    const auto due = clock.ExtrapolateLocalTime(kLaterMs * kTicksPerMs);

    ASSERT_TRUE(due);
    EXPECT_NEAR((*due - start).ms(), kLaterMs, std::abs(lateMs) + 1) << lateMs;
  }
}

TEST(SenderClockTest, PicturesThatWereHeldBackDelayNoneThatComeInTime) {
  constexpr int kIntervalMs = 33, kPictures = 300, kHeldFrom = 100, kHeldUntil = 200;
  const Timestamp start = Timestamp::Seconds(100);
  webrtc::TimestampExtrapolator clock(start);
  for (int i = 0; i < kPictures; ++i) {
    const int arrivesMs = kIntervalMs * (i >= kHeldFrom && i < kHeldUntil ? kHeldUntil : i);
    clock.Update(start + TimeDelta::Millis(arrivesMs), i * kIntervalMs * kTicksPerMs);
    if (i < kHeldUntil) continue;
    const auto due = clock.ExtrapolateLocalTime(i * kIntervalMs * kTicksPerMs);
    ASSERT_TRUE(due);
    EXPECT_LE((*due - start).ms(), arrivesMs + 500) << i;
  }
}

}  // namespace
