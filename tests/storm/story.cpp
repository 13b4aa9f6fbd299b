#include "tests/storm/story.h"

#include <malloc.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <utility>

namespace wyltest {
namespace {

using std::chrono::milliseconds;

constexpr size_t kMostText = 40'000;
constexpr milliseconds kWatchInterval{50};

/// No call of the kit may take longer, on a machine that has time.
constexpr milliseconds kLongestCall{1000};

/// Far above what is usual, and the 512 MB that one participant may let wait for each slow application.
constexpr long kMostMegabytes = 2000;
/// Between two looks. It takes floods seconds to fill that much.
constexpr long kMostAtOnce = 500;

constexpr std::chrono::minutes kLongestStorm{15}, kLongestTrial{2};

/// How long the threads of a process and of those that it has started have waited for a processor, all together.
std::chrono::nanoseconds waited(const std::string& process) {
  const std::string threads = "/proc/" + process + "/task";
  std::chrono::nanoseconds sum(0);
  std::error_code gone;
  for (const auto& thread : std::filesystem::directory_iterator(threads, gone)) {
    std::chrono::nanoseconds::rep ran = 0, itself = 0;
    std::ifstream(thread.path() / "schedstat") >> ran >> itself;
    sum += std::chrono::nanoseconds(itself);
  }
  std::ifstream children(threads + "/" + process + "/children");
  for (std::string child; children >> child;) sum += waited(child);
  return sum;
}

std::chrono::nanoseconds waited() {
  const char* const display = getenv(Story::kDisplay);
  return waited(std::to_string(getpid())) + (display ? waited(display) : std::chrono::nanoseconds(0));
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
  auto waitedBefore = waited();
  long taken = megabytes();
  for (auto last = Clock::now();;) {
    std::this_thread::sleep_for(kWatchInterval);
    const auto now = Clock::now();
    const auto waitedNow = waited();  // Less than before when a thread has ended.
    const auto lost = std::max(std::chrono::duration_cast<milliseconds>(waitedNow - waitedBefore), milliseconds(0));
    const auto passed = std::min(std::chrono::duration_cast<milliseconds>(now - last), 2 * kWatchInterval);
    time_ = time() + std::max(passed - lost, milliseconds(0));
    awake_ = awake_.load() + passed;
    const bool isPrompt = now - last < 2 * kWatchInterval;
    last = now;
    waitedBefore = waitedNow;
    const long before = std::exchange(taken, megabytes());
    if (taken > kMostMegabytes || (isPrompt && taken > before + kMostAtOnce)) {
      fault("nobody fills the memory of others", std::to_string(taken) + " MB after " + std::to_string(before));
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
