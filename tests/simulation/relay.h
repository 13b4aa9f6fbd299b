#ifndef TESTS_SIMULATION_RELAY_H_
#define TESTS_SIMULATION_RELAY_H_

#include <functional>
#include <map>

#include "rtc_base/rate_statistics.h"
#include "tests/service/media/receipts.h"
#include "tests/simulation/caller.h"

namespace wyltest {

/// A media server between somebody who sends one picture and one who watches, which decides like the stand-in's.
class Relay final : public Way::NearEnd {
 public:
  Relay(Simulation& simulation, Side side, Caller& sender, SimulatedLink& toSender);

  void begin(Way& way) { way_ = &way; }
  void handOn(const Packet& packet);
  void askForKeyFrame();
  /// Of her words, on the way to somebody else.
  void loseElsewhere(double share) { lostElsewhere_ = share; }

 private:
  void onReport(const Way::Report& report) override;
  void onMissing(const std::vector<int64_t>& pictureNumbers) override;
  void countWords();
  /// While there is no room for a moving picture.
  void showStill(const Packet& packet);
  /// What the way to the viewer carries decides whether he gets the picture, and what the sender is told.
  void fit();
  void probe(const webrtc::ProbeClusterConfig& cluster);
  void send(const Packet& packet);

  struct Sent {
    Packet packet;
    webrtc::Timestamp at = webrtc::Timestamp::MinusInfinity();
  };

  Simulation& simulation_;
  const Side side_;
  Caller& sender_;
  SimulatedLink& toSender_;
  Way* way_ = nullptr;
  Receipts receipts_;
  int64_t transportNumber_ = 0;
  std::map<int64_t, Sent> pictures_;  // By their packets' numbers.
  webrtc::RateStatistics sound_{5000, webrtc::RateStatistics::kBpsScale}, picture_ = sound_, said_ = sound_;
  int words_ = 0;                            // Packets that have come since they were counted.
  uint16_t lastWord_ = 0, lastCounted_ = 0;  // Their numbers.
  double lostElsewhere_ = 0;
  bool isShown_ = true, needsKeyFrame_ = false, takesExtras_ = true;
  webrtc::DataRate room_ = webrtc::DataRate::Zero();  // For the picture.
  int64_t still_ = 0;                                 // The first packet of the last still picture.
  webrtc::Timestamp stillDue_ = simulation_.now();    // The next one.
  bool isUndecodable_ = false;                        // As the viewer says. He is heard until a key frame comes.
  webrtc::Timestamp askedAt_ = webrtc::Timestamp::MinusInfinity();
};

}  // namespace wyltest

#endif  // TESTS_SIMULATION_RELAY_H_
