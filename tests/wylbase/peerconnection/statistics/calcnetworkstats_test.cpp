/*
 * Feeds running totals to CalcNetworkStats::calc() with a time in milliseconds, and checks the
 * rates and loss percentages that it writes into the same struct. The first call only sets the
 * point to count from; a later one is judged by the growth since then.
 */
#include "wyl/wylbase/peerconnection/statistics/calcnetworkstats.h"

#include <gtest/gtest.h>

namespace rtcimp {
namespace {

using qelv::wyl::NetworkStats;

NetworkStats counted(int64_t received, int64_t lostHere, int64_t sent, int64_t lostThere) {
  NetworkStats stats;
  stats.packets_received = received;
  stats.packets_lost_received = lostHere;
  stats.packets_sent = sent;
  stats.packets_lost_sent = lostThere;
  stats.packets_lost = lostHere + lostThere;
  return stats;
}

TEST(CalcNetworkStatsTest, RatesAreGrowthByTheTimeThatItTook) {
  CalcNetworkStats rates;
  NetworkStats stats;
  stats.bytes_received = 1'000'000;  // Of the time before anybody asked.
  rates.calc(stats, 5000);
  EXPECT_EQ(stats.bps_received, 0);

  // 125 bytes are 1000 bits, and 7500 - 5000 is 2.5 seconds: 400 bits per second. The 250 bytes
  // sent give 800.
  stats.bytes_received += 125;
  stats.bytes_sent += 250;
  rates.calc(stats, 7500);
  EXPECT_EQ(stats.bps_received, 400);
  EXPECT_EQ(stats.bps_sent, 800);

  stats.bytes_received = 100;  // Counted anew.
  rates.calc(stats, 8500);
  EXPECT_EQ(stats.bps_received, 0);
}

TEST(CalcNetworkStatsTest, LossIsAPartOfWhatWasDue) {
  // Received packets do not include the lost ones, sent packets do. So {80, 20, 100, 0} gives 20 /
  // (80 + 20) = 20% here, 0 / 100 there, and 20 / 200 = 10% together.
  const struct {
    NetworkStats growth;
    int percent, here, there;
  } cases[] = {
      {counted(95, 5, 0, 0), 5, 5, 0},        {counted(0, 0, 100, 20), 20, 0, 20}, {counted(80, 20, 100, 0), 10, 20, 0},
      {counted(100, 0, 100, 0), 0, 0, 0},     {counted(0, 0, 0, 0), 0, 0, 0},      {counted(0, 7, 0, 0), 100, 100, 0},
      {counted(100, -3, 50, 0), 0, 0, 0},      // What seemed lost was late.
      {counted(-50, 5, 0, 0), 0, 0, 0},        // Counted anew.
      {counted(0, 0, 100, 900), 100, 0, 100},  // Told late.
  };
  for (const auto& c : cases) {
    CalcNetworkStats rates;
    NetworkStats stats = counted(1000, 100, 1000, 100);
    rates.calc(stats, 0);
    stats += c.growth;
    rates.calc(stats, 1000);
    EXPECT_EQ(stats.lostpercent, c.percent) << toString(c.growth);
    EXPECT_EQ(stats.lostpercent_received, c.here) << toString(c.growth);
    EXPECT_EQ(stats.lostpercent_sent, c.there) << toString(c.growth);
  }
}

}  // namespace
}  // namespace rtcimp
