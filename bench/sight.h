#ifndef BENCH_SIGHT_H_
#define BENCH_SIGHT_H_

#include <algorithm>
#include <chrono>
#include <vector>

#include "bench/scene.h"

namespace wylbench {

/// What somebody sees of a scene.
class Sight : public rtc::VideoSinkInterface<webrtc::VideoFrame> {
 public:
  explicit Sight(const Scene& scene) : scene_(scene) {}

  void OnFrame(const webrtc::VideoFrame& frame) override {
    const auto now = Clock::now();
    const auto taken = scene_.whenTaken(frame);
    webrtc::MutexLock lock(&lock_);
    if (taken && *taken > newest_) pictures_.push_back({newest_ = *taken, now, frame.width()});
  }

  /// When the first picture was seen that was taken after that time; nothing while there is none.
  std::optional<Clock::time_point> firstTakenAfter(Clock::time_point time) const {
    webrtc::MutexLock lock(&lock_);
    const auto first = std::find_if(pictures_.begin(), pictures_.end(), [&](const auto& p) { return p.taken > time; });
    if (first == pictures_.end()) return std::nullopt;
    return first->seen;
  }

  struct Film {
    double picturesASecond = 0;
    double percentStill = 0;    ///< Of the time: each picture that stays for longer than `kStill`.
    double longestStillMs = 0;  ///< The longest time without a new picture.
    double delayMs = 0;         ///< From the camera to the eye; 95 per cent of the pictures are faster.
    int width = 0;              ///< The usual one.
  };
  /// What was to be seen within this time.
  Film filmOf(Clock::time_point begin, Clock::time_point end) const {
    constexpr Milliseconds kStill{200}, kUsual{1000. / 30};
    webrtc::MutexLock lock(&lock_);
    Film film;
    std::vector<double> delays;
    std::vector<int> widths;
    Milliseconds still{0};
    Clock::time_point last = begin;
    const auto stays = [&](Clock::time_point until) {
      const Milliseconds time = until - std::exchange(last, until);
      film.longestStillMs = std::max(film.longestStillMs, time.count());
      if (time > kStill) still += time - kUsual;
    };
    for (const Picture& picture : pictures_) {
      if (picture.seen < begin || picture.seen > end) continue;
      stays(picture.seen);
      delays.push_back(Milliseconds(picture.seen - picture.taken).count());
      widths.push_back(picture.width);
    }
    stays(end);
    film.picturesASecond = static_cast<double>(delays.size()) / std::chrono::duration<double>(end - begin).count();
    film.percentStill = 100 * still / Milliseconds(end - begin);
    if (delays.empty()) return film;
    std::sort(delays.begin(), delays.end());
    std::sort(widths.begin(), widths.end());
    film.delayMs = delays[delays.size() * 95 / 100];
    film.width = widths[widths.size() / 2];
    return film;
  }

 private:
  using Milliseconds = std::chrono::duration<double, std::milli>;

  struct Picture {
    Clock::time_point taken, seen;
    int width;
  };

  const Scene& scene_;
  mutable webrtc::Mutex lock_;
  Clock::time_point newest_ RTC_GUARDED_BY(lock_);
  std::vector<Picture> pictures_ RTC_GUARDED_BY(lock_);
};

}  // namespace wylbench

#endif  // BENCH_SIGHT_H_
