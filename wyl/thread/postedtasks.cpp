#include "wyl/thread/postedtasks.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <vector>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"

namespace rtcimp {

/// The timers that wait. A thread's queue holds only their numbers, which mean nothing once they are cancelled.
class PostedTasks::Timers {
 public:
  uint64_t add(int id, Timer timer) {
    webrtc::MutexLock lock(&lock_);
    entries_.push_back({++lastNumber_, id, std::move(timer)});
    return lastNumber_;
  }

  void fire(uint64_t number) {
    for (Entry& entry : take([number](const Entry& entry) { return entry.number == number; })) std::move(entry.timer)();
  }

  void cancel(int id) {
    take([id](const Entry& entry) { return entry.id == id; });
  }

  void cancelAll() {
    take([](const Entry&) { return true; });
  }

 private:
  struct Entry {
    uint64_t number;
    int id;
    Timer timer;
  };

  /// Gives them back, so that they are freed without the lock: what a timer carries may post or cancel when it goes.
  template <typename Condition>
  std::vector<Entry> take(Condition isMeant) {
    std::vector<Entry> taken;
    webrtc::MutexLock lock(&lock_);
    const auto first = std::partition(entries_.begin(), entries_.end(), std::not_fn(isMeant));
    std::move(first, entries_.end(), std::back_inserter(taken));
    entries_.erase(first, entries_.end());
    return taken;
  }

  webrtc::Mutex lock_;
  uint64_t lastNumber_ RTC_GUARDED_BY(lock_) = 0;
  std::vector<Entry> entries_ RTC_GUARDED_BY(lock_);
};

PostedTasks::PostedTasks(AtEnd atEnd)
    : atEnd_(atEnd), gate_(std::make_shared<Gate>()), timers_(std::make_shared<Timers>()) {}

PostedTasks::~PostedTasks() {
  cancelAll();
  if (atEnd_ == AtEnd::waitForRunning && !isFork()) gate_->waitForOthers();
}

void PostedTasks::postDelayed(int id, rtc::Thread* thread, webrtc::TimeDelta delay, Timer timer) {
  if (!isUsable(thread)) return;
  const uint64_t number = timers_->add(id, std::move(timer));
  thread->PostDelayedTask(guarded([timers = timers_, number] { timers->fire(number); }), delay);
}

void PostedTasks::cancel(int id) { timers_->cancel(id); }

void PostedTasks::cancelAll() {
  gate_->close();
  timers_->cancelAll();
}

}  // namespace rtcimp
