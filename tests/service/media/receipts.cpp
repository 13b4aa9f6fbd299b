#include "tests/service/media/receipts.h"

#include <algorithm>
#include <chrono>

namespace wyltest {
namespace {

webrtc::Timestamp now() {
  const auto time = std::chrono::steady_clock::now().time_since_epoch();
  return webrtc::Timestamp::Micros(std::chrono::duration_cast<std::chrono::microseconds>(time).count());
}

}  // namespace

uint16_t Receipts::add(size_t bytes) {
  webrtc::SentPacket packet;
  packet.sequence_number = ++sentPackets_;
  packet.send_time = now();
  packet.size = webrtc::DataSize::Bytes(bytes);
  loss_.onSent(packet);
  sent_[sentPackets_ % kKept] = packet;
  return static_cast<uint16_t>(sentPackets_);
}

void Receipts::onReport(const TransportReport& report) {
  webrtc::TransportPacketsFeedback feedback;
  feedback.feedback_time = now();
  webrtc::TimeDelta shortest = webrtc::TimeDelta::PlusInfinity();
  uint16_t number = report.first;
  for (const bool hasArrived : report.arrivals) {
    webrtc::PacketResult packet;
    packet.sent_packet = sent_[number++ % kKept];
    if (!packet.sent_packet.send_time.IsFinite()) continue;
    if (hasArrived) {
      packet.receive_time = feedback.feedback_time;
      shortest = feedback.feedback_time - packet.sent_packet.send_time;
    }
    feedback.packet_feedbacks.push_back(packet);
  }
  if (shortest.IsFinite()) {
    const bool isFirst = roundTrip_.IsZero();
    roundTrip_ = isFirst ? shortest : std::min(shortest, roundTrip_ + webrtc::TimeDelta::Millis(1));
  }
  loss_.onFeedback(feedback);
  controller_.UpdateFecRates(0, 0, static_cast<uint8_t>(255 * loss_.toProtectAgainst()), {}, 0);
}

}  // namespace wyltest
