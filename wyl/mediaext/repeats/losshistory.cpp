#include "wyl/mediaext/repeats/losshistory.h"

#include <cmath>

namespace rtcimp {
namespace {

constexpr float kSmoothingMs = 1500;

}  // namespace

void LossHistory::onReport(float loss, int64_t nowMs) {
  const auto passedMs = static_cast<float>(nowMs - reportedMs_);
  reported_ += (loss - reported_) * (1 - std::exp(-passedMs / kSmoothingMs));
  reportedMs_ = nowMs;
}

}  // namespace rtcimp
