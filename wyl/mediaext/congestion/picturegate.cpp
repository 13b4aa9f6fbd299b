#include "wyl/mediaext/congestion/picturegate.h"

#include <algorithm>

namespace rtcimp {
namespace {

/// A large picture makes others wait for as long, and is gone soon.
constexpr webrtc::TimeDelta kShortWait = webrtc::TimeDelta::Millis(60);

/// When nothing has been heard for so long, the link is cut, or so full that no report gets through. Voices go on, and
/// will be reported.
constexpr webrtc::TimeDelta kSilence = webrtc::TimeDelta::Millis(500);

/// Who sends nothing but pictures may never hear that the queue is gone, and clocks at the other end may jump.
constexpr webrtc::TimeDelta kLongestWait = webrtc::TimeDelta::Seconds(2);

}  // namespace

void PictureGate::onSent(const webrtc::SentPacket& packet) {
  last_ = packet.sequence_number;
  unheardSince_ = std::min(unheardSince_, packet.send_time);
  if (!packet.audio && !hasBegunToArrive_) awaited_ = last_;
}

void PictureGate::onFeedback(const std::vector<webrtc::PacketResult>& packets, webrtc::Timestamp now) {
  unheardSince_ = webrtc::Timestamp::PlusInfinity();
  webrtc::TimeDelta wait = webrtc::TimeDelta::Zero();
  for (const webrtc::PacketResult& packet : packets) {
    const webrtc::SentPacket& sent = packet.sent_packet;
    hasBegunToArrive_ |= !sent.audio;
    if (!packet.IsReceived() || !hasBegunToArrive_ || sent.sequence_number <= known_) continue;
    known_ = sent.sequence_number;
    const webrtc::TimeDelta way = packet.receive_time - sent.send_time;
    shortest_ = std::min(shortest_, way);
    wait = way - shortest_;
    if (isOpen_) continue;
    longestWait_ = std::max(longestWait_, wait);
    if (sent.sequence_number >= awaited_) return open();
  }
  // Some links let packets out in groups, of which only the last has not waited.
  if (isOpen_ && wait > kShortWait && known_ < last_) close(now, wait);
  onTime(now);
}

void PictureGate::onTime(webrtc::Timestamp now) {
  if (!isOpen_ && now - closedAt_ > std::min(longestWait_, kLongestWait)) open();
  if (isOpen_ && hasBegunToArrive_ && now - unheardSince_ > kSilence) close(now, kSilence);
}

void PictureGate::close(webrtc::Timestamp now, webrtc::TimeDelta wait) {
  isOpen_ = false;
  hasMoved_ = true;
  awaited_ = last_;
  closedAt_ = now;
  longestWait_ = wait;
}

void PictureGate::open() {
  isOpen_ = hasMoved_ = true;
  unheardSince_ = webrtc::Timestamp::PlusInfinity();
  // What is sent from now on finds no queue but that of others. If it takes longer than before, the way does.
  known_ = last_;
  shortest_ = webrtc::TimeDelta::PlusInfinity();
}

}  // namespace rtcimp
