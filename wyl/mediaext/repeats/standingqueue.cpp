#include "wyl/mediaext/repeats/standingqueue.h"

#include <algorithm>

namespace rtcimp {
namespace {

constexpr int kTooMuchMs = 150;
constexpr int64_t kWhileMs = 8000;  // Some senders measure the round trip once in five seconds.
constexpr int64_t kLongestPauseMs = 240'000;

}  // namespace

void StandingQueue::onRoundTrip(int ms, bool isRepeating, int64_t nowMs) {
  if (isRepeating != wasRepeating_) {
    wasRepeating_ = isRepeating;
    whileBeganMs_ = nowMs;
    leastMs_ = kNone;
  }
  leastMs_ = std::min(leastMs_, ms);
  if (nowMs - whileBeganMs_ < kWhileMs) return;
  if (!isRepeating) {
    usualMs_ = leastMs_;
  } else if (leastMs_ > usualMs_ + kTooMuchMs) {
    avoidedUntilMs_ = nowMs + pauseMs_;
    pauseMs_ = std::min(2 * pauseMs_, kLongestPauseMs);
  }
  whileBeganMs_ = nowMs;
  leastMs_ = kNone;
}

}  // namespace rtcimp
