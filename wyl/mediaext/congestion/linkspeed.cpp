#include "wyl/mediaext/congestion/linkspeed.h"

#include <algorithm>

namespace rtcimp {
namespace {

using webrtc::DataRate;
using webrtc::TimeDelta;
using webrtc::Timestamp;

constexpr TimeDelta kLongestPause = TimeDelta::Millis(6);

/// Of so many packets, many are held up by those of others, and some seem to come out faster than they do: times are
/// told in full milliseconds.
constexpr size_t kOutputs = 64, kSlowerOutputs = 50;
constexpr TimeDelta kShortest = TimeDelta::Micros(100);

}  // namespace

void LinkSpeed::onFeedback(const std::vector<webrtc::PacketResult>& packets) {
  for (const webrtc::PacketResult& packet : packets) {
    const webrtc::SentPacket& sent = packet.sent_packet;
    if (sent.send_time < sent_) continue;  // Reported once more.
    if (sent.send_time - sent_ > kLongestPause) received_ = Timestamp::MinusInfinity();
    sent_ = sent.send_time;
    if (!packet.IsReceived()) continue;
    if (received_.IsFinite()) {
      outputs_.push_back({sent.size, std::max(packet.receive_time - received_, kShortest)});
      if (outputs_.size() > kOutputs) outputs_.pop_front();
    }
    received_ = packet.receive_time;
  }
}

DataRate LinkSpeed::value() const {
  if (outputs_.size() < kOutputs) return DataRate::Zero();
  std::vector<DataRate> rates;
  for (const Output& output : outputs_) rates.push_back(output.size / output.time);
  std::nth_element(rates.begin(), rates.begin() + kSlowerOutputs, rates.end());
  return rates[kSlowerOutputs];
}

}  // namespace rtcimp
