#ifndef TESTS_SERVICE_MEDIA_STILL_H_
#define TESTS_SERVICE_MEDIA_STILL_H_

#include <chrono>
#include <cstdint>
#include <utility>
#include <vector>

#include "tests/service/media/rtp.h"

namespace wyltest {

/// For who has no room for a moving picture: a key frame now and then, which goes to him bit by bit.
class Still {
 public:
  /// Whether it is time for another one.
  bool isDue() const { return Clock::now() > dueAt_; }
  /// Takes what belongs to one that was due, and nothing else. Returns all packets once the last one is there.
  std::vector<RtpPacket> add(const RtpPacket& packet) {
    if (packet.beginsKeyFrame() && isDue()) {
      packets_.clear();
      time_ = packet.time();
      restFor({});
    }
    constexpr size_t kMost = 1000;
    if (packet.time() == time_ && packets_.size() < kMost) packets_.push_back(packet);
    return packet.time() == time_ && packet.endsPicture() ? std::exchange(packets_, {}) : std::vector<RtpPacket>();
  }
  /// It takes so long until this one is shown.
  void restFor(std::chrono::microseconds time) { dueAt_ = Clock::now() + time + std::chrono::seconds(5); }

 private:
  using Clock = std::chrono::steady_clock;

  std::vector<RtpPacket> packets_;
  uint32_t time_ = 0;
  Clock::time_point dueAt_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIA_STILL_H_
