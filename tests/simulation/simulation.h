/*
 * Runs timed tasks in order on a clock that jumps from one task to the next, so simulated minutes
 * need no waiting. Links build on it: they turn the delay of each packet into a task that delivers
 * it. Objects that tasks refer to must live for as long as run() may still be called.
 */
#ifndef TESTS_SIMULATION_SIMULATION_H_
#define TESTS_SIMULATION_SIMULATION_H_

#include <functional>
#include <map>
#include <utility>

#include "api/units/time_delta.h"
#include "api/units/timestamp.h"
#include "rtc_base/time_utils.h"
#include "tests/support/link.h"

namespace wyltest {

/// Time that passes as fast as everything in it is done. While this lives, it is the media engine's time, too.
class Simulation : private rtc::ClockInterface {
 public:
  Simulation() : clock_(rtc::SetClockForTesting(this)) {}
  ~Simulation() override { rtc::SetClockForTesting(clock_); }
  Simulation(const Simulation&) = delete;
  Simulation& operator=(const Simulation&) = delete;

  webrtc::Timestamp now() const { return now_; }
  // Tasks due at the same time run in the order they were added. A negative time would turn the
  // clock back.
  void after(webrtc::TimeDelta time, std::function<void()> task) { tasks_.emplace(now_ + time, std::move(task)); }
  // Repeats without an end, first after one interval. An interval of zero would keep run() from
  // ever returning.
  void every(webrtc::TimeDelta time, const std::function<void()>& task) {
    after(time, [=, this] {
      task();
      every(time, task);
    });
  }
  void run(webrtc::TimeDelta time) {
    const webrtc::Timestamp end = now_ + time;
    while (!tasks_.empty() && tasks_.begin()->first <= end) {
      // Taken out before it runs, since the task may add others. What it adds up to the end,
      // inclusive, still runs in this call.
      auto task = tasks_.extract(tasks_.begin());
      now_ = task.key();
      task.mapped()();
    }
    now_ = end;
  }

 private:
  int64_t TimeNanos() const override { return now_.us() * rtc::kNumNanosecsPerMicrosec; }

  rtc::ClockInterface* const clock_;
  webrtc::Timestamp now_ = webrtc::Timestamp::Seconds(1000);
  std::multimap<webrtc::Timestamp, std::function<void()>> tasks_;
};

/// One direction of a link in it. Whoever gets the same one shares it.
class SimulatedLink {
 public:
  SimulatedLink(Simulation& simulation, const LinkQuality& quality) : simulation_(simulation), link_(quality) {}

  void change(const LinkQuality& quality) { link_.change(quality); }
  void carry(webrtc::DataSize size, std::function<void()> arrive) {
    const auto time = link_.carry(size.bytes(), Link::Time(simulation_.now().us()));
    // Without a time the packet is lost, and `arrive` is never called.
    if (time) simulation_.after(webrtc::TimeDelta::Micros(time->count()), std::move(arrive));
  }

 private:
  Simulation& simulation_;
  Link link_;
};

}  // namespace wyltest

#endif  // TESTS_SIMULATION_SIMULATION_H_
