#include "wyl/mediaext/call/streampace.h"

#include <gtest/gtest.h>

namespace {

using Position = rtcimp::StreamPace::Position;

constexpr uint32_t kTicksPerMs = 90;

/// A stream of a packet every 10 ms. Both its number and its time are about to begin anew.
class StreamPaceTest : public testing::Test {
 protected:
  std::optional<Position> next() {
    pass(1);
    return pace_.take(sent_, nowMs_);
  }
  /// The sender goes on, but nothing comes.
  void pass(int packets) {
    nowMs_ += 10 * packets;
    sent_.time += 10 * kTicksPerMs * packets;
    sent_.number += packets;
  }

  rtcimp::StreamPace pace_;
  Position sent_ = {.number = 65'530, .time = 0U - 1'000};
  int64_t nowMs_ = 5;
};

TEST_F(StreamPaceTest, HonestStreamsStayAsTheyAre) {
  for (const int lost : {0, 3, 500, 6'000, 20'000}) {
    SCOPED_TRACE(lost);
    pass(lost);
    for (int i = 0; i < 10; ++i) EXPECT_EQ(next(), sent_);
  }
  for (int i = 0; i < 10'000; ++i) {
    sent_.time += 2 * kTicksPerMs;
    EXPECT_EQ(next(), sent_) << "a clock that is too fast";
  }
  nowMs_ += 60'000;
  EXPECT_EQ(next(), sent_) << "a machine that slept";
}

TEST_F(StreamPaceTest, WhatCannotBeRightIsLeftOutUntilTheStreamHasJumped) {
  constexpr uint32_t kHour = 3'600'000 * kTicksPerMs;
  Position last = *next();
  for (const Position jump : {Position{16'000, 0}, {50'000, 0 - kHour}, {0, kHour}}) {
    SCOPED_TRACE(jump.number);
    const Position wild = {.number = static_cast<uint16_t>(sent_.number + jump.number), .time = sent_.time + jump.time};
    EXPECT_EQ(pace_.take(wild, nowMs_), std::nullopt);
    last = *next();

    sent_.number += jump.number;
    sent_.time += jump.time;
    for (int i = 1; i < 50; ++i) EXPECT_EQ(next(), std::nullopt);
    const Position taken = *next();
    EXPECT_EQ(taken.number, static_cast<uint16_t>(last.number + (jump.number == 0 ? 50 : 2)));
    EXPECT_EQ(taken.time, last.time + 500 * kTicksPerMs);
    EXPECT_EQ(pace_.toSender(taken), sent_);
  }
}

}  // namespace
