#include "wyl/annotation/geometry.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace rtcimp {
namespace {

/// A half is one also after it has been scaled in several steps, which each participant does in his own order.
int32_t toCoordinate(double value) {
  using Limits = std::numeric_limits<int32_t>;
  constexpr double kHalf = 0.5 + 1e-6;
  return static_cast<int32_t>(std::clamp<double>(std::floor(value + kHalf), Limits::min(), Limits::max()));
}

double scaled(double value, int32_t from, int64_t fromSize, int32_t to, int64_t toSize) {
  if (fromSize == 0 || toSize == 0) return value;
  return (value - from) * static_cast<double>(toSize) / static_cast<double>(fromSize) + to;
}

}  // namespace

tagPoint rounded(Spot spot) { return {toCoordinate(spot.x), toCoordinate(spot.y)}; }

Spot scaled(Spot spot, const tagRect& from, const tagRect& to) {
  return {scaled(spot.x, from.left, from.width(), to.left, to.width()),
          scaled(spot.y, from.top, from.height(), to.top, to.height())};
}

}  // namespace rtcimp
