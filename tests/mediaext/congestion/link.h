#ifndef TESTS_MEDIAEXT_CONGESTION_LINK_H_
#define TESTS_MEDIAEXT_CONGESTION_LINK_H_

#include <algorithm>
#include <random>
#include <vector>

#include "api/transport/network_types.h"

namespace wyltest {

/// Loses what goes beyond its capacity, and a share of all packets by chance. Time is what the test says it is.
class SimulatedLink {
 public:
  static constexpr double kWide = 1e9;
  static constexpr int kStepMs = 50;

  SimulatedLink(double kbps, double noise) : kbps_(kbps), noise_(noise) {}

  /// What is sent within one step at this rate, and what becomes of it.
  std::vector<webrtc::PacketResult> carry(webrtc::Timestamp start, double kbps) {
    const double bytes = kbps / 8 * kStepMs + rest_;
    const int count = static_cast<int>(bytes / kPacketBytes);
    rest_ = bytes - count * kPacketBytes;
    const double loss = noise_ + (1 - noise_) * std::max(0., 1 - kbps_ / kbps);
    std::vector<webrtc::PacketResult> packets(count);
    for (int i = 0; i < count; ++i) {
      packets[i].sent_packet.sequence_number = ++sent_;
      packets[i].sent_packet.size = webrtc::DataSize::Bytes(kPacketBytes);
      packets[i].sent_packet.send_time = start + webrtc::TimeDelta::Micros(1000 * kStepMs * i / count);
      if (std::bernoulli_distribution(loss)(chance_)) continue;
      packets[i].receive_time = packets[i].sent_packet.send_time + webrtc::TimeDelta::Millis(50);
    }
    return packets;
  }

 private:
  static constexpr int kPacketBytes = 1000;

  const double kbps_;
  const double noise_;
  double rest_ = 0;
  inline static int64_t sent_ = 0;  // Over whatever link, as by a call that changes its network.
  std::mt19937 chance_{1};
};

/// Sends over the link, at another rate each second, and tells `judge`.
template <typename Judge>
void sendOver(SimulatedLink link, int seconds, Judge& judge) {
  static auto now = webrtc::Timestamp::Seconds(1000);
  for (int step = 0; step < 1000 * seconds / SimulatedLink::kStepMs; ++step) {
    const double kbps = 300 + 100 * (step / 20 % 10);
    webrtc::TransportPacketsFeedback feedback;
    feedback.packet_feedbacks = link.carry(now, kbps);
    for (const auto& packet : feedback.packet_feedbacks) judge.onSent(packet.sent_packet);
    now += webrtc::TimeDelta::Millis(SimulatedLink::kStepMs);
    feedback.feedback_time = now;
    if constexpr (requires { judge.onFeedback(feedback); }) {
      judge.onFeedback(feedback);
    } else {
      judge.onFeedback(feedback.packet_feedbacks);
    }
  }
}

}  // namespace wyltest

#endif  // TESTS_MEDIAEXT_CONGESTION_LINK_H_
