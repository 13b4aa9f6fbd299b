#ifndef TESTS_SIMULATION_IMPRESSION_H_
#define TESTS_SIMULATION_IMPRESSION_H_

#include <algorithm>
#include <map>
#include <utility>
#include <vector>

#include "api/units/data_rate.h"
#include "api/units/time_delta.h"
#include "tests/simulation/ear.h"
#include "tests/simulation/packet.h"

namespace wyltest {

/// What people notice of a call, as `take` is told.
struct Impression {
  double still = 0;         ///< How much of the time pictures stood still, in per cent.
  double longestMs = 0;     ///< That one did.
  double delayMs = 0;       ///< From the camera to the eye; 95 per cent of the pictures are faster.
  double kbps = 0;          ///< Of pictures and voices.
  double voiceMs = 0;       ///< From mouth to ear, on average.
  double voiceMissing = 0;  ///< How much of the time the ear had to make up for words late or lost, in per cent.
};

/// Somebody who sees and hears another one.
class Person {
 public:
  Person(webrtc::Timestamp now, bool hasKit) : ear_(hasKit) { beginAnew(now); }

  /// Each packet that has come, in whatever order.
  void take(const Packet& packet, webrtc::Timestamp now) {
    size_ += packet.size;
    if (packet.kind == Packet::voice) return ear_.take(packet, now);
    if (packet.first < next_) return;
    Picture& picture = pictures_[packet.first];
    picture.last = packet;
    if (++picture.arrived < packet.parts) return;
    for (auto shown = pictures_.begin(); shown != pictures_.end();) {
      const Packet& last = shown->second.last;
      const bool isWhole = shown->second.arrived == last.parts;
      if (!isWhole || (last.first != next_ && !last.isKeyFrame)) {
        ++shown;
        continue;
      }
      see(last.made, now);
      next_ = last.first + last.parts;
      shown = pictures_.erase(pictures_.begin(), std::next(shown));
    }
  }
  /// To be called every 10 ms.
  void listen(webrtc::Timestamp now) { ear_.listen(now); }
  /// The first packet of the next picture to be seen, but for a key frame.
  int64_t next() const { return next_; }

  /// What there was since the last time, or since the beginning.
  Impression takeImpression(webrtc::Timestamp now) {
    stays(now);
    const webrtc::TimeDelta time = now - since_;
    std::sort(delaysMs_.begin(), delaysMs_.end());
    const Ear::Impression voice = ear_.takeImpression();
    const Impression impression = {
        .still = 100 * (still_ / time),
        .longestMs = longest_.ms<double>(),
        .delayMs = delaysMs_.empty() ? time.ms<double>() : delaysMs_[delaysMs_.size() * 95 / 100],
        .kbps = (size_ / time).kbps<double>(),
        .voiceMs = voice.delayMs,
        .voiceMissing = voice.percentMissing,
    };
    beginAnew(now);
    return impression;
  }

 private:
  struct Picture {
    Packet last;
    int arrived = 0;
  };

  void beginAnew(webrtc::Timestamp now) {
    since_ = lastSeen_ = now;
    still_ = longest_ = webrtc::TimeDelta::Zero();
    size_ = webrtc::DataSize::Zero();
    delaysMs_.clear();
  }
  void see(webrtc::Timestamp taken, webrtc::Timestamp now) {
    stays(now);
    delaysMs_.push_back((now - taken).ms<double>());
  }
  void stays(webrtc::Timestamp now) {
    constexpr auto kStill = webrtc::TimeDelta::Millis(200), kUsual = webrtc::TimeDelta::Millis(33);
    const webrtc::TimeDelta time = now - std::exchange(lastSeen_, now);
    longest_ = std::max(longest_, time);
    if (time > kStill) still_ += time - kUsual;
  }
  Ear ear_;
  std::map<int64_t, Picture> pictures_;
  int64_t next_ = 0;
  webrtc::Timestamp since_ = webrtc::Timestamp::MinusInfinity(), lastSeen_ = since_;
  webrtc::TimeDelta still_ = webrtc::TimeDelta::Zero(), longest_ = still_;
  webrtc::DataSize size_ = webrtc::DataSize::Zero();
  std::vector<double> delaysMs_;
};

}  // namespace wyltest

#endif  // TESTS_SIMULATION_IMPRESSION_H_
