#ifndef TESTS_SERVICE_MEDIA_MEDIASTREAM_H_
#define TESTS_SERVICE_MEDIA_MEDIASTREAM_H_

#include <set>
#include <utility>
#include <vector>

#include "tests/service/media/reception.h"
#include "tests/service/media/rtp.h"

namespace wyltest {

/// What a client sends under one SSRC.
class MediaStream {
 public:
  /// Keeps the packet for those who may ask for it again.
  const RtpPacket& add(RtpPacket packet) {
    traffic.add(packet);
    reception.onPacket(packet.number());
    RtpPacket& place = recent_[packet.number() % recent_.size()];
    place = std::move(packet);
    return place;
  }
  /// Null when the packet did not come, or long ago.
  const RtpPacket* find(uint16_t number) const {
    const RtpPacket& packet = recent_[number % recent_.size()];
    return !packet.bytes().empty() && packet.number() == number ? &packet : nullptr;
  }

  RtpTraffic traffic;
  Reception reception;
  std::set<int> receivers;  ///< By node id.

 private:
  std::vector<RtpPacket> recent_{512, RtpPacket("")};
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIA_MEDIASTREAM_H_
