#ifndef TESTS_SIMULATION_DOWNLOAD_H_
#define TESTS_SIMULATION_DOWNLOAD_H_

#include <algorithm>
#include <cstdint>
#include <set>

#include "tests/simulation/simulation.h"

namespace wyltest {

/// Somebody who fetches a large file over a link, with TCP.
class Download {
 public:
  Download(Simulation& simulation, SimulatedLink& link, SimulatedLink& back)
      : simulation_(simulation), link_(link), back_(back) {
    send();
    simulation.every(webrtc::TimeDelta::Millis(100), [this] { beginAgainWhenSilent(); });
  }

 private:
  void send() {
    for (; static_cast<double>(underWay_.size()) < window_; ++next_) {
      underWay_.insert(next_);
      link_.carry(webrtc::DataSize::Bytes(1472), [this, number = next_] {
        back_.carry(webrtc::DataSize::Bytes(40), [=, this] { onReceipt(number); });
      });
    }
  }
  void onReceipt(int64_t number) {
    heardAt_ = simulation_.now();
    if (underWay_.erase(number) == 0) return;
    window_ += window_ < threshold_ ? 1 : 1 / window_;
    const auto end = underWay_.lower_bound(number - 2);  // What was sent so long before it is lost.
    if (end != underWay_.begin() && *underWay_.begin() >= gaveWayAt_) {
      threshold_ = window_ = std::max(window_ / 2, 2.);
      gaveWayAt_ = next_;
    }
    underWay_.erase(underWay_.begin(), end);
    send();
  }
  void beginAgainWhenSilent() {
    if (simulation_.now() - heardAt_ < webrtc::TimeDelta::Seconds(1)) return;
    heardAt_ = simulation_.now();
    threshold_ = std::max(window_ / 2, 2.);
    window_ = 1;
    underWay_.clear();
    send();
  }

  Simulation& simulation_;
  SimulatedLink &link_, &back_;
  std::set<int64_t> underWay_;
  int64_t next_ = 0, gaveWayAt_ = 0;
  double window_ = 10, threshold_ = 1e9;  // In packets.
  webrtc::Timestamp heardAt_ = simulation_.now();
};

}  // namespace wyltest

#endif  // TESTS_SIMULATION_DOWNLOAD_H_
