#ifndef TESTS_SERVICE_NET_EVENTLOOP_H_
#define TESTS_SERVICE_NET_EVENTLOOP_H_

#include <chrono>
#include <functional>
#include <map>
#include <thread>
#include <vector>

#include "rtc_base/synchronization/mutex.h"
#include "tests/service/net/descriptor.h"

namespace wyltest {

/// The one thread of a service, which waits for sockets and for the time.
class EventLoop {
 public:
  using Task = std::function<void()>;
  using Clock = std::chrono::steady_clock;

  EventLoop();
  ~EventLoop();

  void start();
  /// What is still planned never happens.
  void stop();

  /// Runs the task on the loop's thread and returns when it is done, or throws what the task threw. Before `start` and
  /// after `stop` the caller's thread takes that part.
  void run(const Task& task);
  /// How long its thread has worked so far. Other programs do not count.
  std::chrono::nanoseconds processorTime();

  // The following are for the loop's thread.

  /// Calls `ready` when the socket can be read or written again: it has to do both until the socket would block.
  void watch(const Descriptor& socket, Task ready);
  void unwatch(const Descriptor& socket);

  void after(Clock::duration delay, Task task) { at(Clock::now() + delay, std::move(task)); }
  /// What is due at the same time is done in the order of these calls.
  void at(Clock::time_point time, Task task) { timers_.emplace(time, std::move(task)); }

 private:
  void work();
  int millisecondsToNextTimer() const;
  void runPosted();
  void runTimers();

  const Descriptor epoll_;
  const Descriptor wakeUp_;
  std::map<int, Task> watched_;
  std::multimap<Clock::time_point, Task> timers_;
  bool stopped_ = false;

  webrtc::Mutex lock_;
  std::vector<Task> posted_ RTC_GUARDED_BY(lock_);

  std::thread thread_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_NET_EVENTLOOP_H_
