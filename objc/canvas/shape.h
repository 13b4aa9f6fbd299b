#ifndef OBJC_CANVAS_SHAPE_H_
#define OBJC_CANVAS_SHAPE_H_

#import <AppKit/AppKit.h>

#include <vector>

#include "wyl/annotationtool.h"

namespace canvas {

/// With round ends and corners, as everything that is drawn on boards has them.
NSBezierPath* roundPath();

NSRect rectBetween(NSPoint one, NSPoint other);

/// Ends of a line that have a head, which goes a bit beyond them.
struct Heads {
  bool atBegin = false, atEnd = false;
  double beyond = 10, length = 10;

  /// As `LineArrowType` numbers them.
  static Heads of(int64_t arrow) { return {.atBegin = arrow == 2 || arrow == 6, .atEnd = arrow == 4 || arrow == 6}; }
};

/// What a tool draws between the point where the pointer was pressed and the one where it is. Nil for tools that draw
/// no lines, or through more than two points.
NSBezierPath* shape(qelv::wyl::AnnotationToolType tool, NSPoint from, NSPoint to, const Heads& heads);

/// What a hand meant when it went by these points. Pointers and boards have whole numbers only: the line is freed of
/// such steps, and passes each point at most `off` away. With `isSeenAtTimes`, nobody knows where the hand turned
/// between two points. One more point changes nothing but the end of the line.
NSBezierPath* smoothLine(const std::vector<NSPoint>& points, double off, bool isSeenAtTimes);

/// The points of a line that looks the same and has no curves.
std::vector<NSPoint> flattened(NSBezierPath* line);

double distance(NSPoint point, NSBezierPath* path);

}  // namespace canvas

#endif  // OBJC_CANVAS_SHAPE_H_
