#ifndef WYL_MEDIAEXT_REPEATS_STANDINGQUEUE_H_
#define WYL_MEDIAEXT_REPEATS_STANDINGQUEUE_H_

#include <cstdint>
#include <limits>

namespace rtcimp {

/// Notices when repeats are more than a thin link carries: they get through, but everything waits in a queue that never
/// empties. It is better then to do without them for a while.
class StandingQueue {
 public:
  void onRoundTrip(int ms, bool isRepeating, int64_t nowMs);

  bool isAvoided(int64_t nowMs) const { return nowMs < avoidedUntilMs_; }

 private:
  static constexpr int kNone = std::numeric_limits<int>::max();

  int usualMs_ = 150;    ///< Without repeats; a guess until there was a time without them.
  int leastMs_ = kNone;  ///< Of the present while.
  int64_t whileBeganMs_ = 0;
  bool wasRepeating_ = false;

  int64_t avoidedUntilMs_ = 0;
  int64_t pauseMs_ = 15'000;  ///< The next one; each is twice as long as the last.
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_REPEATS_STANDINGQUEUE_H_
