#ifndef TESTS_SUPPORT_PATIENCE_H_
#define TESTS_SUPPORT_PATIENCE_H_

#include <chrono>
#include <thread>

#include "api/units/time_delta.h"

namespace wyltest {

/// How long a test waits for what must come. Only a failing test ever takes that long, however busy the machine is.
inline constexpr webrtc::TimeDelta kPatience = webrtc::TimeDelta::Seconds(60);

/// For what nobody announces: asks every few milliseconds until the answer is yes. False when patience ends.
template <typename Question>
[[nodiscard]] bool comesTrue(const Question& question) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(kPatience.seconds());
  while (!question()) {
    if (std::chrono::steady_clock::now() > end) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(3));
  }
  return true;
}

}  // namespace wyltest

#endif  // TESTS_SUPPORT_PATIENCE_H_
