#include "wyl/annotation/geometry.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace rtcimp {
namespace {

using Limits = std::numeric_limits<int32_t>;

int32_t toCoordinate(double value) {
  return static_cast<int32_t>(std::clamp<double>(value, Limits::min(), Limits::max()));
}

/// Grows or shrinks away from `origin`.
int32_t scaled(int32_t value, int32_t origin, int64_t from, int64_t to) {
  if (from == to || from == 0 || to == 0) return value;
  const double factor = static_cast<double>(to) / static_cast<double>(from);
  return toCoordinate((static_cast<double>(value) - origin) * factor + origin + 0.5);
}

}  // namespace

tagPoint scaled(tagPoint point, const tagRect& from, const tagRect& to) {
  return {scaled(point.x, to.left, from.width(), to.width()), scaled(point.y, to.top, from.height(), to.height())};
}

tagPoint moved(tagPoint point, int64_t x, int64_t y) {
  return {toCoordinate(static_cast<double>(point.x + x)), toCoordinate(static_cast<double>(point.y + y))};
}

}  // namespace rtcimp
