#ifndef WYL_MEDIAEXT_CONGESTION_LOSSTRIAL_H_
#define WYL_MEDIAEXT_CONGESTION_LOSSTRIAL_H_

#include <algorithm>

#include "api/units/timestamp.h"

namespace rtcimp {

/// Finds out why packets get lost. Noise takes its share of them at any rate; a narrow link loses what it does not
/// carry. So whoever is told that too much gets lost sends less for a moment, and hears whether that has helped.
class LossTrial {
 public:
  enum class Finding { none, tooMuch, noise, narrow };

  /// No noise takes more of all packets.
  static constexpr double kMostNoise = 0.65;

  /// Takes each packet once, in the order of sending. `isLess` counts during a trial: that no more is sent than came
  /// out at its beginning.
  Finding onPacket(bool isLost, bool isLess, webrtc::Timestamp sent);

  bool isRunning() const { return isRunning_; }
  /// For who knows by himself that the link is full.
  void stop();

  /// The share of packets that got lost of late, for whatever reason.
  double loss() const { return loss_.value; }
  /// The share that gets lost by noise; 0 while there is none to speak of.
  double noise() const;

 private:
  /// An average that forgets.
  struct Share {
    double value = 0, packets = 0;
    void add(bool isLost, double most) {
      packets = std::min(packets + 1, most);
      value += (isLost - value) / packets;
    }
  };

  Finding watch(bool isLost, webrtc::Timestamp sent);
  Finding tryOut(bool isLost, bool isLess, webrtc::Timestamp sent);

  int lostInARow_ = 0;
  Share loss_, lostSinceTrial_;
  Share noise_, lostByNoise_;    ///< Since it was found. Of packets that get lost together, `noise_` counts the first.
  double evidence_ = 0;          ///< That it is more than usual, and in a trial that this is noise. A logarithm.
  Share recent_, lostOfRecent_;  ///< The same since there is any evidence.
  double suspect_ = 0;           ///< The share that the trial is about.
  bool isRunning_ = false;
  bool isOverrun_ = false;  ///< More got lost than any noise takes.
  webrtc::Timestamp begun_ = webrtc::Timestamp::MinusInfinity();
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CONGESTION_LOSSTRIAL_H_
