#ifndef WYL_OBJC_WYLBRUSH_H_
#define WYL_OBJC_WYLBRUSH_H_

#import <AppKit/AppKit.h>

#include "wyl/export.h"
#import "wyl/objc/geometry.h"

@class AnnotationModel;

/// The shape of something that was drawn, in the coordinates of a view.
WYL_API
@interface WYLBrush : NSObject {
 @private
  struct WYLBrushParts* parts_;
}
@property(nonatomic, retain) NSColor* brushColor;
@property(nonatomic, assign) NSInteger brushWidth;
@property(nonatomic, retain) NSColor* fillColor;
@property(nonatomic, assign) NSInteger brushType;  ///< A `WYLToolPen`...
@property(nonatomic, retain) NSBezierPath* bezierPath;
@property(nonatomic, assign) CGPoint beginPoint;
@property(nonatomic, assign) CGPoint endPoint;

+ (WYLBrush*)pathToPoint:(CGPoint)point pathModel:(AnnotationModel*)model isEraser:(BOOL)isEraser;

/// Extends a pen's stroke, and draws any other shape anew. `arrow`: 4 has a head at the end, 6 at both ends.
- (void)pathLineToPoint:(CGPoint)point withType:(NSInteger)type arrowType:(NSInteger)arrow;
- (CGRect)getRectWithStartPoint:(CGPoint)start endPoint:(CGPoint)end;
@end

#endif  // WYL_OBJC_WYLBRUSH_H_
