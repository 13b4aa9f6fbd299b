#include "wyl/mediaext/congestion/arrivalfilter.h"

#include <gtest/gtest.h>

#include <map>

#include "modules/rtp_rtcp/source/rtcp_packet/transport_feedback.h"

namespace {

using webrtc::Timestamp;
using webrtc::rtcp::TransportFeedback;
using Arrivals = std::map<uint16_t, int64_t>;  // By transport number, in milliseconds.

/// What is left of such a report.
Arrivals report(rtcimp::ArrivalFilter& filter, const Arrivals& arrivals) {
  TransportFeedback feedback;
  feedback.SetBase(arrivals.begin()->first, Timestamp::Millis(arrivals.begin()->second));
  for (const auto& [number, ms] : arrivals) feedback.AddReceivedPacket(number, Timestamp::Millis(ms));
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

}  // namespace
