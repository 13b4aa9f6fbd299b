#include "wyl/mediaext/rsfec/reedsolomon.h"

#include <gtest/gtest.h>

#include <random>

#include "tests/mediaext/rsfec/foreignparity.h"

namespace {

using rtcfec::ReedSolomon;
using rtcfec::Shard;

std::vector<Shard> randomShards(int mCount, int fCount, size_t length) {
  static std::mt19937 random(1);
  std::vector<Shard> shards(mCount + fCount, Shard(length));
  for (int i = 0; i < mCount; ++i) {
    for (uint8_t& byte : shards[i]) byte = random();
  }
  return shards;
}

void expectSameParity(int mCount, int fCount) {
  std::vector<Shard> shards = randomShards(mCount, fCount, 40);
  std::vector<Shard> expected = shards;
  wyltest::addForeignParity(mCount, fCount, expected);
  ReedSolomon(mCount, fCount).Encode(shards);
  EXPECT_EQ(shards, expected) << mCount << " + " << fCount;
}

TEST(ReedSolomonTest, ComputesTheSameParityAsIsaL) {
  for (int mCount = 1; mCount < 30; ++mCount) {
    for (int fCount = 1; fCount < 30; ++fCount) expectSameParity(mCount, fCount);
  }
  expectSameParity(1, 254);
  expectSameParity(254, 1);
  expectSameParity(128, 127);
}

TEST(ReedSolomonTest, AnyShardsAsManyAsThereWereOfDataGiveTheDataBack) {
  std::mt19937 random(2);
  for (const auto& [mCount, fCount] : {std::pair(1, 1), {3, 2}, {3, 17}, {10, 8}, {18, 1}, {100, 155}}) {
    for (int run = 0; run < 50; ++run) {
      std::vector<Shard> shards = randomShards(mCount, fCount, 20);
      ReedSolomon(mCount, fCount).Encode(shards);
      const std::vector<Shard> sent = shards;
      std::vector<int> lost(shards.size());
      for (size_t i = 0; i < lost.size(); ++i) lost[i] = static_cast<int>(i);
      std::shuffle(lost.begin(), lost.end(), random);
      lost.resize(fCount);
      for (const int i : lost) shards[i].clear();
      ReedSolomon(mCount, fCount).Recover(shards);
      for (int i = 0; i < mCount; ++i) ASSERT_EQ(shards[i], sent[i]) << mCount << " + " << fCount << ": " << i;
    }
  }
}

TEST(ReedSolomonTest, LeavesAloneWhatItCannotRecover) {
  std::vector<Shard> shards = randomShards(4, 2, 20);
  ReedSolomon(4, 2).Encode(shards);
  shards[0].clear();
  shards[2].clear();
  shards[5].clear();
  const std::vector<Shard> received = shards;
  ReedSolomon(4, 2).Recover(shards);
  EXPECT_EQ(shards, received);
}

}  // namespace
