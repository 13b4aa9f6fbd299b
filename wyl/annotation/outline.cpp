#include "wyl/annotation/outline.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

namespace rtcimp {
namespace {

using ToolType = qelv::wyl::AnnotationToolType;

/// Close enough to it on any screen.
std::vector<Spot> ellipse() {
  constexpr int kCorners = 64;
  std::vector<Spot> points;
  for (int i = 0; i < kCorners; ++i) {
    const double angle = 2 * std::numbers::pi * i / kCorners;
    points.emplace_back((1 + std::cos(angle)) / 2, (1 + std::sin(angle)) / 2);
  }
  points.push_back(points.front());
  return points;
}

/// From (0, 0), where the pointer was pressed, to (1, 1), where it was released.
const std::vector<Spot>& shapeOf(ToolType tool) {
  static const std::vector<Spot> box = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}};
  static const std::map<ToolType, std::vector<Spot>> shapes = {
      {ToolType::line, {{0, 0}, {1, 1}}},
      {ToolType::rectangle, box},
      {ToolType::txt, box},
      {ToolType::img, box},
      {ToolType::ellipse, ellipse()},
      {ToolType::rhomb, {{0.5, 0}, {0, 0.5}, {0.5, 1}, {1, 0.5}, {0.5, 0}}},
      {ToolType::arrow,
       {{0, 1 / 3.}, {0, 2 / 3.}, {0.75, 2 / 3.}, {0.75, 1}, {1, 0.5}, {0.75, 0}, {0.75, 1 / 3.}, {0, 1 / 3.}}},
      {ToolType::success, {{0, 0.75}, {0.3, 1}, {1, 0}}},
      {ToolType::failure, {{0, 0}, {1, 1}, {0.5, 0.5}, {1, 0}, {0, 1}}},
  };
  static const std::vector<Spot> none;
  const auto found = shapes.find(tool);
  return found != shapes.end() ? found->second : none;
}

/// Positive when `point` is on one side of the line through the others, negative on the other side.
double sideOf(Spot point, Spot from, Spot to) {
  return (to.x - from.x) * (point.y - from.y) - (to.y - from.y) * (point.x - from.x);
}

double distance(Spot point, Spot from, Spot to) {
  const double x = to.x - from.x, y = to.y - from.y;
  const double square = x * x + y * y;
  const double part = square == 0 ? 0 : std::clamp(((point.x - from.x) * x + (point.y - from.y) * y) / square, 0., 1.);
  return std::hypot(from.x + part * x - point.x, from.y + part * y - point.y);
}

bool areCrossing(Spot a, Spot b, Spot c, Spot d) {
  return sideOf(a, c, d) * sideOf(b, c, d) < 0 && sideOf(c, a, b) * sideOf(d, a, b) < 0;
}

/// Whether two lines, from `a` to `b` and from `c` to `d`, come that close to each other.
bool areClose(Spot a, Spot b, Spot c, Spot d, double reach) {
  const auto areApart = [reach](double a, double b, double c, double d) {
    return std::max(a, b) + reach < std::min(c, d) || std::max(c, d) + reach < std::min(a, b);
  };
  if (areApart(a.x, b.x, c.x, d.x) || areApart(a.y, b.y, c.y, d.y)) return false;  // As most of them are.
  return distance(a, c, d) <= reach || distance(b, c, d) <= reach || distance(c, a, b) <= reach ||
         distance(d, a, b) <= reach || areCrossing(a, b, c, d);
}

/// From inside, one crosses the line an odd number of times.
bool isInside(Spot point, const std::vector<Spot>& points) {
  bool isInside = false;
  for (size_t i = 1; i < points.size(); ++i) {
    const Spot from = points[i - 1], to = points[i];
    if ((from.y > point.y) == (to.y > point.y)) continue;
    if (point.x < from.x + (to.x - from.x) * (point.y - from.y) / (to.y - from.y)) isInside = !isInside;
  }
  return isInside;
}

}  // namespace

bool Outline::isTouched(Spot from, Spot to, double reach) const {
  const auto isClose = [&](Spot a, Spot b) { return areClose(from, to, a, b, reach); };
  if (std::ranges::adjacent_find(points, isClose) != points.end()) return true;
  return isFilled && !points.empty() && points.front() == points.back() && isInside(from, points);
}

std::vector<Spot> outlineOf(ToolType tool, Spot start, Spot end) {
  std::vector<Spot> points = shapeOf(tool);
  for (Spot& point : points) {
    point = {start.x + point.x * (end.x - start.x), start.y + point.y * (end.y - start.y)};
  }
  return points;
}

}  // namespace rtcimp
