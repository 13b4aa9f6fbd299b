#include "wyl/mediaext/repeats/redpacket.h"

#include "modules/rtp_rtcp/source/byte_io.h"

namespace rtcimp {
namespace {

// Each repeat has a header: a bit that another one follows, 7 bits of payload type, 14 of age and 10 of length.
constexpr size_t kHeaderSize = 4;
constexpr uint32_t kFollowed = 0x80;

}  // namespace

void writeRepeats(const std::vector<Repeat>& repeats, int payloadType, rtc::Buffer& out) {
  for (const Repeat& repeat : repeats) {
    const auto type = kFollowed | static_cast<uint32_t>(repeat.payloadType);
    uint8_t header[kHeaderSize];
    webrtc::ByteWriter<uint32_t>::WriteBigEndian(
        header, type << 24 | repeat.age << 10 | static_cast<uint32_t>(repeat.data.size()));
    out.AppendData(header);
  }
  out.AppendData(static_cast<uint8_t>(payloadType));
  for (const Repeat& repeat : repeats) out.AppendData(repeat.data);
}

uint32_t readOldestAge(rtc::ArrayView<const uint8_t> payload) {
  if (payload.size() <= kHeaderSize || (payload[0] & kFollowed) == 0) return 0;
  return webrtc::ByteReader<uint32_t>::ReadBigEndian(payload.data()) >> 10 & 0x3fff;
}

}  // namespace rtcimp
