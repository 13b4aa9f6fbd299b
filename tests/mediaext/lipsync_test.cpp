#include "wyl/mediaext/lipsync.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "system_wrappers/include/ntp_time.h"

namespace {

/// A stream with a clock of its own, whose packets take `wayMs`.
struct Stream : webrtc::Syncable {
  Stream(int ticksPerMs, int wayMs) : ticksPerMs(ticksPerMs), wayMs(wayMs) {}

  void arrive(int64_t sentMs) {
    constexpr int64_t kSecond = 1000;
    info.latest_receive_time_ms = sentMs + wayMs;
    info.latest_received_capture_timestamp = info.capture_time_source_clock = (sentMs - stoodStillMs) * ticksPerMs;
    info.capture_time_ntp_secs = sentMs / kSecond;
    info.capture_time_ntp_frac = sentMs % kSecond * webrtc::NtpTime::kFractionsPerSecond / kSecond;
  }
  int delayMs() const { return std::max(kOwnDelayMs, leastMs); }

  uint32_t id() const override { return ticksPerMs; }
  absl::optional<Info> GetInfo() const override {
    Info now = info;
    now.current_delay_ms = delayMs();
    return now;
  }
  bool GetPlayoutRtpTimestamp(uint32_t*, int64_t*) const override { return false; }
  bool SetMinimumPlayoutDelay(int delay) override {
    leastMs = delay;
    return true;
  }
  void SetEstimatedPlayoutNtpTimestampMs(int64_t, int64_t) override {}

  static constexpr int kOwnDelayMs = 50;
  const int ticksPerMs, wayMs;
  int leastMs = 0, stoodStillMs = 0;
  Info info;
};

TEST(LipSyncTest, WhatComesSoonerWaitsForTheOtherButNotForLong) {
  const struct {
    int voicesWayMs, picturesWayMs, voiceWaitsMs, pictureWaitsMs;
  } cases[] = {
      {20, 30, 50, 50},    {20, 100, 50, 50}, {20, 160, 100, 50},
      {20, 2000, 100, 50}, {60, 20, 50, 90},  {2000, 20, 50, 100},
  };
  for (const auto& [voicesWay, picturesWay, voiceWaits, pictureWaits] : cases) {
    Stream voice(48, voicesWay), picture(90, picturesWay);
    rtcimp::LipSync lips(voice, picture);
    int64_t nowMs = 5000;
    for (int second = 0; second < 20; ++second) {
      voice.arrive(nowMs += 1000);
      picture.arrive(nowMs);
      lips.update();
    }
    EXPECT_NEAR(voice.delayMs(), voiceWaits, 30) << picturesWay;
    EXPECT_NEAR(picture.delayMs(), pictureWaits, 30) << picturesWay;

    voice.arrive(nowMs + 1000);
    lips.update();
    EXPECT_EQ(voice.leastMs, 0) << "there is no picture any more";
  }
}

TEST(LipSyncTest, NobodyWaitsLongerAfterAPauseOfTheMicrophone) {
  for (const int pauseMs : {100, 1000, 10'000}) {
    Stream voice(48, 20), picture(90, 30);
    rtcimp::LipSync lips(voice, picture);
    int64_t nowMs = 5000;
    for (int second = 0; second < 60; ++second) {
      if (second == 30) voice.stoodStillMs = pauseMs;
      voice.arrive(nowMs += 1000);
      picture.arrive(nowMs);
      lips.update();
      EXPECT_EQ(voice.delayMs(), Stream::kOwnDelayMs) << second;
      EXPECT_EQ(picture.delayMs(), Stream::kOwnDelayMs) << second;
    }
  }
}

}  // namespace
