#include "wyl/mediaext/call/streampace.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace rtcimp {
namespace {

constexpr int64_t kPatienceMs = 500;

/// The media engine copes with times that are less wrong, and forgets the former ones after such a pause.
constexpr int64_t kMostTimeErrorMs = 10'000;
constexpr int64_t kTicksPerMs = 90;

/// So many packets may be missing at once, and more after a pause. SRTP takes none that is later.
constexpr int64_t kMostMissing = 1000;
constexpr int64_t kMostMissingPerMs = 5;
constexpr int64_t kMostLate = 1024;

}  // namespace

std::optional<StreamPace::Position> StreamPace::take(Position sent, int64_t nowMs) {
  if (!takenMs_) newest_ = sent;
  const int64_t pauseMs = nowMs - takenMs_.value_or(nowMs);
  const uint32_t time = sent.time + shift_.time;
  const auto expected = pauseMs > kMostTimeErrorMs ? time : static_cast<uint32_t>(newest_.time + kTicksPerMs * pauseMs);
  int64_t ahead = static_cast<int32_t>(time - expected);
  int64_t step = static_cast<int16_t>(sent.number + shift_.number - newest_.number);

  const bool isTimeWrong = std::abs(ahead) > kMostTimeErrorMs * kTicksPerMs;
  const bool isNumberWrong = step < -kMostLate || step > kMostMissing + kMostMissingPerMs * pauseMs;
  if ((isTimeWrong || isNumberWrong) && pauseMs < kPatienceMs) return std::nullopt;
  if (isTimeWrong) shift_.time -= std::exchange(ahead, 0);
  if (isNumberWrong) shift_.number += 2 - std::exchange(step, 2);  // Leaves one out: something is missing here.

  takenMs_ = nowMs;
  // Clocks differ, and delays change: what is expected follows at half the speed of time.
  const int64_t most = kTicksPerMs * pauseMs / 2;
  newest_.time = static_cast<uint32_t>(expected + std::clamp(ahead, -most, most));
  if (step > 0) newest_.number += step;
  return Position{.number = static_cast<uint16_t>(sent.number + shift_.number), .time = sent.time + shift_.time};
}

}  // namespace rtcimp
