#ifndef TESTS_SIMULATION_IMPRESSION_H_
#define TESTS_SIMULATION_IMPRESSION_H_

#include <algorithm>
#include <deque>
#include <map>
#include <utility>
#include <vector>

#include "api/units/data_rate.h"
#include "api/units/time_delta.h"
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
  explicit Person(webrtc::Timestamp now) { beginAnew(now); }

  /// Each packet that has come, in whatever order.
  void take(const Packet& packet, webrtc::Timestamp now) {
    size_ += packet.size;
    if (packet.kind == Packet::voice) return hear(packet.made, now);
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
  /// The first packet of the next picture to be seen, but for a key frame.
  int64_t next() const { return next_; }

  /// What there was since the last time, or since the beginning.
  Impression takeImpression(webrtc::Timestamp now) {
    stays(now);
    const webrtc::TimeDelta time = now - since_;
    std::sort(delaysMs_.begin(), delaysMs_.end());
    const Impression impression = {
        .still = 100 * (still_ / time),
        .longestMs = longest_.ms<double>(),
        .delayMs = delaysMs_.empty() ? time.ms<double>() : delaysMs_[delaysMs_.size() * 95 / 100],
        .kbps = (size_ / time).kbps<double>(),
        .voiceMs = words_ > 0 ? voiceMs_ / words_ : time.ms<double>(),
        .voiceMissing = 100 * missingMs_ / time.ms<double>(),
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
    words_ = voiceMs_ = missingMs_ = 0;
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
  /// Who listens waits for late words, expects more of them for a while, and then gets back to the present bit by bit.
  void hear(webrtc::Timestamp said, webrtc::Timestamp now) {
    constexpr double kWordMs = 20, kHurryMs = 1;
    constexpr size_t kRemembered = 150;
    const double delayMs = (now - said).ms<double>();
    const double skippedMs = lastSaid_.IsFinite() ? (said - lastSaid_).ms<double>() - kWordMs : 0;
    missingMs_ += skippedMs >= 0 ? skippedMs : delayMs <= waitMs_ ? -kWordMs : 0;  // It was overtaken, and is there.
    lastSaid_ = std::max(lastSaid_, said);
    if (words_ > 0) missingMs_ += std::max(0., delayMs - waitMs_);
    recentMs_.push_back(delayMs);
    if (recentMs_.size() > kRemembered) recentMs_.pop_front();
    waitMs_ = std::max(waitMs_ - kHurryMs, *std::max_element(recentMs_.begin(), recentMs_.end()));
    voiceMs_ += waitMs_;
    ++words_;
  }

  std::map<int64_t, Picture> pictures_;
  int64_t next_ = 0;
  webrtc::Timestamp since_ = webrtc::Timestamp::MinusInfinity(), lastSeen_ = since_;
  webrtc::TimeDelta still_ = webrtc::TimeDelta::Zero(), longest_ = still_;
  webrtc::DataSize size_ = webrtc::DataSize::Zero();
  std::vector<double> delaysMs_;
  std::deque<double> recentMs_;  // Of the last words.
  webrtc::Timestamp lastSaid_ = webrtc::Timestamp::MinusInfinity();
  double waitMs_ = 0, words_ = 0, voiceMs_ = 0, missingMs_ = 0;
};

}  // namespace wyltest

#endif  // TESTS_SIMULATION_IMPRESSION_H_
