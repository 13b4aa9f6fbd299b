#ifndef TESTS_SUPPORT_CLOCK_H_
#define TESTS_SUPPORT_CLOCK_H_

#include <atomic>

#include "rtc_base/thread.h"
#include "rtc_base/time_utils.h"

namespace wyltest {

/// The clock of the engine's threads, which goes on as always and can be put forward.
class Clock : public rtc::ClockInterface {
 public:
  /// Returns when all threads have done what was due.
  static void skip(int64_t ms) {
    advance(ms);
    rtc::ThreadManager::ProcessAllMessageQueuesForTesting();
  }
  /// For when one of them cannot. The others notice it with their next task.
  static void advance(int64_t ms) { clock_.skipped_ += ms * rtc::kNumNanosecsPerMillisec; }

  /// While one of these lives, time goes on only by `skip`: no timer is early because the machine is slow.
  class Stop {
   public:
    Stop() { clock_.stoppedAt_ = rtc::SystemTimeNanos(); }
    ~Stop() { clock_.stoppedAt_ = 0; }
    Stop(const Stop&) = delete;
    Stop& operator=(const Stop&) = delete;
  };

  int64_t TimeNanos() const override {
    const int64_t stoppedAt = stoppedAt_;
    return (stoppedAt != 0 ? stoppedAt : rtc::SystemTimeNanos()) + skipped_;
  }

 private:
  Clock() { rtc::SetClockForTesting(this); }  // Before any thread reads it.

  static Clock clock_;
  std::atomic<int64_t> skipped_{0};
  std::atomic<int64_t> stoppedAt_{0};  // 0 while it goes.
};

inline Clock Clock::clock_;

}  // namespace wyltest

#endif  // TESTS_SUPPORT_CLOCK_H_
