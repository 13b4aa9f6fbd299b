#include "wyl/mediaext/repeats/losshistory.h"

#include <algorithm>
#include <cmath>

namespace rtcimp {
namespace {

constexpr float kSmoothingMs = 1500;
constexpr int64_t kRememberedMs = 10'000;

}  // namespace

void LossHistory::onReport(float loss, int64_t nowMs) {
  const auto passedMs = static_cast<float>(nowMs - reportedMs_);
  reported_ += (loss - reported_) * (1 - std::exp(-passedMs / kSmoothingMs));
  reportedMs_ = nowMs;
}

float LossHistory::greatest(int64_t nowMs) {
  const float loss = std::max(reported_, estimated_);
  if (seconds_.empty() || nowMs - seconds_.back().startMs >= 1000) seconds_.push_back({.startMs = nowMs, .loss = loss});
  seconds_.back().loss = std::max(seconds_.back().loss, loss);
  while (nowMs - seconds_.front().startMs > kRememberedMs) seconds_.pop_front();
  const auto isLess = [](const Second& a, const Second& b) { return a.loss < b.loss; };
  return std::max_element(seconds_.begin(), seconds_.end(), isLess)->loss;
}

}  // namespace rtcimp
