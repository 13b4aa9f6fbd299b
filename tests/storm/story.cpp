#include "tests/storm/story.h"

#include <malloc.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>

namespace wyltest {
namespace {

using std::chrono::milliseconds;

constexpr size_t kMostText = 40'000;
constexpr milliseconds kWatchInterval{50};

/// No call of the kit may take longer, on a machine that has time.
constexpr milliseconds kLongestCall{1000};

/// Far above what is usual, and the 512 MB that one participant may let wait for each slow application.
constexpr long kMostMegabytes = 2000;

constexpr std::chrono::minutes kLongestStorm{15}, kLongestTrial{2};

/// How long the threads of this process have waited for a processor, all together.
milliseconds waited() {
  std::chrono::nanoseconds::rep sum = 0;
  for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
    std::chrono::nanoseconds::rep ran = 0, waited = 0;
    std::ifstream(thread.path() / "schedstat") >> ran >> waited;
    sum += waited;
  }
  return std::chrono::duration_cast<milliseconds>(std::chrono::nanoseconds(sum));
}

/// What this process has allocated, used or not. What the address sanitizer counts is gigabytes too much while a thread
/// ends: with it, what was used at most.
long megabytes() {
#if __has_feature(address_sanitizer)
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  constexpr long kForTheSanitizer = 500;
  return (usage.ru_maxrss >> 10) - kForTheSanitizer;
#else
  const struct mallinfo2 heap = mallinfo2();
  return static_cast<long>((heap.uordblks + heap.hblkhd) >> 20);
#endif
}

}  // namespace

Story::Story(bool isHasty) : isHasty_(isHasty), watcher_([this] { watch(); }) {}

Story::~Story() {
  {
    const std::lock_guard lock(lock_);
    isOver_ = true;
  }
  watcher_.join();
}

void Story::tell(const std::string& who, const std::string& what) {
  const auto time = std::chrono::duration_cast<milliseconds>(Clock::now() - start_);
  const std::string said = who + ": " + what + "\n", line = std::to_string(time.count()) + " " + said;
  const std::lock_guard lock(lock_);
  if (lines_.ends_with(" " + said)) return;  // Whoever waits asks again and again.
  if (isTold_) std::cerr << line;
  lines_ += line;
  if (lines_.size() > 2 * kMostText) lines_.erase(0, lines_.find('\n', kMostText) + 1);
}

void Story::fault(const std::string& promise, const std::string& how) {
  const std::lock_guard lock(lock_);
  std::cerr << lines_ << "\nbroken promise: " << promise << " (" << how << ")" << std::endl;
  _exit(EXIT_FAILURE);  // The kit is in the middle of something.
}

Story::Running::Running(Story& story, const std::string& who, const std::string& what)
    : story_(story), number_([&] {
        const std::lock_guard lock(story.lock_);
        story.running_[++story.lastCall_] = {story.time(), who + ": " + what};
        return story.lastCall_;
      }()) {}

Story::Running::~Running() {
  const std::lock_guard lock(story_.lock_);
  story_.running_.erase(number_);
}

void Story::watch() {
  milliseconds waitedBefore = waited();
  for (auto last = Clock::now();;) {
    std::this_thread::sleep_for(kWatchInterval);
    const auto now = Clock::now();
    const milliseconds waitedNow = waited();  // Less than before when a thread has ended.
    const milliseconds lost = std::max(waitedNow - waitedBefore, milliseconds(0));
    const auto passed = std::min(std::chrono::duration_cast<milliseconds>(now - last), 2 * kWatchInterval);
    time_ = time() + std::max(passed - lost, milliseconds(0));
    awake_ = awake_.load() + passed;
    last = now;
    waitedBefore = waitedNow;
    if (megabytes() > kMostMegabytes) {
      fault("nobody fills the memory of others", std::to_string(megabytes()) + " MB");
    }

    std::unique_lock lock(lock_);
    if (isOver_) return;
    const Started oldest = running_.empty() ? Started{time(), "nobody waits"} : running_.begin()->second;
    lock.unlock();
    if (time() > oldest.at + kLongestCall) fault("every call returns within a second", oldest.what);
    if (awake_.load() > (isHasty_ ? kLongestTrial : kLongestStorm)) fault("a storm ends", oldest.what);
  }
}

}  // namespace wyltest
