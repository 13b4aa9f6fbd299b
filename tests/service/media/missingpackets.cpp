#include "tests/service/media/missingpackets.h"

#include <algorithm>

namespace wyltest {
namespace {

/// Longer gaps are pauses.
constexpr int64_t kLongestGap = 500;

/// Nobody waits longer for a picture.
constexpr std::chrono::seconds kOfUse{1};

/// Clients ignore what is asked again within a round trip, so this may be shorter: as soon as one has passed in vain,
/// the next request is there.
constexpr std::chrono::milliseconds kRepeatAfter{20};

}  // namespace

void MissingPackets::onPacket(uint16_t number, Clock::time_point now) {
  const int64_t longNumber = numbers_.of(number);
  if (longNumber <= highest_) {
    missing_.erase(longNumber);
    return;
  }
  const bool isGap = highest_ != 0 && longNumber - highest_ <= kLongestGap;
  for (int64_t skipped = highest_ + 1; isGap && skipped < longNumber; ++skipped) missing_[skipped] = {now, {}};
  highest_ = longNumber;
}

std::vector<uint16_t> MissingPackets::due(
    const std::function<bool(uint16_t number, Clock::duration missing)>& mayComeYet, Clock::time_point now) {
  std::erase_if(missing_, [&](const auto& entry) { return now - entry.second.missed > kOfUse; });
  std::vector<uint16_t> numbers;
  for (auto& [number, times] : missing_) {
    if (now - times.asked < kRepeatAfter || mayComeYet(number, now - times.missed)) continue;
    times.asked = now;
    numbers.push_back(number);
  }
  return numbers;
}

}  // namespace wyltest
