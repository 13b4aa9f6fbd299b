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

constexpr int kMany = 1 << 16;  // Packets that were sent.

/// What is left of such a report.
Arrivals report(rtcimp::ArrivalFilter& filter, const Arrivals& arrivals) {
  TransportFeedback feedback;
  feedback.SetBase(arrivals.begin()->first, Timestamp::Millis(arrivals.begin()->second));
  for (const auto& [number, ms] : arrivals) feedback.AddReceivedPacket(number, Timestamp::Millis(ms));
  const rtc::CopyOnWriteBuffer rest = filter.filter(rtc::CopyOnWriteBuffer(feedback.Build()), kMany);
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
  const rtc::CopyOnWriteBuffer rest = filter.filter(rtc::CopyOnWriteBuffer(feedback.Build()), kMany);
  const auto left = TransportFeedback::ParseFrom(rest.cdata(), rest.size());
  ASSERT_TRUE(left);
  TimeDelta time = TimeDelta::Zero();
  std::vector<int64_t> seconds;
  for (const auto& packet : left->GetReceivedPackets()) seconds.push_back((time += packet.delta()).seconds());
  EXPECT_EQ(seconds, (std::vector<int64_t>{2, 1, 0}));
}

TEST(ArrivalFilterTest, WhoReportsOnFarMoreThanWasSentIsHardlyRead) {
  rtcimp::ArrivalFilter filter;
  int read = 0;
  for (int sent = 1; sent <= 1000; ++sent) {
    TransportFeedback feedback;
    feedback.SetBase(sent, Timestamp::Seconds(1000));
    feedback.AddReceivedPacket(sent + 30'000, Timestamp::Seconds(1000));
    if (filter.filter(rtc::CopyOnWriteBuffer(feedback.Build()), sent).size() > 0) ++read;
  }
  EXPECT_EQ(read, 3);
}

}  // namespace
