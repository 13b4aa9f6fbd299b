#include "wyl/mediaext/rsfec/lateness.h"

#include <algorithm>
#include <iterator>
#include <vector>

namespace rtcimp {
namespace {

constexpr int64_t kRememberedMs = 10'000;
constexpr size_t kFewestPackets = 50;
constexpr int64_t kMostMissing = 500;
constexpr double kInTime = 0.995;

constexpr int kLongestDelayMs = 200;
constexpr int kReserveMs = 15;
constexpr int kStepMs = 5;  // Each change costs the media engine something.

}  // namespace

void Lateness::onPacket(uint16_t number, bool isRepair, bool isLast, int64_t nowMs) {
  const int64_t position = positions_.Unwrap(number);
  const auto missing = missingSince_.find(position);
  const int64_t lateMs = missing == missingSince_.end() ? 0 : nowMs - missing->second;
  if (missing != missingSince_.end()) missingSince_.erase(missing);
  packets_.push_back({.arrivalMs = nowMs, .lateMs = static_cast<int>(lateMs)});
  if (lateMs > 0) ++latePackets_;
  while (nowMs - packets_.front().arrivalMs > kRememberedMs) {
    if (packets_.front().lateMs > 0) --latePackets_;
    packets_.pop_front();
  }
  if (isRepair) return;
  notePicture(position, isLast);
  noteMissing(position, nowMs);
}

void Lateness::notePicture(int64_t position, bool isLast) {
  if (newest_ && position <= *newest_) return;  // It has been sent again.
  if (newest_ && position > *newest_ + 1) isWhole_ = false;
  if (!isLast) return;
  isPaceKnown_ = isPaceKnown_ || isWhole_;
  isWhole_ = true;
}

void Lateness::noteMissing(int64_t position, int64_t nowMs) {
  const int64_t previous = newest_.value_or(position - 1);
  if (position <= previous) return;
  if (position - previous < kMostMissing) {
    for (int64_t skipped = previous + 1; skipped < position; ++skipped) missingSince_[skipped] = nowMs;
  }
  newest_ = position;
  while (std::ssize(missingSince_) > kMostMissing) missingSince_.erase(missingSince_.begin());
}

double Lateness::missingShare() const {
  if (packets_.size() <= kFewestPackets) return 0;
  return static_cast<double>(latePackets_) / static_cast<double>(packets_.size());
}

int Lateness::playoutDelayMs() {
  if (!isPaceKnown_) return 0;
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
