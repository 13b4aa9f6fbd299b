#include "tests/service/media/othersqueue.h"

#include <algorithm>
#include <utility>

namespace wyltest {
namespace {

using webrtc::TimeDelta;

constexpr TimeDelta kPeriod = TimeDelta::Seconds(4);
/// Others make pauses, too.
constexpr TimeDelta kOfLate = TimeDelta::Seconds(20);

/// So many packets wait in a queue that is there all the time.
constexpr double kMost = 0.95;

/// What comes out, beside what is sent: more of a queue of one's own that gets shorter, and less of one that is full.
constexpr double kLeast = 0.95, kMore = 1.02;
/// No queue of others lets out so little for two periods: a key frame that meets a burst of theirs is over by then.
constexpr double kTooLittle = 0.8;

/// Slower ways are full of little.
constexpr webrtc::DataRate kFast = webrtc::DataRate::KilobitsPerSec(400);

/// The clocks of both ends run apart: so much in a period, at most.
constexpr TimeDelta kDrift = TimeDelta::Millis(2);

}  // namespace

void OthersQueue::onReport(const webrtc::TransportPacketsFeedback& report) {
  speed_.onFeedback(report.packet_feedbacks);
  for (const webrtc::PacketResult& packet : report.packet_feedbacks) {
    const webrtc::SentPacket& sent = packet.sent_packet;
    if (sent.send_time <= sent_) continue;  // Reported once more.
    sent_ = sent.send_time;
    period_.in += sent.size;
    if (!packet.IsReceived()) continue;
    const TimeDelta way = packet.receive_time - sent.send_time;
    if (std::max(way - shortestWay_, shortestWay_ - way) > kOtherClock) shortestWay_ = way;
    shortestWay_ = std::min(way, shortestWay_);
    period_.received = packet.receive_time;
    if (!period_.firstSent.IsFinite()) {
      period_ = {.firstSent = sent.send_time, .firstReceived = packet.receive_time, .received = packet.receive_time};
      continue;
    }
    period_.out += sent.size;
    ++period_.arrived;
    if (way - shortestWay_ >= kQueue) ++period_.queued;
  }
  if (period_.firstSent.IsFinite() && sent_ - period_.firstSent > kPeriod) judge();
}

bool OthersQueue::isThere() const { return sent_ - seenAt_ < kOfLate; }

void OthersQueue::judge() {
  const Period period = std::exchange(period_, {});
  shortestWay_ += kDrift;
  const double faster = (sent_ - period.firstSent) / (period.received - period.firstReceived);
  const double output = period.out / period.in * faster;
  const bool wasTooLittle = std::exchange(isTooLittle_, output < kTooLittle);
  if (wasTooLittle && isTooLittle_) seenAt_ = webrtc::Timestamp::MinusInfinity();
  if (speed_.value() < kFast) return;
  if (period.queued > period.arrived * kMost && output > kLeast && output < kMore) seenAt_ = sent_;
}

}  // namespace wyltest
