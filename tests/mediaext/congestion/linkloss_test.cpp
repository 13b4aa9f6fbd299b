#include "wyl/mediaext/congestion/linkloss.h"

#include <gtest/gtest.h>

#include "tests/mediaext/congestion/link.h"

namespace {

using wyltest::sendOver;
using wyltest::SimulatedLink;

TEST(LinkLossTest, ParityOutlastsAPauseInTheNoiseButNotTheNewsThatTheLinkIsNarrow) {
  rtcimp::LinkLoss loss;
  sendOver({SimulatedLink::kWide, 0.2}, 10, loss);
  EXPECT_GT(loss.toProtectAgainst(), 0.15);
  sendOver({SimulatedLink::kWide, 0}, 2, loss);
  EXPECT_EQ(loss.noise(), 0);
  EXPECT_GT(loss.toProtectAgainst(), 0.15);
  sendOver({600, 0}, 7, loss);
  EXPECT_TRUE(loss.isNarrow());
  EXPECT_LT(loss.toProtectAgainst(), 0.05);
}

TEST(LinkLossTest, NeitherCutsNorLatePacketsCount) {
  rtcimp::LinkLoss loss;
  auto now = webrtc::Timestamp::Seconds(1000);
  SimulatedLink good(SimulatedLink::kWide, 0), cut(SimulatedLink::kWide, 1);
  webrtc::TransportPacketsFeedback feedback;
  std::vector<webrtc::PacketResult>& packets = feedback.packet_feedbacks;
  const auto sendOver = [&](SimulatedLink& link) {
    for (const webrtc::PacketResult& packet : link.carry(now, 1000)) {
      loss.onSent(packet.sent_packet);
      packets.push_back(packet);
    }
    feedback.feedback_time = now += webrtc::TimeDelta::Millis(SimulatedLink::kStepMs);
  };
  for (int step = 0; step < 50; ++step) {
    sendOver(good);
    const webrtc::PacketResult overtaken = packets.back();
    packets.back().receive_time = webrtc::Timestamp::PlusInfinity();
    loss.onFeedback(feedback);
    packets = {overtaken};
  }
  for (int step = 0; step < 40; ++step) sendOver(cut);
  sendOver(good);
  loss.onFeedback(feedback);
  EXPECT_EQ(loss.share(), 0);
}

}  // namespace
