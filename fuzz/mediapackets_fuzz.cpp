#include <algorithm>
#include <cstdint>
#include <vector>

#include "modules/rtp_rtcp/source/video_rtp_depacketizer_h265.h"
#include "wyl/mediaext/repeats/repeatwait.h"
#include "wyl/mediaext/rsfec/rsfecdecoder.h"

/// What the kit itself reads of the packets that others send, one behind the other. Each follows a byte that says what
/// it is, and its length.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr size_t kRtpHeader = 12;
  rtcfec::RsfecDecoder decoder;
  rtcimp::RepeatWait wait;
  while (size >= 3) {
    const uint8_t kind = data[0];
    const size_t length = std::min<size_t>(data[1] << 8 | data[2], size - 3);
    const std::vector<uint8_t> packet(data + 3, data + 3 + length);
    data += 3 + length;
    size -= 3 + length;
    if (kind % 4 == 0) webrtc::VideoRtpDepacketizerH265().Parse(rtc::CopyOnWriteBuffer(packet));
    if (kind % 4 == 1 && length >= kRtpHeader) decoder.AddMediaPacket(packet);
    if (kind % 4 == 2) decoder.AddFecPacket(packet, kind);
    if (kind % 4 == 3) wait.onPacket(packet, kind);
  }
  return 0;
}
