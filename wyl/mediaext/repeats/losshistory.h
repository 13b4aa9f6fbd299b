#ifndef WYL_MEDIAEXT_REPEATS_LOSSHISTORY_H_
#define WYL_MEDIAEXT_REPEATS_LOSSHISTORY_H_

#include <algorithm>
#include <cstdint>

#include "wyl/mediaext/congestion/recentloss.h"

namespace rtcimp {

/// How much of the sound gets lost, from 0 to 1, by the word of two who hear of it in their own ways.
class LossHistory {
 public:
  explicit LossHistory(int64_t nowMs) : reportedMs_(nowMs) {}

  /// What a receiver reports. Some do so once in five seconds, some twenty times in one.
  void onReport(float loss, int64_t nowMs);
  /// What the congestion control makes of all that takes the same way. Holds until the next one.
  void onEstimate(float loss) { estimated_ = loss; }

  /// The greatest of the last ten seconds, as far as this was asked in them.
  float greatest(int64_t nowMs) { return recent_.add(std::max(reported_, estimated_), nowMs); }

 private:
  float reported_ = 0, estimated_ = 0;
  int64_t reportedMs_;
  RecentLoss recent_;
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_REPEATS_LOSSHISTORY_H_
