#ifndef TESTS_SUPPORT_ARRIVALS_H_
#define TESTS_SUPPORT_ARRIVALS_H_

#include <chrono>
#include <deque>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "rtc_base/event.h"
#include "rtc_base/synchronization/mutex.h"
#include "tests/support/patience.h"

namespace wyltest {

/// What arrived somewhere, for the tests to see. A long life forgets the oldest.
template <typename Item>
class Arrivals {
 public:
  void add(Item item) {
    webrtc::MutexLock lock(&lock_);
    entries_.push_back({std::move(item), /*taken=*/false});
    if (entries_.size() > kMost) entries_.pop_front();
    for (const auto& waiting : waiting_) waiting->Set();
    waiting_.clear();
  }

  /// The oldest that is `wanted` and was not taken before. Throws when none comes; `name` is for the message.
  template <typename Wanted>
  Item next(const Wanted& wanted, const std::string& name) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(kPatience.seconds());
    while (true) {
      const auto more = std::make_shared<rtc::Event>();
      if (auto item = take(wanted, more)) return *std::move(item);
      const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(end - std::chrono::steady_clock::now());
      if (left.count() <= 0 || !more->Wait(webrtc::TimeDelta::Millis(left.count()))) {
        throw std::runtime_error("no " + name + " arrived");
      }
    }
  }

  template <typename Wanted>
  std::vector<Item> all(const Wanted& wanted) const {
    webrtc::MutexLock lock(&lock_);
    std::vector<Item> found;
    for (const Entry& entry : entries_) {
      if (wanted(entry.item)) found.push_back(entry.item);
    }
    return found;
  }

  /// What is here counts as taken.
  void takeAll() {
    webrtc::MutexLock lock(&lock_);
    for (Entry& entry : entries_) entry.taken = true;
  }

 private:
  static constexpr size_t kMost = 10000;

  struct Entry {
    Item item;
    bool taken;
  };

  /// Without one, `more` is set at the next arrival.
  template <typename Wanted>
  std::optional<Item> take(const Wanted& wanted, const std::shared_ptr<rtc::Event>& more) {
    webrtc::MutexLock lock(&lock_);
    for (Entry& entry : entries_) {
      if (entry.taken || !wanted(entry.item)) continue;
      entry.taken = true;
      return entry.item;
    }
    waiting_.push_back(more);
    return std::nullopt;
  }

  mutable webrtc::Mutex lock_;
  std::deque<Entry> entries_ RTC_GUARDED_BY(lock_);
  std::vector<std::shared_ptr<rtc::Event>> waiting_ RTC_GUARDED_BY(lock_);
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_ARRIVALS_H_
