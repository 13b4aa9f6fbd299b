#include "wyl/mediaext/rsfec/rsfeccontroller.h"

#include <algorithm>

#include "rtc_base/time_utils.h"
#include "wyl/mediaext/rsfec/rsfecencoder.h"

namespace rtcimp {
namespace {

// Of 255. Below, resends alone do better.
constexpr int kLossToBegin = 6;
constexpr int kLossToGoOn = 4;

constexpr size_t kRememberedSeconds = 10;

}  // namespace

uint32_t RsfecController::UpdateFecRates(uint32_t bitsPerSecond, int /*frameRate*/, uint8_t loss,
                                         std::vector<bool> /*losses*/, int64_t /*roundTripMs*/) {
  const int greatest = greatestLossOfLate(loss);
  isProtecting_ = greatest >= (isProtecting_ ? kLossToGoOn : kLossToBegin);
  protection_->loss = isProtecting_ ? greatest : 0;

  // Resends come on top of the parity, but never take more than half of the rate.
  const float ratio = rtcfec::RsfecEncoder::Ratio(protection_->loss);
  const float extra = std::clamp(protection_->extra.load(), ratio, std::max(1.F, ratio));
  return static_cast<uint32_t>(static_cast<float>(bitsPerSecond) / (1 + extra));
}

int RsfecController::greatestLossOfLate(int loss) {
  const int64_t nowMs = rtc::TimeMillis();
  if (seconds_.empty() || nowMs - seconds_.back().startMs > 1000) seconds_.push_back({.startMs = nowMs, .loss = loss});
  if (seconds_.size() > kRememberedSeconds) seconds_.pop_front();
  seconds_.back().loss = std::max(seconds_.back().loss, loss);
  return std::max_element(seconds_.begin(), seconds_.end(),
                          [](const Second& a, const Second& b) { return a.loss < b.loss; })
      ->loss;
}

}  // namespace rtcimp
