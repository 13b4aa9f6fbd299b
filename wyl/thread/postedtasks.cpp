#include "wyl/thread/postedtasks.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "rtc_base/event.h"
#include "rtc_base/platform_thread_types.h"
#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"

namespace rtcimp {

/// The tasks stay here until they start; a thread's queue holds only their numbers, which mean nothing once cancelled.
struct PostedTasks::Book {
  struct Entry {
    std::optional<int> id;
    Task task;
  };

  webrtc::Mutex lock;
  uint64_t lastNumber RTC_GUARDED_BY(lock) = 0;
  std::unordered_map<uint64_t, Entry> waiting RTC_GUARDED_BY(lock);
  std::vector<rtc::PlatformThreadId> running RTC_GUARDED_BY(lock);
  rtc::Event* someEnded RTC_GUARDED_BY(lock) = nullptr;

  uint64_t enter(std::optional<int> id, Task task);
  void run(uint64_t number);
  void cancel(std::optional<int> id);
  void waitForOthers();
};

uint64_t PostedTasks::Book::enter(std::optional<int> id, Task task) {
  webrtc::MutexLock guard(&lock);
  waiting.emplace(++lastNumber, Entry{id, std::move(task)});
  return lastNumber;
}

void PostedTasks::Book::run(uint64_t number) {
  Task task;
  {
    webrtc::MutexLock guard(&lock);
    const auto entry = waiting.find(number);
    if (entry == waiting.end()) return;
    task = std::move(entry->second.task);
    waiting.erase(entry);
    running.push_back(rtc::CurrentThreadId());
  }
  std::move(task)();
  task = nullptr;  // What it carried is gone before anybody stops waiting.

  webrtc::MutexLock guard(&lock);
  running.erase(std::find(running.begin(), running.end(), rtc::CurrentThreadId()));
  if (someEnded) someEnded->Set();
}

void PostedTasks::Book::cancel(std::optional<int> id) {
  std::vector<Task> cancelled;  // Freed without the lock: what a task carries may post or cancel when it goes.
  webrtc::MutexLock guard(&lock);
  for (auto entry = waiting.begin(); entry != waiting.end();) {
    if (id && entry->second.id != id) {
      ++entry;
      continue;
    }
    cancelled.push_back(std::move(entry->second.task));
    entry = waiting.erase(entry);
  }
}

void PostedTasks::Book::waitForOthers() {
  const auto runsElsewhere = [self = rtc::CurrentThreadId()](rtc::PlatformThreadId thread) { return thread != self; };
  rtc::Event ended;
  while (true) {
    {
      webrtc::MutexLock guard(&lock);
      const bool done = std::none_of(running.begin(), running.end(), runsElsewhere);
      someEnded = done ? nullptr : &ended;
      if (done) return;
    }
    ended.Wait(rtc::Event::kForever);
  }
}

PostedTasks::PostedTasks(AtEnd atEnd) : atEnd_(atEnd), book_(std::make_shared<Book>()) {}

PostedTasks::~PostedTasks() {
  cancelAll();
  if (atEnd_ == AtEnd::waitForRunning) book_->waitForOthers();
}

void PostedTasks::post(rtc::Thread* thread, Task task) {
  thread->PostTask([book = book_, number = book_->enter({}, std::move(task))] { book->run(number); });
}

void PostedTasks::postDelayed(rtc::Thread* thread, webrtc::TimeDelta delay, Task task) {
  thread->PostDelayedTask([book = book_, number = book_->enter({}, std::move(task))] { book->run(number); }, delay);
}

void PostedTasks::post(int id, rtc::Thread* thread, Task task) {
  thread->PostTask([book = book_, number = book_->enter(id, std::move(task))] { book->run(number); });
}

void PostedTasks::postDelayed(int id, rtc::Thread* thread, webrtc::TimeDelta delay, Task task) {
  thread->PostDelayedTask([book = book_, number = book_->enter(id, std::move(task))] { book->run(number); }, delay);
}

void PostedTasks::cancel(int id) { book_->cancel(id); }

void PostedTasks::cancelAll() { book_->cancel({}); }

}  // namespace rtcimp
