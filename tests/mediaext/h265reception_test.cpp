#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "modules/rtp_rtcp/source/video_rtp_depacketizer_h265.h"
#include "modules/video_coding/packet_buffer.h"

namespace {

using namespace std::string_literals;

constexpr size_t kHeader = 2;

/// A unit of this type and size.
std::string unit(int type, size_t size) { return std::string{char(type << 1), 1} + std::string(size - kHeader, 'u'); }

std::string withSize(const std::string& unit) { return std::string{0, char(unit.size())} + unit; }

const std::string kStart = "\0\0\0\1"s;
const std::string kVps = unit(32, 20), kSps = unit(33, 40), kPps = unit(34, 10), kIdr = unit(19, 50);

auto parse(const std::string& packet) {
  return webrtc::VideoRtpDepacketizerH265().Parse(rtc::CopyOnWriteBuffer(packet.data(), packet.size()));
}

TEST(H265ReceptionTest, MakesAStreamOfAllKindsOfPackets) {
  const std::string several = "\x60\1"s, partOfIdr = "\x62\1"s;
  const struct {
    const char* name;
    std::string packet, stream;
    bool isKeyFrame;
  } kCases[] = {
      {"one unit", kIdr, kStart + kIdr, true},
      {"another picture", unit(1, 30), kStart + unit(1, 30), false},
      {"several units", several + withSize(kVps) + withSize(kSps) + withSize(kPps),
       kStart + kVps + kStart + kSps + kStart + kPps, true},
      {"first part", partOfIdr + "\x93" + "uuu", kStart + "\x26\1" + "uuu", true},
      {"middle part", partOfIdr + "\x13" + "uuu", "uuu", false},
  };
  for (const auto& [name, packet, stream, isKeyFrame] : kCases) {
    SCOPED_TRACE(name);
    const auto parsed = parse(packet);
    ASSERT_TRUE(parsed);
    EXPECT_EQ(std::string(parsed->video_payload.cdata<char>(), parsed->video_payload.size()), stream);
    EXPECT_EQ(parsed->video_header.frame_type == webrtc::VideoFrameType::kVideoFrameKey, isKeyFrame);
  }
}

TEST(H265ReceptionTest, AVideoBeginsWithEveryPictureThatNeedsNoOther) {
  using webrtc::video_coding::PacketBuffer;
  for (int type = 15; type <= 22; ++type) {
    SCOPED_TRACE(type);
    PacketBuffer buffer(/*start_buffer_size=*/8, /*max_buffer_size=*/8);
    std::vector<std::unique_ptr<PacketBuffer::Packet>> picture;
    uint16_t number = 0;
    for (const std::string& packet : {kVps, kSps, kPps, unit(type, 50)}) {
      auto next = std::make_unique<PacketBuffer::Packet>();
      next->video_header = parse(packet)->video_header;
      next->seq_num = ++number;
      next->marker_bit = next->video_header.is_last_packet_in_frame = number == 4;
      picture = buffer.InsertPacket(std::move(next)).packets;
    }
    const bool isEntry = type >= 16 && type <= 21;
    ASSERT_EQ(picture.size(), 4u);
    EXPECT_EQ(picture[0]->video_header.frame_type == webrtc::VideoFrameType::kVideoFrameKey, isEntry);
  }
}

TEST(H265ReceptionTest, RefusesWhatEndsTooEarly) {
  const std::string several = "\x60\1"s + withSize(kVps) + withSize(kSps);
  for (const std::string& packet : {""s, "\x26"s, "\x26\1"s, "\x62\1"s, "\x62\1\x93"s, "\x60\1\0\1u"s,
                                    several.substr(0, several.size() - 1), several + "\0"s, several + "\0\0"s}) {
    EXPECT_FALSE(parse(packet)) << packet.size();
  }
}

TEST(H265ReceptionTest, ReadsTheSizeWhateverFollowsIt) {
  const std::string size320x180 = "\x42\1\1\0\0\3\0\0\3\0\0\3\0\0\3\0\0\3\0\x3c\xa0\x0a\x08\x0b\x9f\x79\x65\xe4\xf0"s;
  const struct {
    const char* name;
    std::string unit;
    int width, height;
  } kCases[] = {
      {"4 rows that are not shown", size320x180 + "\xc0"s, 320, 180},
      {"a list of 4294967293 sets", size320x180 + "\0\0\3\0\1\xff\xff\xff\xfd"s, 320, 180},
      {"three layers",
       "\x42\1\5\0\0\3\0\0\3\0\0\3\0\0\3\0\0\3\0\x3c\xf0\0\0\3\0\0\3\0\0\3\0\0\3\0\0\3\0\0\3\0\0\3\0"
       "\0\3\0\0\3\0\0\3\0\0\3\0\0\3\0\xa0\5\2\1\x69\x65\x97\x2e\x5e\x4f\x0c"s,
       640, 360},
      {"cut off", size320x180.substr(0, 24), 0, 0},
  };
  for (const auto& [name, unit, width, height] : kCases) {
    SCOPED_TRACE(name);
    const auto parsed = parse(unit);
    ASSERT_TRUE(parsed);
    EXPECT_EQ(parsed->video_header.width, width);
    EXPECT_EQ(parsed->video_header.height, height);
  }
}

}  // namespace
