#include "wyl/mediaext/rsfec/rsfecencoder.h"

#include <gtest/gtest.h>

#include "tests/mediaext/rsfec/packets.h"

namespace {

using rtcfec::RsfecEncoder;
using wyltest::mediaPacket;

constexpr int64_t kStartMs = 1'000'000;

/// An encoder whose open group began at `kStartMs`.
RsfecEncoder encoderAtStart(int loss) {
  RsfecEncoder encoder;
  for (uint16_t number = 0; number < 3; ++number) encoder.AddMediaPacket(mediaPacket(number), 0, kStartMs);
  encoder.SetProtectionLevel(loss);
  return encoder;
}

TEST(RsfecEncoderTest, GroupsHaveAsMuchParityAsTheLossAsksFor) {
  const struct {
    int loss;
    uint8_t mCount, fCount;
  } cases[] = {{1, 18, 1}, {51, 14, 5}, {100, 10, 8}, {192, 3, 12}, {204, 3, 17}, {255, 3, 17}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.loss);
    RsfecEncoder encoder = encoderAtStart(c.loss);
    for (uint16_t number = 1; number < c.mCount; ++number) {
      EXPECT_TRUE(encoder.AddMediaPacket(mediaPacket(number), 7, kStartMs).empty());
    }
    const auto payloads = encoder.AddMediaPacket(mediaPacket(c.mCount), 7, kStartMs);
    ASSERT_EQ(payloads.size(), c.fCount);
    EXPECT_EQ(payloads[0][1], c.mCount);
  }
}

TEST(RsfecEncoderTest, AGroupEndsInTimeAndRatherWithAPicture) {
  const struct {
    int packets, ageMs;
    bool endsPicture, complete;
  } cases[] = {{4, 40, true, true},  {4, 40, false, false}, {4, 32, true, false},
               {3, 40, true, false}, {3, 99, false, true},  {2, 500, true, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.packets << " packets after " << c.ageMs << " ms");
    RsfecEncoder encoder = encoderAtStart(20);
    for (uint16_t number = 1; number < c.packets; ++number) encoder.AddMediaPacket(mediaPacket(number), 7, kStartMs);
    const auto last = mediaPacket(c.packets, 100, c.endsPicture);
    EXPECT_EQ(!encoder.AddMediaPacket(last, 7, kStartMs + c.ageMs).empty(), c.complete);
  }
}

TEST(RsfecEncoderTest, NoLossNoParity) {
  RsfecEncoder encoder = encoderAtStart(0);
  for (uint16_t number = 1; number < 100; ++number) {
    EXPECT_TRUE(encoder.AddMediaPacket(mediaPacket(number, 100, true), 7, kStartMs + 20 * number).empty());
  }
}

TEST(RsfecEncoderTest, PayloadsSayWhatTheyProtect) {
  RsfecEncoder encoder = encoderAtStart(50);
  encoder.AddMediaPacket(mediaPacket(0xfffe, 200), 0x1234, kStartMs);
  encoder.AddMediaPacket(mediaPacket(0xffff, 1100), 0x1234, kStartMs);
  encoder.AddMediaPacket(mediaPacket(0xffff, 1100), 0x1234, kStartMs);  // Sent again: protected once.
  const auto payloads = encoder.AddMediaPacket(mediaPacket(0, 300), 0x1234, kStartMs + 99);

  ASSERT_EQ(payloads.size(), 1);
  const std::vector<uint8_t> header(payloads[0].begin(), payloads[0].begin() + 18);
  EXPECT_EQ(header, std::vector<uint8_t>({0, 3, 1, 3, 0x12, 0x34,      //
                                          0xff, 0xfe, 200 / 256, 200,  //
                                          0xff, 0xff, 1100 / 256, 1100 % 256, 0, 0, 300 / 256, 300 % 256}));
  EXPECT_EQ(payloads[0].size(), 18 + 1100);
}

}  // namespace
