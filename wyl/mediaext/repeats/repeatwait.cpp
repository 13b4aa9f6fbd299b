#include "wyl/mediaext/repeats/repeatwait.h"

#include "modules/rtp_rtcp/source/rtp_packet.h"
#include "wyl/mediaext/repeats/redpacket.h"

namespace rtcimp {
namespace {

constexpr int kSamplesPerMs = 48;
constexpr int kReserveMs = 20;  // Repeats go out somewhat after the packet from which they count.
constexpr int64_t kKeptMs = 3000;

int neededFor(rtc::ArrayView<const uint8_t> bytes) {
  const bool mayRepeat = bytes.size() > 1 && (bytes[1] & 0x7f) == kRedPayloadType;
  webrtc::RtpPacket packet;
  if (!mayRepeat || !packet.Parse(bytes)) return 0;
  const auto age = static_cast<int>(readOldestAge(packet.payload()));
  return age == 0 ? 0 : age / kSamplesPerMs + kReserveMs;
}

}  // namespace

void RepeatWait::onPacket(rtc::ArrayView<const uint8_t> packet, int64_t nowMs) {
  const int needed = neededFor(packet);
  if (needed < ms_ && nowMs - neededMs_ < kKeptMs) return;
  ms_ = needed;
  neededMs_ = nowMs;
}

}  // namespace rtcimp
