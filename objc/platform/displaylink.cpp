#include "objc/platform/displaylink.h"

#include <pthread.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdlib>
#include <latch>
#include <mutex>
#include <shared_mutex>
#include <utility>

namespace {

/// When the process exits, the graphics libraries take apart what each has set up on its first use. Nobody may draw any
/// more by then. Never destroyed.
struct Drawing {
  static Drawing& ofAll() {
    static auto* const drawing = new Drawing;
    return *drawing;
  }

  void end() {
    if (getpid() != process) return;  // A fork has none of the threads.
    // When the X server goes, each thread that talks to it exits. Two at once would take things apart under each other.
    pid_t first = 0;
    if (!exiting.compare_exchange_strong(first, gettid()) && first != gettid()) std::latch(1).wait();
    // A call that takes longer may wait for something that the exiting thread holds.
    if (calls.try_lock_for(std::chrono::seconds(5))) calls.unlock();
  }

  const pid_t process = getpid();
  std::shared_timed_mutex calls;  // Shared by those that are running.
  std::atomic<pid_t> exiting{0};  // The thread that does, or 0.
};

/// An exit destroys what belongs to its thread ahead of everything else.
struct ExitWatch {
  ~ExitWatch() {
    if (isInCall) Drawing::ofAll().calls.unlock_shared();
    if (isInCall || gettid() == getpid()) Drawing::ofAll().end();
  }

  bool isInCall = false;
};

thread_local ExitWatch exitWatch;

/// For an exit on any other thread: runs ahead of the end of whatever is in use until now.
void watchOtherThreads() {
  std::atexit([] { Drawing::ofAll().end(); });
}

}  // namespace

struct CVDisplayLink::State {
  /// False when the link was stopped before that.
  bool waitUntil(std::chrono::steady_clock::time_point time) {
    std::unique_lock lock(mutex);
    return !stopped.wait_until(lock, time, [this] { return isStopped; });
  }

  void stop() {
    const std::lock_guard lock(mutex);
    isStopped = true;
    stopped.notify_one();
  }

  const std::function<void()> output;
  std::mutex mutex;
  std::condition_variable stopped;
  bool isStopped = false;
};

CVDisplayLink::CVDisplayLink(std::function<void()> output)
    : state_(new State{.output = std::move(output)}), thread_([state = state_] {
        using Clock = std::chrono::steady_clock;
        constexpr std::chrono::microseconds interval(1'000'000 / 60);
        pthread_setname_np(pthread_self(), "display link");
        bool isFirst = true;
        for (auto next = Clock::now(); state->waitUntil(next); next = std::max(next + interval, Clock::now())) {
          const std::shared_lock call(Drawing::ofAll().calls);
          if (Drawing::ofAll().exiting != 0) continue;
          exitWatch.isInCall = true;
          state->output();
          exitWatch.isInCall = false;
          if (std::exchange(isFirst, false)) watchOtherThreads();
        }
      }) {
  exitWatch.isInCall = false;  // Begins to watch this thread, which is the main thread as a rule.
}

CVDisplayLink::~CVDisplayLink() {
  state_->stop();
  if (thread_.get_id() == std::this_thread::get_id() || Drawing::ofAll().exiting != 0) {
    thread_.detach();
  } else {
    thread_.join();
  }
}
