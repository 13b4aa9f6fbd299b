#ifndef WYL_ANNOTATION_GEOMETRY_H_
#define WYL_ANNOTATION_GEOMETRY_H_

#include <cstdint>

namespace rtcimp {

struct tagPoint {
  int32_t x = 0;
  int32_t y = 0;

  bool operator==(const tagPoint&) const = default;
};

/// Between the points: what is shown in other sizes again and again stays where it was drawn.
struct Spot {
  constexpr Spot() = default;
  constexpr Spot(double x, double y) : x(x), y(y) {}
  constexpr Spot(tagPoint point) : x(point.x), y(point.y) {}  // NOLINT(google-explicit-constructor): nothing is lost.

  double x = 0;
  double y = 0;

  bool operator==(const Spot&) const = default;
};

/// `y` grows downwards.
struct tagRect {
  int32_t left = 0;
  int32_t top = 0;
  int32_t right = 0;
  int32_t bottom = 0;

  // Any two coordinates can come from outside: their difference may not fit into 32 bits.
  int64_t width() const { return int64_t{right} - left; }
  int64_t height() const { return int64_t{bottom} - top; }
  bool isEmpty() const { return width() == 0 || height() == 0; }

  bool contains(tagPoint point) const {
    return point.x >= left && point.x <= right && point.y >= top && point.y <= bottom;
  }

  bool operator==(const tagRect&) const = default;
};

/// The nearest point. What is too far away stays at the end of the numbers.
tagPoint rounded(Spot spot);

/// Where a spot on the surface `from` is on `to`. Beside or above an empty one there is nothing to scale.
Spot scaled(Spot spot, const tagRect& from, const tagRect& to);

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_GEOMETRY_H_
