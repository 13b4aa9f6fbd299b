#ifndef TESTS_STORM_STORY_H_
#define TESTS_STORM_STORY_H_

#include <chrono>
#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <thread>

namespace wyltest {

/// What has happened in a storm, and whether it was as it must be. For all threads.
class Story {
 public:
  /// No call of the kit may take longer, on a machine that has time.
  static constexpr std::chrono::seconds kLongestCall{2};

  /// The seed is told with a fault, so that the storm can be repeated.
  explicit Story(uint64_t seed);
  ~Story();

  void tell(const std::string& who, const std::string& what);

  std::string text() const {
    const std::lock_guard lock(lock_);
    return lines_;
  }

  /// Tells the end of the story, and ends the process.
  [[noreturn]] void fault(const std::string& who, const std::string& what);

  /// Runs a call of the kit, which has to return in time.
  template <typename Call>
  auto call(const std::string& who, const std::string& what, const Call& call) {
    const Running running(*this, who, what);
    return call();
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
    Clock::time_point at;
    std::string who, what;
  };

  void watch();

  const uint64_t seed_;
  const Clock::time_point start_ = Clock::now();

  mutable std::mutex lock_;
  std::string lines_;
  uint64_t lastCall_ = 0;
  std::map<uint64_t, Started> running_;  // By number.
  bool isOver_ = false;
  std::thread watcher_;
};

}  // namespace wyltest

#endif  // TESTS_STORM_STORY_H_
