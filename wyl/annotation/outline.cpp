#include "wyl/annotation/outline.h"

#include <algorithm>
#include <cmath>

#include "wyl/annotation/toolfacts.h"

namespace rtcimp {

using namespace qelv::wyl;

namespace {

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

std::vector<Spot> outlineOf(AnnotationToolType tool, Spot start, Spot end) {
  const ToolFacts& facts = factsOf(tool);
  std::vector<Spot> points = facts.outline;
  if (facts.kind != ToolFacts::Kind::line && !points.empty()) points.push_back(points.front());
  for (Spot& point : points) {
    point = {start.x + point.x * (end.x - start.x), start.y + point.y * (end.y - start.y)};
  }
  return points;
}

}  // namespace rtcimp
