#ifndef WYL_WYLBASE_PEERCONNECTION_STATISTICS_CALCNETWORKSTATS_H_
#define WYL_WYLBASE_PEERCONNECTION_STATISTICS_CALCNETWORKSTATS_H_

#include <cstdint>
#include <optional>

#include "wyl/stats.h"

namespace rtcimp {

/// Turns the counters of a record into rates: how much they have grown since the last one.
class CalcNetworkStats {
 public:
  /// Writes the rates of `stats`, whose counters are those of the moment `now`, in milliseconds. The first record has
  /// none, and a counter that went back, because what it counts has begun anew, gives 0.
  void calc(qelv::wyl::NetworkStats& stats, int64_t now);

 private:
  qelv::wyl::NetworkStats last_;
  std::optional<int64_t> lastTime_;
};

/// Adds the counters.
qelv::wyl::NetworkStats& operator+=(qelv::wyl::NetworkStats& sum, const qelv::wyl::NetworkStats& stats);

/// Sets the rates to 0.
void resetRates(qelv::wyl::NetworkStats& stats);

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STATISTICS_CALCNETWORKSTATS_H_
