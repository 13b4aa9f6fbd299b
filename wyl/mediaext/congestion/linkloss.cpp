#include "wyl/mediaext/congestion/linkloss.h"

#include <algorithm>
#include <iterator>
#include <vector>

namespace rtcimp {
namespace {

using webrtc::PacketResult;

/// So much protection is never wrong.
constexpr double kWithoutProof = 0.08;

/// What is lost beyond this is no noise, whatever else it may be.
constexpr double kMostNoise = 0.4;

/// While so long nothing gets through, the link is cut. That tells nothing of how it is otherwise.
constexpr webrtc::TimeDelta kCut = webrtc::TimeDelta::Millis(200);

std::vector<PacketResult> withoutCuts(const std::vector<PacketResult>& packets) {
  std::vector<PacketResult> rest;
  for (auto next = packets.begin(); next != packets.end();) {
    const auto received = std::find_if(next, packets.end(), [](const auto& packet) { return packet.IsReceived(); });
    const bool isCut =
        received != next && std::prev(received)->sent_packet.send_time - next->sent_packet.send_time >= kCut;
    const auto end = received == packets.end() ? received : std::next(received);
    rest.insert(rest.end(), isCut ? received : next, end);
    next = end;
  }
  return rest;
}

}  // namespace

void LinkLoss::onFeedback(const webrtc::TransportPacketsFeedback& feedback) {
  judge_.onFeedback(withoutCuts(feedback.packet_feedbacks));

  if (judge_.isNarrow()) recent_ = {};
  const bool isJudged = judge_.isNoiseProved() || judge_.isNarrow();
  const double loss = isJudged ? noise() : std::min(share(), kWithoutProof);
  toProtectAgainst_ = recent_.add(static_cast<float>(loss), feedback.feedback_time.ms());
}

double LinkLoss::noise() const {
  return judge_.isNoiseProved() ? std::min({share(), 1.3 * judge_.noise() + 0.02, kMostNoise}) : 0;
}

bool LinkLoss::isUndecided() const { return share() > kWithoutProof && share() < kMostNoise && judge_.isUndecided(); }

}  // namespace rtcimp
