#include "wyl/mediaext/congestion/burstpace.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

using rtcimp::BurstPace;
using webrtc::DataRate;
using webrtc::TimeDelta;

/// The link lets that much out, and lets 30 ms wait.
DataRate rateAfterKeyFrames(int count, DataRate link) {
  BurstPace pace;
  const auto size = webrtc::DataSize::Bytes(1200);
  auto now = webrtc::Timestamp::Seconds(1000), free = now;
  int64_t number = 0;
  for (int picture = 0; picture < 2 * count; ++picture) {
    const DataRate rate = std::max(pace.rate(), DataRate::KilobitsPerSec(6000));
    std::vector<webrtc::PacketResult> packets(picture % 2 == 0 ? 40 : 1);
    for (webrtc::PacketResult& packet : packets) {
      packet.sent_packet = {.send_time = now, .size = size, .sequence_number = ++number};
      if (free < now + TimeDelta::Millis(30)) packet.receive_time = free = std::max(free, now) + size / link;
      now += size / rate;
    }
    pace.onFeedback(packets);
    now += TimeDelta::Millis(100);
  }
  return pace.rate();
}

TEST(BurstPaceTest, KeyFramesLeaveAsFastAsTheLinkCarriesThem) {
  EXPECT_GT(rateAfterKeyFrames(5, DataRate::KilobitsPerSec(100'000)).kbps(), 25'000);
  for (const int count : {19, 20}) {
    EXPECT_NEAR(rateAfterKeyFrames(count, DataRate::KilobitsPerSec(10'000)).kbps(), 12'500, 3'500);
  }
  EXPECT_NEAR(rateAfterKeyFrames(20, DataRate::KilobitsPerSec(3'000)).kbps(), 3'000, 500);
}

}  // namespace
