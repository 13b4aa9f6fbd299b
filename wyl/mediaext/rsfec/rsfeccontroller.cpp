#include "wyl/mediaext/rsfec/rsfeccontroller.h"

#include <algorithm>

#include "wyl/mediaext/rsfec/rsfecencoder.h"

namespace rtcimp {
namespace {

// Of 255. Below, resends alone do better.
constexpr int kLossToBegin = 6;
constexpr int kLossToGoOn = 4;

}  // namespace

uint32_t RsfecController::UpdateFecRates(uint32_t bitsPerSecond, int /*frameRate*/, uint8_t loss,
                                         std::vector<bool> /*losses*/, int64_t /*roundTripMs*/) {
  isProtecting_ = loss >= (isProtecting_ ? kLossToGoOn : kLossToBegin);
  protection_->loss = isProtecting_ ? loss : 0;

  // Resends come on top of the parity, but never take more than half of the rate.
  const float ratio = rtcfec::RsfecEncoder::Ratio(protection_->loss);
  const float extra = std::clamp(protection_->extra.load(), ratio, std::max(1.F, ratio));
  return static_cast<uint32_t>(static_cast<float>(bitsPerSecond) / (1 + extra));
}

}  // namespace rtcimp
