#include "wyl/mediaext/rsfec/lateness.h"

#include <algorithm>
#include <vector>

namespace rtcimp {
namespace {

constexpr int64_t kRememberedMs = 10'000;
constexpr size_t kFewestPackets = 50;
constexpr size_t kMostMissing = 500;
constexpr double kInTime = 0.995;

constexpr int kLongestDelayMs = 200;
constexpr int kReserveMs = 15;
constexpr int kStepMs = 5;  // Each change costs the media engine something.

}  // namespace

void Lateness::onPacket(uint16_t number, bool isRepair, int64_t nowMs) {
  const auto missing = missingSince_.find(number);
  const int64_t lateMs = missing == missingSince_.end() ? 0 : nowMs - missing->second;
  if (missing != missingSince_.end()) missingSince_.erase(missing);
  packets_.push_back({.arrivalMs = nowMs, .lateMs = static_cast<int>(lateMs)});
  if (lateMs > 0) ++latePackets_;
  while (nowMs - packets_.front().arrivalMs > kRememberedMs) {
    if (packets_.front().lateMs > 0) --latePackets_;
    packets_.pop_front();
  }
  if (!isRepair) noteMissing(number, nowMs);
}

void Lateness::noteMissing(uint16_t number, int64_t nowMs) {
  const uint16_t distance = newest_ ? number - *newest_ : 1;
  if (distance == 0 || distance >= 0x8000) return;  // Not newer.
  if (distance < kMostMissing) {
    for (uint16_t skipped = number - distance + 1; skipped != number; ++skipped) missingSince_[skipped] = nowMs;
  }
  newest_ = number;
  while (missingSince_.size() > kMostMissing) missingSince_.erase(missingSince_.begin());
}

double Lateness::missingShare() const {
  if (packets_.size() <= kFewestPackets) return 0;
  return static_cast<double>(latePackets_) / static_cast<double>(packets_.size());
}

int Lateness::playoutDelayMs() {
  int neededMs = 0;
  if (packets_.size() > kFewestPackets) {
    std::vector<int> late;
    for (const Packet& packet : packets_) late.push_back(packet.lateMs);
    const auto last = late.begin() + static_cast<ptrdiff_t>(kInTime * static_cast<double>(late.size()));
    std::nth_element(late.begin(), last, late.end());
    if (*last > 0) neededMs = std::min(*last + kReserveMs, kLongestDelayMs);
  }
  delayMs_ = std::max(neededMs, delayMs_ - 2);
  return delayMs_ < kReserveMs ? 0 : delayMs_ / kStepMs * kStepMs;
}

}  // namespace rtcimp
