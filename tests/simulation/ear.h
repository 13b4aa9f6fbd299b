#ifndef TESTS_SIMULATION_EAR_H_
#define TESTS_SIMULATION_EAR_H_

#include <cstdint>
#include <memory>

#include "api/neteq/neteq.h"
#include "tests/simulation/packet.h"
#include "wyl/mediaext/repeats/repeatwait.h"

namespace wyltest {

/// Listens through the media engine's own jitter buffer, which waits for late words for as long as it expects some.
class Ear {
 public:
  /// The kit's waits for repeats, and is soon in time again.
  explicit Ear(bool isKits);
  ~Ear();

  void take(const Packet& voice, webrtc::Timestamp now);
  /// To be called every 10 ms.
  void listen(webrtc::Timestamp now);

  struct Impression {
    double delayMs;         ///< From mouth to ear, on average.
    double percentMissing;  ///< Of the time, in which it had to make up for words late or lost.
  };
  /// Since the last time, or the beginning.
  Impression takeImpression();

 private:
  const std::unique_ptr<webrtc::NetEq> buffer_;
  const bool isKits_;
  rtcimp::RepeatWait wait_;
  double delaysMs_ = 0, delays_ = 0;  // All of them together, and how many they are.
  uint64_t heard_ = 0, missing_ = 0;  // Samples until the last time.
};

}  // namespace wyltest

#endif  // TESTS_SIMULATION_EAR_H_
