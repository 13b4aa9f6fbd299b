#ifndef WYL_MEDIAEXT_CONGESTION_RECENTLOSS_H_
#define WYL_MEDIAEXT_CONGESTION_RECENTLOSS_H_

#include <algorithm>
#include <cstdint>
#include <deque>

namespace rtcimp {

/// The greatest loss of the last ten seconds, as far as it was told in them.
class RecentLoss {
 public:
  /// Takes what is lost now, and returns the greatest.
  float add(float loss, int64_t nowMs) {
    if (seconds_.empty() || nowMs - seconds_.back().startMs >= 1000) seconds_.push_back({nowMs, loss});
    seconds_.back().loss = std::max(seconds_.back().loss, loss);
    while (nowMs - seconds_.front().startMs > kRememberedMs) seconds_.pop_front();
    return std::ranges::max(seconds_, {}, &Second::loss).loss;
  }

 private:
  static constexpr int64_t kRememberedMs = 10'000;

  struct Second {
    int64_t startMs;
    float loss;
  };

  std::deque<Second> seconds_;
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CONGESTION_RECENTLOSS_H_
