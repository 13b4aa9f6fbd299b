// H.265 from RTP packets (RFC 7798). The media engine finds these functions in place of its own, which lose packets
// that hold several units: those with which other kits begin a key frame.
#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <utility>
#include <vector>

#include "common_video/h265/h265_common.h"
#include "modules/rtp_rtcp/source/byte_io.h"
#include "modules/rtp_rtcp/source/video_rtp_depacketizer_h265.h"
#include "modules/video_coding/h265_vps_sps_pps_tracker.h"
#include "rtc_base/bitstream_reader.h"

namespace webrtc {
namespace {

using H265::NaluType;
using Bytes = rtc::ArrayView<const uint8_t>;

constexpr size_t kHeader = 2;  // Of each unit.
constexpr std::array<uint8_t, 4> kStartCode = {0, 0, 0, 1};

uint8_t typeOf(Bytes unit) { return (unit[0] >> 1) & 0x3f; }

struct Size {
  uint16_t width = 0, height = 0;  // 0 when unknown.
};

/// From a sequence parameter set, read no further than needed: what follows has lists whose length any participant may
/// choose, and for which the media engine's own parser makes room.
Size readSize(Bytes unit) {
  constexpr int kProfileBits = 88, kLevelBits = 8, kMostLayers = 8;
  const std::vector<uint8_t> content = H265::ParseRbsp(unit.data() + kHeader, unit.size() - kHeader);
  BitstreamReader bits(content);
  bits.ConsumeBits(4);
  const auto moreLayers = static_cast<int>(bits.ReadBits(3));
  bits.ConsumeBits(1 + kProfileBits + kLevelBits);
  int layerBits = 0;
  for (int layer = 0; layer < (moreLayers > 0 ? kMostLayers : 0); ++layer) {
    if (bits.ReadBit() != 0) layerBits += kProfileBits;
    if (bits.ReadBit() != 0) layerBits += kLevelBits;
  }
  bits.ConsumeBits(layerBits);
  (void)bits.ReadExponentialGolomb();  // Its id.
  const uint32_t colours = bits.ReadExponentialGolomb();
  if (colours == 3) bits.ConsumeBits(1);
  int64_t width = bits.ReadExponentialGolomb(), height = bits.ReadExponentialGolomb();
  if (bits.ReadBit() != 0) {  // Less than that is shown.
    const int columns = colours == 1 || colours == 2 ? 2 : 1, rows = colours == 1 ? 2 : 1;
    for (int side = 0; side < 2; ++side) width -= int64_t{columns} * bits.ReadExponentialGolomb();
    for (int side = 0; side < 2; ++side) height -= int64_t{rows} * bits.ReadExponentialGolomb();
  }
  constexpr int64_t kLargest = std::numeric_limits<uint16_t>::max();
  const bool isKnown = bits.Ok() && width > 0 && width <= kLargest && height > 0 && height <= kLargest;
  return isKnown ? Size{static_cast<uint16_t>(width), static_cast<uint16_t>(height)} : Size{};
}

/// A frame that is put together from packets.
class Payload {
 public:
  explicit Payload(H265PacketizationTypes packetization) {
    parsed_.video_header.codec = kVideoCodecH265;
    parsed_.video_header.frame_type = VideoFrameType::kVideoFrameDelta;
    about_.packetization_type = packetization;
  }

  /// The beginning of a unit, or all of it.
  void add(Bytes unit) {
    uint8_t type = typeOf(unit);
    const bool isEntry = type >= NaluType::kBlaWLp && type <= NaluType::kCra;
    if (isEntry) type = NaluType::kIdrWRadl;  // The engine does not know those behind a cut in a film.
    if (about_.nalus_length == 0) about_.nalu_type = type;
    if (about_.nalus_length + 1 < kMaxNalusPerPacket) {  // With as many the engine drops the picture.
      about_.nalus[about_.nalus_length++] = {.type = type, .vps_id = -1, .sps_id = -1, .pps_id = -1};
    }
    RTPVideoHeader& header = parsed_.video_header;
    header.is_first_packet_in_frame = true;
    if (type == NaluType::kSps || isEntry) header.frame_type = VideoFrameType::kVideoFrameKey;
    if (type == NaluType::kSps) {
      const auto [width, height] = readSize(unit);
      header.width = width;
      header.height = height;
    }
    parsed_.video_payload.AppendData(kStartCode);
    parsed_.video_payload.AppendData(unit);
  }
  void addRest(Bytes ofUnit) { parsed_.video_payload.AppendData(ofUnit); }

  VideoRtpDepacketizer::ParsedRtpPayload take() {
    parsed_.video_header.video_type_header = about_;
    return std::move(parsed_);
  }

 private:
  VideoRtpDepacketizer::ParsedRtpPayload parsed_;
  RTPVideoHeaderH265 about_ = {};
};

using Result = absl::optional<VideoRtpDepacketizer::ParsedRtpPayload>;

Result parseSeveral(Bytes packet) {
  Payload payload(kH265AP);
  for (Bytes rest = packet.subview(kHeader); !rest.empty();) {
    if (rest.size() < sizeof(uint16_t)) return absl::nullopt;
    const size_t size = ByteReader<uint16_t>::ReadBigEndian(rest.data());
    rest = rest.subview(sizeof(uint16_t));
    if (size <= kHeader || size > rest.size()) return absl::nullopt;
    payload.add(rest.subview(0, size));
    rest = rest.subview(size);
  }
  return payload.take();
}

Result parsePart(Bytes packet) {
  constexpr size_t kPartHeader = kHeader + 1;
  constexpr uint8_t kIsFirst = 0x80, kType = 0x3f;
  if (packet.size() <= kPartHeader) return absl::nullopt;
  const Bytes content = packet.subview(kPartHeader);
  Payload payload(kH265FU);
  if ((packet[kHeader] & kIsFirst) != 0) {
    const int type = packet[kHeader] & kType;
    std::vector<uint8_t> unit = {static_cast<uint8_t>((packet[0] & 0x81) | (type << 1)), packet[1]};
    unit.insert(unit.end(), content.begin(), content.end());
    payload.add(unit);
  } else {
    payload.addRest(content);
  }
  return payload.take();
}

}  // namespace

Result VideoRtpDepacketizerH265::Parse(rtc::CopyOnWriteBuffer packet) {
  const Bytes bytes(packet.cdata(), packet.size());
  if (bytes.size() <= kHeader) return absl::nullopt;
  if (typeOf(bytes) == NaluType::kAP) return parseSeveral(bytes);
  if (typeOf(bytes) == NaluType::kFU) return parsePart(bytes);
  Payload payload(kH265SingleNalu);
  payload.add(bytes);
  return payload.take();
}

/// Nothing is left to do.
video_coding::H265VpsSpsPpsTracker::FixedBitstream video_coding::H265VpsSpsPpsTracker::CopyAndFixBitstream(
    Bytes bitstream, RTPVideoHeader* /*header*/) {
  return {.action = kInsert, .bitstream = rtc::CopyOnWriteBuffer(bitstream)};
}

}  // namespace webrtc
