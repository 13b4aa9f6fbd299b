#ifndef TESTS_STORM_STORY_H_
#define TESTS_STORM_STORY_H_

#include <atomic>
#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <map>
#include <mutex>
#include <string>
#include <thread>

namespace wyltest {

/// What has happened in a storm, and the end of it when a promise is broken. For all threads.
class Story {
 public:
  /// In the environment: the process behind the display, if another one than this has started it.
  static constexpr char kDisplay[] = "STORM_DISPLAY_PROCESS";

  /// Who is hasty waits for a promise only a part of the time.
  explicit Story(bool isHasty);
  ~Story();

  void tell(const std::string& who, const std::string& what);
  /// Ends the process, with the story and one line that says which promise is broken. `promise` is the same whenever
  /// that happens, `how` need not be.
  [[noreturn]] void fault(const std::string& promise, const std::string& how);

  /// How much time the machine has given to this process, and those that work for it, since the beginning: while others
  /// have it, or all stands still, nobody can be blamed.
  std::chrono::milliseconds time() const { return time_.load(); }

  /// Runs a call of the kit, which has to return in time.
  template <typename Call>
  auto call(const std::string& who, const std::string& what, const Call& call) {
    const Running running(*this, who, what);
    return call();
  }

  /// Asks until the answer is empty; otherwise it says how the promise is broken.
  template <typename Question>
  void hold(const std::string& promise, std::chrono::milliseconds patience, const Question& question) {
    if (isHasty_) patience /= 6;
    const auto end = time() + patience;
    const auto latest = awake_.load() + 4 * patience;  // Where others always want the machine, `time` stands still.
    std::string before;
    for (std::string how; !(how = question()).empty(); before = how) {
      if (time() > end || awake_.load() > latest) fault(promise, how);
      if (how != before) tell("waiting", how);
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
  }

 private:
  using Clock = std::chrono::steady_clock;

  class Running {
   public:
    Running(Story& story, const std::string& who, const std::string& what);
    ~Running();

   private:
    Story& story_;
    const uint64_t number_;
  };

  struct Started {
    std::chrono::milliseconds at;
    std::string what;
  };

  void watch();

  const bool isHasty_;
  const bool isTold_ = getenv("STORM_STORY") != nullptr;  // At once, not only with a fault.
  const Clock::time_point start_ = Clock::now();
  std::atomic<std::chrono::milliseconds> time_{std::chrono::milliseconds(0)};
  std::atomic<std::chrono::milliseconds> awake_{std::chrono::milliseconds(0)};  // Only without what stood still.

  mutable std::mutex lock_;
  std::string lines_;
  uint64_t lastCall_ = 0;
  std::map<uint64_t, Started> running_;  // By number.
  bool isOver_ = false;
  std::thread watcher_;
};

}  // namespace wyltest

#endif  // TESTS_STORM_STORY_H_
