#include "wyl/mediaext/rsfec/rsfecdecoder.h"

#include <gtest/gtest.h>

#include <random>

#include "tests/mediaext/rsfec/packets.h"
#include "wyl/mediaext/rsfec/rsfecencoder.h"

namespace {

using rtcfec::RsfecDecoder;
using wyltest::mediaPacket;
using Packets = RsfecDecoder::Packets;

constexpr uint16_t kId = 500;
constexpr uint32_t kTime = 90'000;

/// The FEC payloads for these media packets; their number is what the encoder makes of this loss.
Packets protect(const Packets& media, int loss) {
  rtcfec::RsfecEncoder encoder;
  for (uint16_t number = 1; number <= 3; ++number) encoder.AddMediaPacket(mediaPacket(number), 0, 1'000);
  encoder.SetProtectionLevel(loss);
  Packets payloads;
  for (const auto& packet : media)
    payloads = encoder.AddMediaPacket(packet, kId, &packet == &media.back() ? 2'000 : 1'000);
  return payloads;
}

TEST(RsfecDecoderTest, RebuildsWhatIsMissingInWhateverOrderTheRestComes) {
  const Packets media = {mediaPacket(65534, 200), mediaPacket(65535, 1100), mediaPacket(0, 300), mediaPacket(1, 90)};
  const Packets fec = protect(media, 90);
  ASSERT_EQ(fec.size(), 3);

  RsfecDecoder mediaFirst;
  EXPECT_EQ(mediaFirst.AddMediaPacket(media[0]), Packets());
  EXPECT_EQ(mediaFirst.AddMediaPacket(media[2]), Packets());
  EXPECT_EQ(mediaFirst.AddFecPacket(fec[2], kTime), Packets());
  EXPECT_EQ(mediaFirst.AddFecPacket(fec[0], kTime), Packets({media[1], media[3]}));
  EXPECT_EQ(mediaFirst.AddFecPacket(fec[1], kTime), Packets()) << "nothing is missing any more";
  EXPECT_TRUE(mediaFirst.Has(65535));

  RsfecDecoder fecFirst;
  for (const auto& payload : fec) EXPECT_EQ(fecFirst.AddFecPacket(payload, kTime), Packets());
  EXPECT_EQ(fecFirst.AddMediaPacket(media[3]), Packets({media[0], media[1], media[2]}));
}

TEST(RsfecDecoderTest, ARebuiltPacketHelpsTheOtherGroupsThatItIsIn) {
  const Packets first = {mediaPacket(1), mediaPacket(2), mediaPacket(3)};
  const Packets second = {mediaPacket(3), mediaPacket(4), mediaPacket(5)};  // 3 was sent again.
  RsfecDecoder decoder;
  decoder.AddMediaPacket(first[0]);
  decoder.AddMediaPacket(second[2]);
  EXPECT_EQ(decoder.AddFecPacket(protect(second, 10)[0], kTime + 1), Packets());
  EXPECT_EQ(decoder.AddMediaPacket(first[1]), Packets());
  EXPECT_EQ(decoder.AddFecPacket(protect(first, 10)[0], kTime), Packets({first[2], second[1]}));
}

TEST(RsfecDecoderTest, KnowsWhenParityWasNotEnough) {
  const Packets media = {mediaPacket(1), mediaPacket(2), mediaPacket(3), mediaPacket(4)};
  const Packets next = {mediaPacket(5), mediaPacket(6), mediaPacket(7)};
  const Packets fec = protect(media, 90);
  const Packets other = protect(next, 90);
  const auto lacksParity = [](RsfecDecoder& decoder) { return decoder.LacksParityFor(1, /*isPause=*/false); };

  RsfecDecoder decoder;
  EXPECT_FALSE(lacksParity(decoder)) << "it is still to come";
  decoder.AddFecPacket(fec[0], kTime);
  EXPECT_FALSE(lacksParity(decoder)) << "more may come";
  EXPECT_TRUE(decoder.LacksParityFor(1, /*isPause=*/true));
  EXPECT_TRUE(decoder.LacksParityFor(0, /*isPause=*/false)) << "that of its group got lost";
  EXPECT_FALSE(decoder.LacksParityFor(5, /*isPause=*/true));

  RsfecDecoder withLast = decoder, withNext = decoder;
  withLast.AddFecPacket(fec.back(), kTime);
  EXPECT_TRUE(lacksParity(withLast));
  withNext.AddFecPacket(other[0], kTime + 1);
  EXPECT_TRUE(lacksParity(withNext));
}

TEST(RsfecDecoderTest, AGroupWithTheNumberOfAnEarlierOneIsAnother) {
  RsfecDecoder decoder;
  for (uint16_t number = 0; number < 300; number += 3) {
    const Packets media = {mediaPacket(number), mediaPacket(number + 1), mediaPacket(number + 2)};
    decoder.AddMediaPacket(media[0]);
    decoder.AddMediaPacket(media[2]);
    EXPECT_EQ(decoder.AddFecPacket(protect(media, 10)[0], kTime + number), Packets({media[1]}));
  }
}

TEST(RsfecDecoderTest, PayloadsThatMakeNoSenseDoNoHarm) {
  const Packets media = {mediaPacket(1), mediaPacket(2), mediaPacket(3)};
  const Packets fec = protect(media, 90);
  std::mt19937 random(3);
  RsfecDecoder decoder;
  for (int run = 0; run < 20'000; ++run) {
    auto payload = fec[run % fec.size()];
    for (int changes = 1 + run % 3; changes > 0; --changes) payload[random() % 18] = random();
    if (run % 5 == 0) payload.resize(random() % payload.size());
    decoder.AddFecPacket(payload, kTime + run % 7);
    if (run % 3 == 0) decoder.AddMediaPacket(media[run % 2]);
  }
  decoder = {};
  decoder.AddMediaPacket(media[0]);
  decoder.AddMediaPacket(media[1]);
  EXPECT_EQ(decoder.AddFecPacket(fec[0], kTime), Packets({media[2]}));
}

TEST(RsfecDecoderTest, WhatIsRebuiltIsRtp) {
  Packets media = {mediaPacket(1), mediaPacket(2), mediaPacket(3)};
  media[2][0] = 0;
  RsfecDecoder decoder;
  decoder.AddMediaPacket(media[0]);
  decoder.AddMediaPacket(media[1]);
  EXPECT_EQ(decoder.AddFecPacket(protect(media, 90)[0], kTime), Packets());
}

}  // namespace
