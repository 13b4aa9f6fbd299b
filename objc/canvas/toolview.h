#ifndef OBJC_CANVAS_TOOLVIEW_H_
#define OBJC_CANVAS_TOOLVIEW_H_

#import "wyl/objc/toolview.h"

@interface ToolView (Placing)
/// Goes to the lower left corner of its superview, that far from the lower edge. Where that view is narrow, the strip
/// has several rows.
- (void)placeAbove:(double)distance;
@end

#endif  // OBJC_CANVAS_TOOLVIEW_H_
