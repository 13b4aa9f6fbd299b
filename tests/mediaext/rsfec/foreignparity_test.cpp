#include "tests/mediaext/rsfec/foreignparity.h"

#include <gtest/gtest.h>

#include "tests/mediaext/rsfec/packets.h"
#include "wyl/mediaext/rsfec/rsfecdecoder.h"
#include "wyl/mediaext/rsfec/rsfecencoder.h"

namespace {

using Packets = std::vector<std::vector<uint8_t>>;

// The kit and the stand-in service share their code for this, so a mistake in it would not show between them.
TEST(ForeignParityTest, IsWhatTheKitSendsAndRebuildsFrom) {
  const Packets media = {wyltest::mediaPacket(65535, 90), wyltest::mediaPacket(0, 300), wyltest::mediaPacket(1, 120)};
  Packets shards = media;
  for (auto& shard : shards) shard.resize(300);
  shards.resize(5, std::vector<uint8_t>(300));
  wyltest::addForeignParity(3, 2, shards);
  Packets foreign;
  for (const uint8_t parity : {3, 4}) {
    foreign.push_back({0, 3, 2, parity, 0x12, 0x34, 0xff, 0xff, 0, 90, 0, 0, 1, 300 - 256, 0, 1, 0, 120});
    foreign.back().insert(foreign.back().end(), shards[parity].begin(), shards[parity].end());
  }

  rtcfec::RsfecEncoder encoder;
  for (const uint16_t number : {7, 8, 9}) encoder.AddMediaPacket(wyltest::mediaPacket(number), 0, 1'000);
  encoder.SetProtectionLevel(60);
  encoder.AddMediaPacket(media[0], 0x1234, 1'000);
  encoder.AddMediaPacket(media[1], 0x1234, 1'000);
  EXPECT_EQ(encoder.AddMediaPacket(media[2], 0x1234, 2'000), foreign);

  rtcfec::RsfecDecoder decoder;
  decoder.AddMediaPacket(media[1]);
  decoder.AddFecPacket(foreign[0], 90'000);
  EXPECT_EQ(decoder.AddFecPacket(foreign[1], 90'000), Packets({media[0], media[2]}));
}

}  // namespace
