#ifndef BENCH_HEARING_H_
#define BENCH_HEARING_H_

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <utility>
#include <vector>

#include "bench/scene.h"

namespace wylbench {

/// Notes when somebody is heard, at a mouth or at an ear.
class Hearing {
 public:
  /// Takes sound as it comes.
  void onSound(const int16_t* samples, size_t count) {
    if (std::none_of(samples, samples + count, [](int16_t sample) { return std::abs(sample) > kQuiet; })) return;
    const auto now = Clock::now();
    webrtc::MutexLock lock(&lock_);
    if (words_.empty() || now - words_.back().end > kBetweenWords) words_.push_back({now, now});
    words_.back().end = now;
  }

  /// The median of how long what began at the mouth took to begin here, since that time. What goes on after an
  /// interruption says nothing of it.
  double delayMsFrom(const Hearing& mouth, Clock::time_point since) const {
    const std::vector<Words> said = mouth.words();
    std::vector<double> delays;
    auto last = said.begin();
    for (const Words& heard : words()) {
      const auto next = std::upper_bound(said.begin(), said.end(), heard.begin,
                                         [](Clock::time_point time, const Words& words) { return time < words.begin; });
      if (std::exchange(last, next) == next || heard.begin < since) continue;
      delays.push_back(std::chrono::duration<double, std::milli>(heard.begin - std::prev(next)->begin).count());
    }
    if (delays.empty()) return 0;
    std::sort(delays.begin(), delays.end());
    return delays[delays.size() / 2];
  }

  /// When sound was back after an interruption that was there at this time, or began soon after it. The time itself if
  /// there was none; nothing while it lasts.
  std::optional<Clock::time_point> backAfter(Clock::time_point time) const {
    const std::vector<Words> all = words();
    if (all.empty() || Clock::now() - all.back().end > kLongestPause) return std::nullopt;
    for (size_t i = 1; i < all.size(); ++i) {
      if (all[i].begin > time && all[i].begin - all[i - 1].end > kLongestPause) return all[i].begin;
    }
    return time;
  }

 private:
  static constexpr int kQuiet = 500;
  static constexpr std::chrono::milliseconds kBetweenWords{200};
  /// Of who speaks without an interruption.
  static constexpr std::chrono::milliseconds kLongestPause{450};

  struct Words {
    Clock::time_point begin, end;
  };
  std::vector<Words> words() const {
    webrtc::MutexLock lock(&lock_);
    return words_;
  }

  mutable webrtc::Mutex lock_;
  std::vector<Words> words_ RTC_GUARDED_BY(lock_);
};

}  // namespace wylbench

#endif  // BENCH_HEARING_H_
