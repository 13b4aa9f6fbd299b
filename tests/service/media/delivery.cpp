#include "tests/service/media/delivery.h"

#include <algorithm>
#include <utility>

#include "tests/service/net/numbers.h"

namespace wyltest {
namespace {

/// A size that is silent for so long has ended: its sender lacks the bandwidth.
constexpr std::chrono::milliseconds kLongestPause{500};

constexpr int kTicksInMillisecond = 90;  // Of all video.

}  // namespace

void Delivery::setSizes(std::vector<uint32_t> ssrcs, uint32_t knownSsrc) {
  sizes_ = std::move(ssrcs);
  knownSsrc_ = knownSsrc;
  fitting_ = sizes_.size();  // Until more is known.
  if (size_ == 0) size_ = knownSsrc;
}

void Delivery::setFitting(size_t count) {
  fitting_ = count;
  if (!fits(size_)) size_ = 0;
}

bool Delivery::wants(uint32_t ssrc) const {
  if (ssrc == size_ || !fits(ssrc)) return false;
  const auto current = std::find(sizes_.begin(), end(), size_);
  const bool isLarger = std::find(current, end(), ssrc) != end();
  return isLarger || current == end() || Clock::now() - lastArrival_ > kLongestPause;
}

bool Delivery::takes(const RtpPacket& packet, bool showsKeyFrames) {
  const auto now = Clock::now();
  if (packet.ssrc() != size_) {
    if (!wants(packet.ssrc()) || (showsKeyFrames && !packet.beginsKeyFrame())) return false;
    size_ = packet.ssrc();
    beginAgain(packet, now);
  }
  if (packet.beginsKeyFrame()) isUndecodable = false;
  goOn(packet, now);
  return true;
}

void Delivery::beginStill(const RtpPacket& first, std::chrono::milliseconds duration) {
  beginAgain(first, Clock::now() + duration);
  goOn(first, Clock::now() + duration);
}

void Delivery::beginAgain(const RtpPacket& packet, Clock::time_point time) {
  numbering_.beginAgain();
  const auto pause = std::chrono::duration_cast<std::chrono::milliseconds>(time - lastArrival_);
  timeShift_ = lastTime_ + kTicksInMillisecond * (pause.count() + 1) - packet.time();
  pictureShift_ = lastPicture_ + 1 - packet.picture();
}

void Delivery::goOn(const RtpPacket& packet, Clock::time_point time) {
  lastArrival_ = time;
  lastTime_ = packet.time() + timeShift_;
  lastPicture_ = packet.picture() + pictureShift_;
}

bool Delivery::adapt(RtpPacket& packet) {
  const auto number = numbering_.toReceiver(packet.number());
  if (!number) return false;
  packet.setSsrc(knownSsrc_);
  packet.setNumber(*number);
  sent_[packet.number() % sent_.size()] = Clock::now();
  packet.setTime(packet.time() + timeShift_);
  packet.setPicture(packet.picture() + pictureShift_);
  packet.setTransportNumber(0);  // Parity covers where it stands.
  return true;
}

std::string Delivery::adaptReport(std::string senderReport) const {
  const uint32_t time = readNumber(std::string_view(senderReport).substr(16, 4));
  return senderReport.replace(4, 4, numberBytes(knownSsrc_, 4)).replace(16, 4, numberBytes(time + timeShift_, 4));
}

}  // namespace wyltest
