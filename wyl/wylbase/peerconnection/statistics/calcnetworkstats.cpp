#include "wyl/wylbase/peerconnection/statistics/calcnetworkstats.h"

#include <algorithm>

namespace rtcimp {
namespace {

using qelv::wyl::NetworkStats;

constexpr int64_t NetworkStats::*const kCounters[] = {
    &NetworkStats::bytes_received,        &NetworkStats::bytes_sent,        &NetworkStats::packets_lost,
    &NetworkStats::packets_lost_received, &NetworkStats::packets_lost_sent, &NetworkStats::packets_received,
    &NetworkStats::packets_sent,
};

/// After a gap, the other end tells at once what it has missed for seconds.
int32_t percent(int64_t part, int64_t whole) {
  return part > 0 && whole > 0 ? static_cast<int32_t>(std::min(part, whole) * 100 / whole) : 0;
}

}  // namespace

NetworkStats& operator+=(NetworkStats& sum, const NetworkStats& stats) {
  for (const auto counter : kCounters) sum.*counter += stats.*counter;
  return sum;
}

void resetRates(NetworkStats& stats) {
  stats.bps_received = stats.bps_sent = 0;
  stats.lostpercent = stats.lostpercent_received = stats.lostpercent_sent = 0;
}

void CalcNetworkStats::calc(NetworkStats& stats, int64_t now) {
  resetRates(stats);
  if (lastTime_ && now > *lastTime_) {
    const auto growth = [&](int64_t NetworkStats::*counter) { return stats.*counter - last_.*counter; };
    const auto bitsInSecond = [&](int64_t NetworkStats::*bytes) {
      return growth(bytes) > 0 ? static_cast<int32_t>(growth(bytes) * 8 * 1000 / (now - *lastTime_)) : 0;
    };
    stats.bps_received = bitsInSecond(&NetworkStats::bytes_received);
    stats.bps_sent = bitsInSecond(&NetworkStats::bytes_sent);

    // What got lost on the way here was not received, but what got lost on the way there was sent.
    const int64_t sent = growth(&NetworkStats::packets_sent);
    const int64_t lostHere = growth(&NetworkStats::packets_lost_received);
    const int64_t due = growth(&NetworkStats::packets_received) + lostHere;
    stats.lostpercent_received = percent(lostHere, due);
    stats.lostpercent_sent = percent(growth(&NetworkStats::packets_lost_sent), sent);
    stats.lostpercent = percent(growth(&NetworkStats::packets_lost), due + sent);
  }
  last_ = stats;
  lastTime_ = now;
}

}  // namespace rtcimp
