#ifndef WYL_OBJC_GEOMETRY_H_
#define WYL_OBJC_GEOMETRY_H_

#import <Foundation/NSGeometry.h>

// What this platform has under its older names only.
typedef NSPoint CGPoint;
typedef NSSize CGSize;
typedef NSRect CGRect;

static inline CGPoint CGPointMake(CGFloat x, CGFloat y) { return NSMakePoint(x, y); }
static inline CGSize CGSizeMake(CGFloat width, CGFloat height) { return NSMakeSize(width, height); }
static inline CGRect CGRectMake(CGFloat x, CGFloat y, CGFloat width, CGFloat height) {
  return NSMakeRect(x, y, width, height);
}
static inline BOOL CGSizeEqualToSize(CGSize one, CGSize other) { return NSEqualSizes(one, other); }

#endif  // WYL_OBJC_GEOMETRY_H_
