#include "wyl/mediaext/rsfec/lateness.h"

#include <gtest/gtest.h>

namespace {

/// Ten seconds with a packet each 10 ms. Each tenth comes late, as a repair.
int delayAfterTenSeconds(rtcimp::Lateness& lateness, int64_t startMs, int lateMs) {
  int delayMs = 0;
  for (int i = 0; i < 1000; ++i) {
    const int64_t nowMs = startMs + 10 * i;
    const auto number = static_cast<uint16_t>(startMs / 10 + i);
    if (lateMs == 0 || number % 10 != 0) lateness.onPacket(number, /*isRepair=*/false, /*isLast=*/true, nowMs);
    const auto repaired = static_cast<uint16_t>(number - lateMs / 10 - 1);
    if (lateMs > 0 && repaired % 10 == 0) lateness.onPacket(repaired, /*isRepair=*/true, /*isLast=*/true, nowMs);
    if (i % 20 == 0) delayMs = lateness.playoutDelayMs();
  }
  return delayMs;
}

TEST(LatenessTest, PicturesWaitAsLongAsRepairsTake) {
  rtcimp::Lateness lateness;
  EXPECT_EQ(delayAfterTenSeconds(lateness, 600'000, 0), 0);
  EXPECT_EQ(delayAfterTenSeconds(lateness, 610'000, 80), 95);
  EXPECT_EQ(delayAfterTenSeconds(lateness, 620'000, 500), 200) << "no longer than that";
  delayAfterTenSeconds(lateness, 630'000, 0);
  delayAfterTenSeconds(lateness, 640'000, 0);
  delayAfterTenSeconds(lateness, 650'000, 0);
  EXPECT_EQ(delayAfterTenSeconds(lateness, 660'000, 0), 0);
}

TEST(LatenessTest, PicturesOfUnknownPaceDoNotWait) {
  rtcimp::Lateness lateness;
  uint16_t number = 0;
  int64_t nowMs = 1000;
  const auto picture = [&](bool isWhole) {
    constexpr int kPackets = 20;
    for (int i = 1; i <= kPackets; ++i, ++number) {
      if (isWhole || i != 10) lateness.onPacket(number, /*isRepair=*/false, /*isLast=*/i == kPackets, nowMs);
    }
    nowMs += 30;
    if (!isWhole) lateness.onPacket(number - 11, /*isRepair=*/true, /*isLast=*/false, nowMs);
  };
  for (int i = 0; i < 100; ++i) picture(/*isWhole=*/false);
  EXPECT_EQ(lateness.playoutDelayMs(), 0);
  picture(/*isWhole=*/true);
  EXPECT_EQ(lateness.playoutDelayMs(), 45);
}

TEST(LatenessTest, PacketsThatNeverComeMeanNothingWhenTheirNumbersReturn) {
  rtcimp::Lateness lateness;
  for (int i = 60'000; i < 125'536; ++i) {
    const bool isLost = i < 65'000 && i % 10 == 0;
    if (!isLost) lateness.onPacket(static_cast<uint16_t>(i), /*isRepair=*/false, /*isLast=*/true, 10 * i);
  }
  EXPECT_EQ(delayAfterTenSeconds(lateness, 1'255'360, 0), 0);
}

}  // namespace
