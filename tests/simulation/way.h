#ifndef TESTS_SIMULATION_WAY_H_
#define TESTS_SIMULATION_WAY_H_

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "tests/simulation/packet.h"
#include "tests/simulation/simulation.h"

namespace wyltest {

/// The far end of a link, which tells the near one what has arrived, and asks for what has not.
class Way {
 public:
  /// What is said of a packet: its transport number, and when it came, by the clock there.
  using Report = std::vector<std::pair<int64_t, std::optional<webrtc::Timestamp>>>;
  /// Who sends.
  class NearEnd {
   public:
    virtual void onReport(const Report& report) = 0;
    virtual void onMissing(const std::vector<int64_t>& pictureNumbers) = 0;

   protected:
    ~NearEnd() = default;
  };

  /// `arrive` is called once for each packet of a voice or picture, also when parity brought it back. A clock that runs
  /// ahead gains `drift` of all time.
  Way(Simulation& simulation, SimulatedLink& link, SimulatedLink& back, NearEnd& nearEnd,
      std::function<void(const Packet&)> arrive, double drift = 0)
      : simulation_(simulation),
        link_(link),
        back_(back),
        nearEnd_(nearEnd),
        arrive_(std::move(arrive)),
        drift_(drift) {
    simulation.every(webrtc::TimeDelta::Millis(50), [this] { report(); });
    simulation.every(webrtc::TimeDelta::Millis(20), [this] { ask(); });
  }

  void send(const Packet& packet, int64_t transportNumber) {
    link_.carry(packet.size, [=, this] { take(packet, transportNumber); });
  }

 private:
  struct Picture {
    Packet any;
    std::set<int> arrived;
  };

  void take(const Packet& packet, int64_t transportNumber) {
    const webrtc::TimeDelta time = simulation_.now() - webrtc::Timestamp::Zero();
    arrivals_.emplace(transportNumber, webrtc::Timestamp::Millis((time * (1 + drift_)).ms()));  // Nobody tells more.
    unreported_ = std::min(unreported_, transportNumber);
    if (packet.kind == Packet::voice) arrive_(packet);
    hasParity_ |= packet.kind == Packet::parity;
    if (packet.kind == Packet::voice || packet.kind == Packet::padding) return;
    constexpr int kRemembered = 2000;
    pictures_.erase(pictures_.begin(), pictures_.lower_bound(packet.first - kRemembered));
    Picture& picture = pictures_[packet.first];
    const bool isWhole = std::ssize(picture.arrived) >= packet.parts;
    if (isWhole || !picture.arrived.insert(packet.part).second) return;
    picture.any = packet;
    miss(packet.first + std::min(packet.part, packet.parts - 1));
    if (packet.kind == Packet::picture) handOn(packet);
    if (std::ssize(picture.arrived) != packet.parts) return;
    Packet rebuilt = packet;
    rebuilt.kind = Packet::picture;
    for (rebuilt.part = 0; rebuilt.part < packet.parts; ++rebuilt.part) {
      if (!picture.arrived.contains(rebuilt.part)) handOn(rebuilt);
    }
  }
  void handOn(const Packet& packet) {
    missing_.erase(packet.number());
    arrive_(packet);
  }
  /// All that should have come before this one.
  void miss(int64_t number) {
    for (; highest_ < number; ++highest_) missing_.emplace(highest_ + 1, simulation_.now());
  }

  void report() {
    if (arrivals_.empty() || arrivals_.rbegin()->first < unreported_) return;
    Report report;
    const int64_t end = arrivals_.rbegin()->first + 1;
    for (int64_t number = std::exchange(unreported_, end); number < end; ++number) {
      const auto arrival = arrivals_.find(number);
      report.emplace_back(number, arrival == arrivals_.end() ? std::nullopt : std::optional(arrival->second));
    }
    constexpr int kMostOvertaking = 200;
    arrivals_.erase(arrivals_.begin(), arrivals_.lower_bound(end - kMostOvertaking));
    back_.carry(webrtc::DataSize::Bytes(60 + report.size()), [=, this] { nearEnd_.onReport(report); });
  }
  void ask() {
    constexpr auto kOfUse = webrtc::TimeDelta::Seconds(1);
    std::vector<int64_t> numbers;
    std::erase_if(missing_, [&](const auto& entry) { return simulation_.now() - entry.second > kOfUse; });
    for (const auto& [number, since] : missing_) numbers.push_back(number);
    if (numbers.empty()) return;
    for (int times = hasParity_ ? 2 : 1; times > 0; --times) {
      back_.carry(webrtc::DataSize::Bytes(60), [=, this] { nearEnd_.onMissing(numbers); });
    }
  }

  Simulation& simulation_;
  SimulatedLink &link_, &back_;
  NearEnd& nearEnd_;
  const std::function<void(const Packet&)> arrive_;
  const double drift_;
  std::map<int64_t, webrtc::Timestamp> arrivals_;  // By transport number.
  int64_t unreported_ = 1;
  std::map<int64_t, Picture> pictures_;  // By the number of the first packet.
  int64_t highest_ = 0;                  // Of pictures' packets, as in `missing_`.
  std::map<int64_t, webrtc::Timestamp> missing_;
  bool hasParity_ = false;  // Then packets get lost, also those that ask for others.
};

}  // namespace wyltest

#endif  // TESTS_SIMULATION_WAY_H_
