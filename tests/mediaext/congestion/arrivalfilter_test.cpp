#include "wyl/mediaext/congestion/arrivalfilter.h"

#include <gtest/gtest.h>

#include <map>
#include <vector>

#include "modules/rtp_rtcp/source/rtcp_packet/transport_feedback.h"

namespace {

using webrtc::TimeDelta;
using webrtc::Timestamp;
using webrtc::rtcp::TransportFeedback;
using Arrivals = std::map<uint16_t, int64_t>;  // By transport number, in milliseconds.

/// What is left of such a report.
Arrivals report(rtcimp::ArrivalFilter& filter, const Arrivals& arrivals) {
  TransportFeedback feedback;
  feedback.SetBase(arrivals.begin()->first, Timestamp::Millis(arrivals.begin()->second));
  for (const auto& [number, ms] : arrivals) feedback.AddReceivedPacket(number, Timestamp::Millis(ms));
  filter.onSent(arrivals.rbegin()->first);
  const rtc::CopyOnWriteBuffer rest = filter.filter(rtc::CopyOnWriteBuffer(feedback.Build()));
  const auto left = TransportFeedback::ParseFrom(rest.cdata(), rest.size());
  if (!left) return {};
  Arrivals news;
  Timestamp time = left->BaseTime() - webrtc::TimeDelta::Millis(1 << 30);  // They are told in a circle of this length.
  for (const auto& packet : left->GetReceivedPackets()) news[packet.sequence_number()] = (time += packet.delta()).ms();
  return news;
}

TEST(ArrivalFilterTest, EachArrivalIsReportedOnce) {
  rtcimp::ArrivalFilter filter;
  EXPECT_EQ(report(filter, {{1, 6400}, {3, 6410}}), (Arrivals{{1, 6400}, {3, 6410}}));
  EXPECT_EQ(report(filter, {{2, 6500}, {3, 6410}, {4, 6505}}), (Arrivals{{2, 6500}, {4, 6505}}));
  EXPECT_EQ(report(filter, {{3, 6410}, {4, 6505}}), Arrivals());

  for (int number = 5; number < 1 << 16; number += 100) report(filter, {{number, 6600}, {number + 99, 6601}});
  EXPECT_EQ(report(filter, {{3, 7000}}), (Arrivals{{3, 7000}}));  // Numbers come again.
}

TEST(ArrivalFilterTest, NothingArrivesBeforeTheTimeOfItsReport) {
  rtcimp::ArrivalFilter filter;
  TransportFeedback feedback;
  feedback.SetBase(1, Timestamp::Seconds(1000));
  for (int number = 1; number <= 3; ++number) feedback.AddReceivedPacket(number, Timestamp::Seconds(1000 - number));
  filter.onSent(3);
  const rtc::CopyOnWriteBuffer rest = filter.filter(rtc::CopyOnWriteBuffer(feedback.Build()));
  const auto left = TransportFeedback::ParseFrom(rest.cdata(), rest.size());
  ASSERT_TRUE(left);
  TimeDelta time = TimeDelta::Zero();
  std::vector<int64_t> seconds;
  for (const auto& packet : left->GetReceivedPackets()) seconds.push_back((time += packet.delta()).seconds());
  EXPECT_EQ(seconds, (std::vector<int64_t>{2, 1, 0}));
}

/// Of packets from this one on, of which only the last has arrived.
bool isRead(rtcimp::ArrivalFilter& filter, uint16_t first, int count) {
  TransportFeedback feedback;
  feedback.SetBase(first, Timestamp::Seconds(1000));
  feedback.AddReceivedPacket(static_cast<uint16_t>(first + count - 1), Timestamp::Seconds(1000));
  return filter.filter(rtc::CopyOnWriteBuffer(feedback.Build())).size() > 0;
}

TEST(ArrivalFilterTest, NobodyReportsOnWhatWasNotSentYet) {
  rtcimp::ArrivalFilter filter;
  EXPECT_FALSE(isRead(filter, 1, 1));
  for (int number = 1; number < 70'000; number += 10'000) filter.onSent(static_cast<uint16_t>(number));
  const uint16_t last = 60'001;
  EXPECT_FALSE(isRead(filter, last + 1, 1));
  EXPECT_FALSE(isRead(filter, last - 10, 12));
  EXPECT_FALSE(isRead(filter, /*first=*/20'000, 100));
  EXPECT_TRUE(isRead(filter, last - 10, 11));
}

TEST(ArrivalFilterTest, WhoReportsOnFarMoreThanWasSentIsHardlyRead) {
  rtcimp::ArrivalFilter filter;
  int read = 0;
  for (int number = 1; number <= 2000; ++number) {
    filter.onSent(number);
    if (isRead(filter, /*first=*/1, /*count=*/number)) ++read;
  }
  EXPECT_LT(read, 1000);
}

}  // namespace
