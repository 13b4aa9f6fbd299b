#ifndef TESTS_SERVICE_MEDIA_PARITY_H_
#define TESTS_SERVICE_MEDIA_PARITY_H_

#include <cstdint>
#include <optional>
#include <vector>

#include "tests/service/media/rtp.h"
#include "wyl/mediaext/rsfec/rsfecencoder.h"

namespace wyltest {

/// Protects a stream on its way to one receiver, with packets under the SSRC after the stream's own.
class Parity {
 public:
  /// Takes a packet as the receiver gets it, and what to protect against, from 0 to 255. Returns the packets of this
  /// type that are to follow it.
  std::vector<RtpPacket> add(const RtpPacket& packet, int loss, int type);

  /// One that protects nothing, for a stream that the receiver knows by this SSRC.
  RtpPacket padding(uint32_t ssrc, size_t size, int type);

 private:
  std::optional<rtcfec::RsfecEncoder> encoder_;  // While there is something to protect against.
  uint16_t next_ = 1;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIA_PARITY_H_
