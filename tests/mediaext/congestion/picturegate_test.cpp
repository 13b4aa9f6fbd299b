#include "wyl/mediaext/congestion/picturegate.h"

#include <gtest/gtest.h>

namespace {

using webrtc::TimeDelta;

/// A call whose first picture has arrived. Everything is under way for 50 ms and longer by what it waits, and then
/// reported at once.
class Way {
 public:
  Way() { arrive(send(/*isVoice=*/false)); }

  webrtc::PacketResult send(bool isVoice = true) {
    webrtc::PacketResult packet;
    packet.sent_packet.send_time = now;
    packet.sent_packet.sequence_number = ++number_;
    packet.sent_packet.audio = isVoice;
    gate.onSent(packet.sent_packet);
    return packet;
  }
  void arrive(webrtc::PacketResult packet, TimeDelta wait = TimeDelta::Zero()) {
    packet.receive_time = packet.sent_packet.send_time + TimeDelta::Millis(50) + wait;
    now = std::max(now, packet.receive_time);
    gate.onFeedback({packet}, now);
  }

  rtcimp::PictureGate gate;
  webrtc::Timestamp now = webrtc::Timestamp::Seconds(1000);

 private:
  int64_t number_ = 0;
};

TEST(PictureGateTest, PicturesWaitUntilTheLastOneHasArrived) {
  Way way;
  ASSERT_TRUE(way.gate.isOpen());
  way.arrive(way.send());
  const auto late = way.send(), picture = way.send(/*isVoice=*/false);
  way.arrive(late, TimeDelta::Millis(200));
  EXPECT_FALSE(way.gate.isOpen());
  way.arrive(picture, TimeDelta::Millis(200));
  EXPECT_TRUE(way.gate.isOpen());
}

TEST(PictureGateTest, PicturesWaitNoLongerThanTheQueueWas) {
  const struct {
    TimeDelta queue, longest;
  } cases[] = {
      {TimeDelta::Millis(200), TimeDelta::Millis(200)},
      {TimeDelta::Seconds(3600), TimeDelta::Seconds(2)},  // A clock that was set.
  };
  for (const auto& [queue, longest] : cases) {
    Way way;
    way.arrive(way.send());
    const auto late = way.send();
    way.send();  // Nobody hears of it.
    way.arrive(late, queue);
    way.gate.onTime(way.now + longest - TimeDelta::Millis(10));
    EXPECT_FALSE(way.gate.isOpen());
    way.gate.onTime(way.now + longest + TimeDelta::Millis(10));
    EXPECT_TRUE(way.gate.isOpen());
  }
}

TEST(PictureGateTest, PicturesDoNotWaitWhenAllHasArrived) {
  Way way;
  way.arrive(way.send());
  way.arrive(way.send(), TimeDelta::Millis(200));
  EXPECT_TRUE(way.gate.isOpen());
}

TEST(PictureGateTest, ALongerWayOrTheQueueOfOthersIsNoReasonToWaitAgain) {
  Way way;
  way.arrive(way.send());
  const auto arriveLate = [&] {
    const auto late = way.send();
    way.send();  // Still on its way.
    way.arrive(late, TimeDelta::Millis(200));
    return way.gate.isOpen();
  };
  EXPECT_FALSE(arriveLate());
  for (int i = 0; i < 10; ++i) EXPECT_TRUE(arriveLate());
}

TEST(PictureGateTest, PicturesWaitWhileNobodySaysWhatArrives) {
  Way way;
  way.gate.onTime(way.now + TimeDelta::Seconds(10));  // Nothing was sent.
  EXPECT_TRUE(way.gate.isOpen());
  way.send();
  way.gate.onTime(way.now + TimeDelta::Millis(490));
  EXPECT_TRUE(way.gate.isOpen());
  way.gate.onTime(way.now + TimeDelta::Millis(510));
  EXPECT_FALSE(way.gate.isOpen());
  way.arrive(way.send());
  EXPECT_TRUE(way.gate.isOpen());
}

TEST(PictureGateTest, ALinkThatLetsPacketsOutInGroupsHasNoQueue) {
  Way way;
  way.arrive(way.send());
  auto first = way.send();
  way.now += TimeDelta::Millis(100);
  auto last = way.send();
  way.send();  // It leaves with the next group.
  first.receive_time = last.receive_time = way.now + TimeDelta::Millis(50);
  way.gate.onFeedback({first, last}, last.receive_time);
  EXPECT_TRUE(way.gate.isOpen());
}

}  // namespace
