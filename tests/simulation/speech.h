#ifndef TESTS_SIMULATION_SPEECH_H_
#define TESTS_SIMULATION_SPEECH_H_

#include <cstdint>

#include "api/units/timestamp.h"

namespace wyltest {

/// What mouths and ears agree on.
struct Speech {
  static constexpr int kSampleRate = 48'000;
  static constexpr int kOpus = 111;  ///< Its payload type.

  static uint32_t rtpTime(webrtc::Timestamp said) { return static_cast<uint32_t>(said.ms() * kSampleRate / 1000); }
};

}  // namespace wyltest

#endif  // TESTS_SIMULATION_SPEECH_H_
