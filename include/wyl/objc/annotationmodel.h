#ifndef WYL_OBJC_ANNOTATIONMODEL_H_
#define WYL_OBJC_ANNOTATIONMODEL_H_

#import <AppKit/AppKit.h>

#include "wyl/export.h"
#import "wyl/objc/geometry.h"

// What is drawn on a whiteboard, for applications that draw by themselves. `initWithDic:` takes the parsed JSON of
// `WYLAnnotaion`, and `Model2JsonTool` makes it of an `AnnotationBase`.

/// A rectangle, in the coordinates of the board.
WYL_API
@interface AnnotationRect : NSObject {
 @private
  float top_;
  float bottom_;
  float left_;
  float right_;
}
@property(nonatomic, assign) float top;
@property(nonatomic, assign) float bottom;
@property(nonatomic, assign) float left;
@property(nonatomic, assign) float right;

- (instancetype)initWithDic:(NSDictionary*)dic;
@end

WYL_API
@interface DisplayRect : AnnotationRect
@end

WYL_API
@interface BoardRect : AnnotationRect
@end

/// From 0 to 255.
WYL_API
@interface FillColor : NSObject {
 @private
  float a_;
  float r_;
  float g_;
  float b_;
  NSColor* fillColor_;
}
@property(nonatomic, assign) float a;
@property(nonatomic, assign) float r;
@property(nonatomic, assign) float g;
@property(nonatomic, assign) float b;
@property(nonatomic, retain) NSColor* fillColor;

- (instancetype)initWithDic:(NSDictionary*)dic;
+ (instancetype)drawFillColor:(NSColor*)color;
@end

WYL_API
@interface LineColor : NSObject {
 @private
  float a_;
  float r_;
  float g_;
  float b_;
  NSColor* lineColor_;
}
@property(nonatomic, assign) float a;
@property(nonatomic, assign) float r;
@property(nonatomic, assign) float g;
@property(nonatomic, assign) float b;
@property(nonatomic, retain) NSColor* lineColor;

- (instancetype)initWithDic:(NSDictionary*)dic;
+ (instancetype)drawLineColor:(NSColor*)color alpha:(CGFloat)alpha;
@end

WYL_API
@interface AnnotationPoint : NSObject {
 @private
  float x_;
  float y_;
}
@property(nonatomic, assign) float x;
@property(nonatomic, assign) float y;

- (instancetype)initWithDic:(NSDictionary*)dic;
+ (instancetype)drawPoint:(CGPoint)point;
@end

WYL_API
@interface TxtInfo : NSObject {
 @private
  float font_size_;
  NSMutableArray* contents_;
}
@property(nonatomic, assign) float font_size;
@property(nonatomic, retain) NSMutableArray* contents;  ///< `NSString`, one for each line.

- (instancetype)initWithDic:(NSDictionary*)dic;
@end

WYL_API
@interface AnnotationModel : NSObject {
 @private
  struct AnnotationModelParts* parts_;
}
@property(nonatomic, retain) NSString* annotation_id_;
@property(nonatomic, retain) NSString* user_id_;
@property(nonatomic, retain) NSString* object_id_;
@property(nonatomic, retain) AnnotationRect* annotation_rect_;
@property(nonatomic, retain) DisplayRect* display_rect_;
@property(nonatomic, retain) BoardRect* object_rect_;
@property(nonatomic, retain) FillColor* fill_color_;
@property(nonatomic, retain) LineColor* line_color_;
@property(nonatomic, assign) int64_t line_width_;
@property(nonatomic, assign) int64_t line_arrow_;
@property(nonatomic, assign) int64_t tool_type_;
@property(nonatomic, retain) NSMutableArray* points;  ///< `AnnotationPoint`
@property(nonatomic, retain) TxtInfo* txtinfo;

- (instancetype)initWithDic:(NSDictionary*)dic;
- (NSMutableArray*)mArrPoint;
@end

/// What is written: an object, and its points.
WYL_API
@interface AnnotationBase : NSObject {
 @private
  AnnotationModel* annotationbase_;
  NSMutableArray* points_;
}
@property(nonatomic, retain) AnnotationModel* annotationbase;
@property(nonatomic, retain) NSMutableArray* points;
@end

WYL_API
@interface Model2JsonTool : NSObject
+ (NSDictionary*)getObjectData:(id)object;
+ (NSData*)getJSON:(id)object options:(NSJSONWritingOptions)options error:(NSError**)error;
+ (void)print:(id)object;
@end

#endif  // WYL_OBJC_ANNOTATIONMODEL_H_
