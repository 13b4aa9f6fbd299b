#include <cmath>

#include "modules/video_coding/timing/timestamp_extrapolator.h"

/// Tells when a picture is due, from when others came and what the sender's clock said then. This takes the place of
/// the media engine's own functions.
///
/// The engine learns only from pictures of which no packet was missing at first. Where packets overtake each other or
/// get lost, these are one or two a second, sometimes none for ten. Its own functions also learn how fast the clock
/// runs, and from two that came close together they learned nonsense: until the next one, pictures came seconds late,
/// or at once. All clocks run at the same pace, as far as this matters.
namespace webrtc {
namespace {

constexpr double kTicksPerMs = 90;
/// The variance of how long pictures take, in ms².
constexpr double kNoise = 30 * 30;
/// What the way and the clocks add to it in each ms.
constexpr double kWander = 0.01;
/// What comes so much too early does not do so by chance: what came before had been held back.
constexpr double kSurelyEarlyMs = 500;

}  // namespace

TimestampExtrapolator::TimestampExtrapolator(Timestamp start) : w_{}, p_{}, start_(start), prev_(start) {}

void TimestampExtrapolator::Reset(Timestamp /*start*/) { first_unwrapped_timestamp_.reset(); }

void TimestampExtrapolator::Update(Timestamp now, uint32_t ts90khz) {
  const int64_t ticks = unwrapper_.Unwrap(ts90khz);
  const double zeroMs = now.ms<double>() - static_cast<double>(ticks) / kTicksPerMs;
  double& estimateMs = w_[0];  // When the sender's clock was 0.
  double& variance = p_[0][0];
  if (!first_unwrapped_timestamp_ || zeroMs < estimateMs - kSurelyEarlyMs) {
    first_unwrapped_timestamp_ = ticks;
    estimateMs = zeroMs;
    variance = kNoise;
  } else {
    variance += kWander * (now - prev_).ms<double>();
    const double gain = variance / (variance + kNoise);
    estimateMs += gain * (zeroMs - estimateMs);
    variance *= 1 - gain;
  }
  prev_ = now;
}

absl::optional<Timestamp> TimestampExtrapolator::ExtrapolateLocalTime(uint32_t timestamp90khz) const {
  if (!first_unwrapped_timestamp_) return absl::nullopt;
  const auto ticks = static_cast<double>(unwrapper_.UnwrapWithoutUpdate(timestamp90khz));
  return Timestamp::Millis(std::llround(w_[0] + ticks / kTicksPerMs));
}

}  // namespace webrtc
