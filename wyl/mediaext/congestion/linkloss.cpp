#include "wyl/mediaext/congestion/linkloss.h"

#include <algorithm>

namespace rtcimp {
namespace {

constexpr webrtc::TimeDelta kOfLate = webrtc::TimeDelta::Millis(1500);
constexpr double kFewestPackets = 20;

/// So much protection is never wrong.
constexpr double kWithoutProof = 0.08;

/// What is lost beyond this is no noise, whatever else it may be.
constexpr double kMostNoise = 0.4;

}  // namespace

void LinkLoss::onFeedback(const webrtc::TransportPacketsFeedback& feedback) {
  judge_.onFeedback(feedback.packet_feedbacks);
  const auto& packets = feedback.packet_feedbacks;
  const auto lost = std::count_if(packets.begin(), packets.end(), [](const auto& p) { return !p.IsReceived(); });
  feedbacks_.push_back({feedback.feedback_time, static_cast<double>(packets.size()), static_cast<double>(lost)});
  while (feedback.feedback_time - feedbacks_.front().time > kOfLate) feedbacks_.pop_front();
  double sum = 0, sumLost = 0;
  for (const Feedback& one : feedbacks_) {
    sum += one.packets;
    sumLost += one.lost;
  }
  if (sum >= kFewestPackets) share_ = sumLost / sum;

  if (judge_.isNarrow()) recent_ = {};
  const bool isJudged = judge_.isNoiseProved() || judge_.isNarrow();
  const double loss = isJudged ? noise() : std::min(share_, kWithoutProof);
  toProtectAgainst_ = recent_.add(static_cast<float>(loss), feedback.feedback_time.ms());
}

double LinkLoss::noise() const {
  return judge_.isNoiseProved() ? std::min({share_, 1.3 * judge_.noise() + 0.02, kMostNoise}) : 0;
}

bool LinkLoss::isUndecided() const { return share_ > kWithoutProof && share_ < kMostNoise && judge_.isUndecided(); }

}  // namespace rtcimp
