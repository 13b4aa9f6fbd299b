#ifndef TESTS_SIMULATION_MOUTH_H_
#define TESTS_SIMULATION_MOUTH_H_

#include <memory>
#include <optional>

#include "api/audio_codecs/audio_encoder.h"
#include "tests/simulation/packet.h"

namespace wyltest {

/// Somebody who speaks without an end. What goes out is as large as Opus makes it, but says nothing.
class Mouth {
 public:
  /// `mayRepeat` says whether words go out again while packets get lost, as the kit has it.
  explicit Mouth(bool mayRepeat);
  ~Mouth();

  /// To be called every 10 ms. Half of the time there is nothing to send.
  std::optional<Packet> speak(webrtc::Timestamp now);
  /// Decides what it repeats.
  webrtc::AudioEncoder& encoder() { return *encoder_; }

 private:
  const std::unique_ptr<webrtc::AudioEncoder> encoder_;
  uint16_t number_ = 0;
};

}  // namespace wyltest

#endif  // TESTS_SIMULATION_MOUTH_H_
