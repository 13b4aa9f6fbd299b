#include "tests/storm/story.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <iostream>

namespace wyltest {
namespace {

using std::chrono::milliseconds;

constexpr size_t kMostText = 40'000;
constexpr milliseconds kWatchInterval{100};

/// How many want each processor of this machine: a call takes that much longer.
double crowd() {
  double load = 0;
  getloadavg(&load, 1);
  return std::max(1.0, load / std::thread::hardware_concurrency());
}

}  // namespace

Story::Story(uint64_t seed) : seed_(seed), watcher_([this] { watch(); }) {}

Story::~Story() {
  {
    const std::lock_guard lock(lock_);
    isOver_ = true;
  }
  watcher_.join();
}

void Story::tell(const std::string& who, const std::string& what) {
  const auto time = std::chrono::duration_cast<milliseconds>(Clock::now() - start_);
  const std::lock_guard lock(lock_);
  lines_ += std::to_string(time.count()) + " " + who + ": " + what + "\n";
  if (lines_.size() > 2 * kMostText) lines_.erase(0, lines_.find('\n', kMostText) + 1);
}

void Story::fault(const std::string& who, const std::string& what) {
  tell(who, what);
  const std::lock_guard lock(lock_);
  std::cerr << lines_ << "\nstorm " << seed_ << ": " << who << ": " << what << std::endl;
  _exit(EXIT_FAILURE);  // The kit is in the middle of something.
}

Story::Running::Running(Story& story, const std::string& who, const std::string& what)
    : story_(story), number_([&] {
        const std::lock_guard lock(story.lock_);
        story.running_[++story.lastCall_] = {Clock::now(), who, what};
        return story.lastCall_;
      }()) {}

Story::Running::~Running() {
  const std::lock_guard lock(story_.lock_);
  story_.running_.erase(number_);
}

void Story::watch() {
  // A machine that stands still is not the kit's fault: time counts only while this thread gets some.
  milliseconds lost{0};
  for (auto last = Clock::now();;) {
    std::this_thread::sleep_for(kWatchInterval);
    const auto now = Clock::now();
    lost += std::max(milliseconds(0), std::chrono::duration_cast<milliseconds>(now - last) - 2 * kWatchInterval);
    last = now;

    std::unique_lock lock(lock_);
    if (isOver_) return;
    if (running_.empty()) {
      lost = milliseconds(0);
      continue;
    }
    const Started oldest = running_.begin()->second;
    if (now - oldest.at < kLongestCall * crowd() + lost) continue;
    lock.unlock();
    fault(oldest.who, oldest.what + " takes too long");
  }
}

}  // namespace wyltest
