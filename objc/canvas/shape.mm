#include "objc/canvas/shape.h"

#include <algorithm>
#include <cmath>

#include "wyl/annotation/toolfacts.h"

namespace canvas {

using namespace qelv::wyl;

namespace {

double length(NSPoint from, NSPoint to) { return std::hypot(to.x - from.x, to.y - from.y); }

NSPoint between(NSPoint from, NSPoint to, double part) {
  return NSMakePoint(from.x + part * (to.x - from.x), from.y + part * (to.y - from.y));
}

double distance(NSPoint point, NSPoint from, NSPoint to) {
  const double x = to.x - from.x, y = to.y - from.y, square = x * x + y * y;
  const double part = square == 0 ? 0 : ((point.x - from.x) * x + (point.y - from.y) * y) / square;
  return length(point, between(from, to, std::clamp(part, 0., 1.)));
}

/// Of which a path consists for the eye.
template <typename Call>
void forEachLine(NSBezierPath* path, Call&& call) {
  NSBezierPath* const flat = [path bezierPathByFlatteningPath];
  NSPoint begin = NSZeroPoint, last = NSZeroPoint;
  for (NSInteger i = 0; i < [flat elementCount]; ++i) {
    NSPoint ends[3];
    const NSBezierPathElement element = [flat elementAtIndex:i associatedPoints:ends];
    if (element == NSMoveToBezierPathElement) {
      begin = last = ends[0];
      continue;
    }
    const NSPoint to = element == NSClosePathBezierPathElement ? begin : ends[0];
    call(last, to);
    last = to;
  }
}

void addLines(NSBezierPath* path, const std::vector<NSPoint>& points) {
  [path moveToPoint:points.front()];
  for (size_t i = 1; i < points.size(); ++i) [path lineToPoint:points[i]];
}

void addHead(NSBezierPath* path, NSPoint from, NSPoint to, const Heads& heads) {
  const double whole = length(from, to);
  if (whole == 0) return;
  const double x = (to.x - from.x) / whole, y = (to.y - from.y) / whole;
  const NSPoint tip = NSMakePoint(to.x + heads.beyond * x, to.y + heads.beyond * y);
  const NSPoint back = NSMakePoint(tip.x - heads.length * x, tip.y - heads.length * y);
  const double side = heads.length / 2;
  if (!NSEqualPoints([path currentPoint], to)) [path moveToPoint:to];
  [path lineToPoint:tip];
  addLines(path, {tip, NSMakePoint(back.x + side * y, back.y - side * x)});
  addLines(path, {tip, NSMakePoint(back.x - side * y, back.y + side * x)});
}

/// Each point goes to the middle of those around it, as far as `reach` along the line, and of at least two on each
/// side. The ends stay.
std::vector<NSPoint> averaged(const std::vector<NSPoint>& points, double reach) {
  std::vector<double> way = {0};
  for (size_t i = 1; i < points.size(); ++i) way.push_back(way.back() + length(points[i - 1], points[i]));

  std::vector<NSPoint> result = {points.front()};
  for (size_t i = 1; i + 1 < points.size(); ++i) {
    const double wanted = std::max(reach, 1.25 * (way[i + 1] - way[i - 1]));
    const double near = std::min({wanted, way[i], way.back() - way[i]});  // As much before the point as behind it.
    double x = points[i].x, y = points[i].y, all = 1;
    const auto add = [&](size_t other) {
      const double part = (way[other] - way[i]) / near, weight = (1 - part * part) * (1 - part * part);
      if (!(std::abs(part) < 1)) return false;
      x += weight * points[other].x;
      y += weight * points[other].y;
      all += weight;
      return true;
    };
    for (size_t other = i + 1; other < points.size() && add(other);) ++other;
    for (size_t other = i; other > 0 && add(other - 1);) --other;
    result.push_back(NSMakePoint(x / all, y / all));
  }
  result.push_back(points.back());
  return result;
}

/// Without the steps that whole numbers make: each point was up to `off` away from where it is now. An average alone
/// would shrink curves; what it takes from the average itself is given back.
std::vector<NSPoint> steady(const std::vector<NSPoint>& points, double off) {
  constexpr double kReach = 10;
  if (points.size() < 3) return points;
  std::vector<NSPoint> result = averaged(points, kReach * off);
  const std::vector<NSPoint> twice = averaged(result, kReach * off);
  for (size_t i = 0; i < result.size(); ++i) {
    const NSPoint wanted = NSMakePoint(2 * result[i].x - twice[i].x, 2 * result[i].y - twice[i].y);
    const double way = length(points[i], wanted);
    result[i] = way > off ? between(points[i], wanted, off / way) : wanted;
  }
  return result;
}

/// How much a line leaves out on both sides of a corner, for a curve. Small angles belong to a curve anyway; others are
/// meant, and the curve passes them at most that far away.
double cut(NSPoint before, NSPoint corner, NSPoint after, double most) {
  constexpr double kCurve = M_PI / 3;
  const double turn = std::remainder(
      std::atan2(after.y - corner.y, after.x - corner.x) - std::atan2(corner.y - before.y, corner.x - before.x),
      2 * M_PI);
  return std::abs(turn) < kCurve ? INFINITY : 2 * most / std::sin(std::abs(turn) / 2);
}

}  // namespace

NSBezierPath* roundPath() {
  NSBezierPath* const path = [NSBezierPath bezierPath];
  [path setFlatness:0.1];
  [path setLineCapStyle:NSRoundLineCapStyle];
  [path setLineJoinStyle:NSRoundLineJoinStyle];
  return path;
}

NSRect rectBetween(NSPoint one, NSPoint other) {
  return NSMakeRect(std::min(one.x, other.x), std::min(one.y, other.y), std::abs(other.x - one.x),
                    std::abs(other.y - one.y));
}

NSBezierPath* shape(AnnotationToolType tool, NSPoint from, NSPoint to, const Heads& heads) {
  const ToolFacts& facts = factsOf(tool);
  const bool isInBox = facts.kind == ToolFacts::Kind::text || facts.kind == ToolFacts::Kind::image;
  if (facts.outline.empty() || isInBox) return nil;
  std::vector<NSPoint> points;
  for (const auto& [x, y] : facts.outline) {
    points.push_back(NSMakePoint(from.x + x * (to.x - from.x), from.y + y * (to.y - from.y)));
  }
  NSBezierPath* const path = roundPath();
  addLines(path, points);
  if (facts.kind != ToolFacts::Kind::line && !NSEqualPoints(points.front(), points.back())) [path closePath];
  if (tool == AnnotationToolType::line && heads.atEnd) addHead(path, from, to, heads);
  if (tool == AnnotationToolType::line && heads.atBegin) addHead(path, to, from, heads);
  return path;
}

NSBezierPath* smoothLine(const std::vector<NSPoint>& points, double off, bool isSeenAtTimes) {
  NSBezierPath* const path = roundPath();
  if (points.empty()) return path;
  const std::vector<NSPoint> line = steady(points, off);
  [path moveToPoint:line.front()];
  for (size_t i = 1; i + 1 < line.size(); ++i) {
    const double most = isSeenAtTimes ? INFINITY : cut(line[i - 1], line[i], line[i + 1], 2 * off);
    const auto towards = [&](NSPoint other) {
      const double whole = length(line[i], other);
      return between(line[i], other, whole > 0 ? std::min(.5, most / whole) : 0);
    };
    const NSPoint begin = towards(line[i - 1]), end = towards(line[i + 1]);
    [path lineToPoint:begin];
    [path curveToPoint:end controlPoint1:between(begin, line[i], 2 / 3.) controlPoint2:between(end, line[i], 2 / 3.)];
  }
  [path lineToPoint:line.back()];
  return path;
}

std::vector<NSPoint> flattened(NSBezierPath* line) {
  std::vector<NSPoint> points;
  forEachLine(line, [&](NSPoint from, NSPoint to) {
    if (points.empty()) points.push_back(from);
    if (!NSEqualPoints(points.back(), to)) points.push_back(to);
  });
  return points;
}

double distance(NSPoint point, NSBezierPath* path) {
  double least = INFINITY;
  forEachLine(path, [&](NSPoint from, NSPoint to) { least = std::min(least, distance(point, from, to)); });
  return least;
}

}  // namespace canvas
