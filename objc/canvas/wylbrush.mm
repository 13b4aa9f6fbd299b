#import "wyl/objc/wylbrush.h"

#include "objc/canvas/shape.h"
#include "objc/platform/strong.h"
#import "wyl/objc/annotationmodel.h"

using platform::Strong;
using Tool = qelv::wyl::AnnotationToolType;

struct WYLBrushParts {
  Strong<NSColor*> colour, fill;
  Strong<NSBezierPath*> path;
  NSInteger width = 0, type = 0;
  CGPoint begin = NSZeroPoint, end = NSZeroPoint;
};

@implementation WYLBrush

+ (WYLBrush*)pathToPoint:(CGPoint)point pathModel:(AnnotationModel*)model isEraser:(BOOL)isEraser {
  WYLBrush* const brush = [[[self alloc] init] autorelease];
  brush.brushColor = model.line_color_.lineColor;
  brush.fillColor = model.fill_color_.fillColor;
  brush.brushWidth = model.line_width_;
  brush.beginPoint = point;
  brush.bezierPath = canvas::roundPath();
  [brush.bezierPath moveToPoint:point];
  return brush;
}

- (instancetype)init {
  self = [super init];
  if (self) parts_ = new WYLBrushParts;
  return self;
}

- (void)dealloc {
  delete parts_;
  [super dealloc];
}

- (NSColor*)brushColor {
  return parts_->colour.autoreleased();
}
- (void)setBrushColor:(NSColor*)colour {
  parts_->colour = colour;
}
- (NSColor*)fillColor {
  return parts_->fill.autoreleased();
}
- (void)setFillColor:(NSColor*)colour {
  parts_->fill = colour;
}
- (NSBezierPath*)bezierPath {
  return parts_->path.autoreleased();
}
- (void)setBezierPath:(NSBezierPath*)path {
  parts_->path = path;
}
- (NSInteger)brushWidth {
  return parts_->width;
}
- (void)setBrushWidth:(NSInteger)width {
  parts_->width = width;
}
- (NSInteger)brushType {
  return parts_->type;
}
- (void)setBrushType:(NSInteger)type {
  parts_->type = type;
}
- (CGPoint)beginPoint {
  return parts_->begin;
}
- (void)setBeginPoint:(CGPoint)point {
  parts_->begin = point;
}
- (CGPoint)endPoint {
  return parts_->end;
}
- (void)setEndPoint:(CGPoint)point {
  parts_->end = point;
}

- (void)pathLineToPoint:(CGPoint)point withType:(NSInteger)type arrowType:(NSInteger)arrow {
  parts_->type = type;
  if (static_cast<Tool>(type) == Tool::polyline) return [parts_->path.get() lineToPoint:point];
  NSBezierPath* const path = canvas::shape(static_cast<Tool>(type), parts_->begin, point, canvas::Heads::of(arrow));
  if (path) parts_->path = path;
}

- (CGRect)getRectWithStartPoint:(CGPoint)start endPoint:(CGPoint)end {
  return canvas::rectBetween(start, end);
}

@end
