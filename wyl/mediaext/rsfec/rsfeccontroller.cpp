#include "wyl/mediaext/rsfec/rsfeccontroller.h"

#include <algorithm>
#include <cmath>

#include "wyl/mediaext/congestion/losscontroller.h"
#include "wyl/mediaext/rsfec/rsfecencoder.h"

namespace rtcimp {
namespace {

// Of 255. Below, resends alone do better, unless they take too long.
constexpr int kLossToBegin = 6;
constexpr int kLossToGoOn = 4;
constexpr int kLossOnFarWay = 2;

/// Chance takes more from some groups than from others. Against so much more loss, parity suffices for nearly all.
int forChance(int loss) {
  const double share = loss / 255.;
  return static_cast<int>(80 * std::sqrt(share * (1 - share)));
}

}  // namespace

uint32_t RsfecController::UpdateFecRates(uint32_t bitsPerSecond, int /*frameRate*/, uint8_t loss,
                                         std::vector<bool> /*losses*/, int64_t roundTripMs) {
  if (roundTripMs > 0) isFar_ = roundTripMs >= kFarMs;  // It is 0 while pictures have to wait.
  isProtecting_ = loss >= (isFar_ ? kLossOnFarWay : isProtecting_ ? kLossToGoOn : kLossToBegin);
  protection_->loss = !isProtecting_ ? 0 : isFar_ ? loss + forChance(loss) : loss;

  // Resends come on top of the parity, but never take more than half of the rate.
  const float ratio = rtcfec::RsfecEncoder::Ratio(protection_->loss);
  const float extra = std::clamp(protection_->extra.load(), ratio, std::max(1.F, ratio));
  return static_cast<uint32_t>(static_cast<float>(bitsPerSecond) / (1 + extra));
}

}  // namespace rtcimp
