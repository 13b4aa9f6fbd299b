#ifndef WYL_ANNOTATION_GEOMETRY_H_
#define WYL_ANNOTATION_GEOMETRY_H_

#include <cstdint>

namespace rtcimp {

struct tagPoint {
  int32_t x = 0;
  int32_t y = 0;

  bool operator==(const tagPoint&) const = default;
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

  /// Whether the point is in it, or at most `margin` beside it.
  bool contains(tagPoint point, int64_t margin = 0) const {
    return point.x >= left - margin && point.x <= right + margin && point.y >= top - margin &&
           point.y <= bottom + margin;
  }

  bool operator==(const tagRect&) const = default;
};

/// Where a point of a surface of the size of `from` is on one like `to`. An empty rectangle scales nothing, and what
/// would be too far away stays at the end of the numbers.
tagPoint scaled(tagPoint point, const tagRect& from, const tagRect& to);

tagPoint moved(tagPoint point, int64_t x, int64_t y);

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_GEOMETRY_H_
