#include "objc/canvas/stroke.h"

#include <cmath>
#include <utility>

#include "objc/canvas/shape.h"
#include "wyl/annotation/toolfacts.h"

namespace canvas {

using Tool = Drawing::Tool;

namespace {

constexpr double kLaserRadius = 20;

// In points of the view.
constexpr double kOff = 0.75, kApart = 2.5;

bool isStroke(const Drawing& drawing) {
  return qelv::wyl::factsOf(drawing.tool).kind == qelv::wyl::ToolFacts::Kind::stroke;
}

/// Boards have whole coordinates.
NSPoint whole(NSPoint point) { return NSMakePoint(std::round(point.x), std::round(point.y)); }

/// More points than the eye needs cost everybody time.
std::vector<NSPoint> apart(const std::vector<NSPoint>& points) {
  std::vector<NSPoint> result = {points.front()};
  for (const NSPoint& point : points) {
    if (std::hypot(point.x - result.back().x, point.y - result.back().y) >= kApart) result.push_back(point);
  }
  if (!NSEqualPoints(result.back(), points.back())) result.push_back(points.back());
  return result;
}

}  // namespace

Stroke::Stroke(Drawing drawing, const Place& board, NSPoint begin)
    : drawing_(std::move(drawing)), board_(board), trail_{begin} {
  follow();
}

void Stroke::moveAlong(const std::vector<NSPoint>& way) {
  for (const NSPoint& point : way) {
    if (!NSEqualPoints(point, trail_.back())) trail_.push_back(point);
  }
  follow();
}

void Stroke::show(const Place& board) {
  for (NSPoint& point : trail_) point = board.toView(board_.toBoard(point));
  board_ = board;
}

void Stroke::follow() {
  const NSPoint last = trail_.back();
  std::vector<NSPoint> shown = {trail_.front(), last};
  if (isStroke(drawing_)) {
    shown = apart(flattened(smoothLine(trail_, kOff, /*isSeenAtTimes=*/true)));
    if (shown.size() < 3) shown.resize(3, last);  // Fewer are no stroke.
  } else if (drawing_.tool == Tool::hlight_circle) {
    shown = {NSMakePoint(last.x - kLaserRadius, last.y - kLaserRadius),
             NSMakePoint(last.x + kLaserRadius, last.y + kLaserRadius)};
  } else if (drawing_.isMark()) {
    shown = {last, last};
  }
  drawing_.points.clear();
  for (const NSPoint& point : shown) drawing_.points.push_back(whole(board_.toBoard(point)));
}

bool Stroke::isVisible() const {
  return isStroke(drawing_) || drawing_.isMark() || !NSEqualPoints(drawing_.points.front(), drawing_.points.back());
}

}  // namespace canvas
