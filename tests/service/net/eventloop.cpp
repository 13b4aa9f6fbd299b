/*
 * Runs one thread over an epoll set, a queue of tasks from other threads and a map of timers in
 * order of time. Each round of `work` waits for a socket or the first timer, calls the handlers
 * and then what is due. Other threads come in through `run`, which queues under `lock_` and wakes
 * the wait by an eventfd that is watched like a socket.
 */
#include "tests/service/net/eventloop.h"

#include <sys/epoll.h>
#include <sys/eventfd.h>

#include <algorithm>
#include <array>
#include <ctime>
#include <future>
#include <memory>

namespace wyltest {

EventLoop::EventLoop() : epoll_(epoll_create1(EPOLL_CLOEXEC)), wakeUp_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
  watch(wakeUp_, [this] { runPosted(); });
}

EventLoop::~EventLoop() { stop(); }

void EventLoop::start() {
  // Held until `thread_` is assigned, since `run` compares the thread's own id with it.
  webrtc::MutexLock lock(&lock_);
  thread_ = std::thread([this] {
    { webrtc::MutexLock lock(&lock_); }  // Not before `thread_` is set.
    work();
  });
}

void EventLoop::stop() {
  if (!thread_.joinable()) return;
  // Set by a task, so a waiting loop wakes up. It still finishes the events and due timers of that
  // round.
  run([this] { stopped_ = true; });
  thread_.join();
}

void EventLoop::run(const Task& task) {
  // The loop's thread would wait for itself forever if it queued the task.
  if (!thread_.joinable() || std::this_thread::get_id() == thread_.get_id()) return task();

  // Shared, because a `std::function` must be copyable and a packaged task is not.
  const auto job = std::make_shared<std::packaged_task<void()>>(task);
  std::future<void> done = job->get_future();
  {
    webrtc::MutexLock lock(&lock_);
    posted_.push_back([job] { (*job)(); });
  }
  eventfd_write(wakeUp_.get(), 1);
  done.get();
}

std::chrono::nanoseconds EventLoop::processorTime() {
  timespec time{};
  run([&] { clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time); });
  return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

void EventLoop::watch(const Descriptor& socket, Task ready) {
  watched_[socket.get()] = std::move(ready);
  // One registration serves both directions. As only changes are reported, a socket that stays
  // writable does not keep the loop awake.
  epoll_event event = {.events = EPOLLIN | EPOLLOUT | EPOLLET, .data = {.fd = socket.get()}};
  epoll_ctl(epoll_.get(), EPOLL_CTL_ADD, socket.get(), &event);
}

void EventLoop::unwatch(const Descriptor& socket) {
  // Needs the socket still open, as its number is the key here and in `watched_`.
  epoll_ctl(epoll_.get(), EPOLL_CTL_DEL, socket.get(), nullptr);
  watched_.erase(socket.get());
}

void EventLoop::work() {
  std::array<epoll_event, 256> events;
  while (!stopped_) {
    const int count = epoll_wait(epoll_.get(), events.data(), events.size(), millisecondsToNextTimer());
    for (int i = 0; i < count; ++i) {
      const auto found = watched_.find(events[i].data.fd);
      if (found == watched_.end()) continue;  // Closed by one of the events before.
      const Task ready = found->second;       // A copy, as it may end its own watch.
      ready();
    }
    runTimers();
  }
}

int EventLoop::millisecondsToNextTimer() const {
  if (timers_.empty()) return -1;
  // Rounded up: with 0.3 ms left it waits 1 ms, where 0 would spin until the time has come.
  const auto left = std::chrono::ceil<std::chrono::milliseconds>(timers_.begin()->first - Clock::now());
  return std::max<int>(0, left.count());
}

void EventLoop::runPosted() {
  eventfd_t count;
  eventfd_read(wakeUp_.get(), &count);
  std::vector<Task> tasks;
  {
    webrtc::MutexLock lock(&lock_);
    tasks.swap(posted_);
  }
  // Without the lock, so that other threads can queue more meanwhile.
  for (const Task& task : tasks) task();
}

void EventLoop::runTimers() {
  const auto now = Clock::now();  // What they put off, for as short as it may be, lets others go first.
  while (!timers_.empty() && timers_.begin()->first <= now) {
    const auto due = timers_.extract(timers_.begin());
    due.mapped()();
  }
}

}  // namespace wyltest
