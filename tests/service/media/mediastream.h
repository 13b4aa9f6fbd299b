#ifndef TESTS_SERVICE_MEDIA_MEDIASTREAM_H_
#define TESTS_SERVICE_MEDIA_MEDIASTREAM_H_

#include <chrono>
#include <map>
#include <vector>

#include "tests/service/media/reception.h"
#include "tests/service/media/rtp.h"

namespace wyltest {

/// What a client sends under one SSRC.
class MediaStream {
 public:
  void add(const RtpPacket& packet) {
    traffic.add(packet);
    reception.onPacket(packet.number());
    if (receivers_.empty()) return;
    recent_.resize(kKept, RtpPacket(""));
    recent_[packet.number() % kKept] = packet;
  }
  /// For a receiver that missed it. Null when the packet did not come, or long ago.
  const RtpPacket* find(uint16_t number) const {
    if (recent_.empty()) return nullptr;
    const RtpPacket& packet = recent_[number % kKept];
    return !packet.bytes().empty() && packet.number() == number ? &packet : nullptr;
  }

  /// Whether it is time to ask for a key frame. Clients ignore requests that follow each other too soon.
  bool mayAskForKeyFrame() {
    const auto now = std::chrono::steady_clock::now();
    if (now - lastKeyFrameRequest_ < kKeyFrameRequestInterval) return false;
    lastKeyFrameRequest_ = now;
    return true;
  }

  /// Those who get it, by node id, and the SSRC under which they do.
  const std::map<int, uint32_t>& receivers() const { return receivers_; }
  void addReceiver(int nodeId, uint32_t ssrc) { receivers_[nodeId] = ssrc; }
  void removeReceiver(int nodeId) {
    receivers_.erase(nodeId);
    // Clients come with new SSRCs all day long, and never say that one has ended.
    if (receivers_.empty()) recent_ = {};
  }

  RtpTraffic traffic;
  Reception reception;

 private:
  static constexpr int kKept = 512;
  static constexpr std::chrono::milliseconds kKeyFrameRequestInterval{100};

  std::map<int, uint32_t> receivers_;
  std::vector<RtpPacket> recent_;
  std::chrono::steady_clock::time_point lastKeyFrameRequest_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIA_MEDIASTREAM_H_
