#include "wyl/mediaext/congestion/burstpace.h"

#include <algorithm>

namespace rtcimp {
namespace {

using webrtc::DataRate;
using webrtc::DataSize;
using webrtc::TimeDelta;

/// What leaves with longer pauses is no burst, and with fewer packets no key frame.
constexpr TimeDelta kLongestPause = TimeDelta::Millis(6);
constexpr int kFewestPackets = 20;

constexpr double kLonger = 1.3;    // Than it took to send. Then packets have waited for each other.
constexpr double kMuchLoss = 0.4;  // Less is chance, or a queue, which shows by itself.
constexpr double kFaster = 1.5;

/// Of so many packets, many are held up by those of others, and some seem to come out faster than they do: times are
/// told in full milliseconds, which is too rough for small packets.
constexpr size_t kOutputs = 64, kSlowerOutputs = 50;
constexpr DataSize kLarge = DataSize::Bytes(600);
constexpr TimeDelta kShortest = TimeDelta::Micros(100);
/// Some links let out several packets at once. Only all of them together tell how fast these are.
constexpr double kAtOnce = 2.5;

/// Nobody sees a difference beyond, and the links of those who watch may be narrower.
constexpr DataRate kFastest = DataRate::KilobitsPerSec(30'000);

}  // namespace

void BurstPace::onFeedback(const std::vector<webrtc::PacketResult>& packets) {
  for (const webrtc::PacketResult& packet : packets) {
    const webrtc::SentPacket& sent = packet.sent_packet;
    if (sent.send_time < lastSent_) continue;  // Reported once more.
    if (sent.send_time - lastSent_ > kLongestPause) {
      if (packets_ >= kFewestPackets) judge();
      packets_ = lost_ = 0;
      sent_ = received_ = DataSize::Zero();
    }
    lastSent_ = sent.send_time;
    ++packets_;
    sent_ += sent.size;
    if (!packet.IsReceived()) {
      ++lost_;
      continue;
    }
    if (!received_.IsZero() && sent.size > kLarge) {
      outputs_.push_back({sent.size, packet.receive_time - last_.received});
      if (outputs_.size() > kOutputs) outputs_.pop_front();
    }
    last_ = {sent.send_time, packet.receive_time};
    if (received_.IsZero()) first_ = last_;
    received_ += sent.size;
  }
}

void BurstPace::judge() {
  if (received_.IsZero()) return;
  const TimeDelta toSend = std::max(last_.sent - first_.sent, TimeDelta::Millis(1));
  const TimeDelta toReceive = std::max(last_.received - first_.received, toSend);
  const bool isTooFast = toReceive > toSend * kLonger || lost_ > packets_ * kMuchLoss;
  rate_ = std::min(isTooFast ? received_ / toReceive : sent_ / toSend * kFaster, kFastest);
}

DataRate BurstPace::link() const {
  if (outputs_.size() < kOutputs) return DataRate::Zero();
  std::vector<DataRate> rates;
  DataSize size = DataSize::Zero();
  TimeDelta time = TimeDelta::Zero();
  for (const Output& output : outputs_) {
    rates.push_back(output.size / std::max(output.time, kShortest));
    size += output.size;
    time += output.time;
  }
  std::sort(rates.begin(), rates.end());
  const DataRate single = rates[kSlowerOutputs], all = size / std::max(time, kShortest);
  return single < all * kAtOnce ? single : all;
}

}  // namespace rtcimp
