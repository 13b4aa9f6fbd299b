#ifndef WYL_OBJC_ANNOTATIONMODEL_H_
#define WYL_OBJC_ANNOTATIONMODEL_H_

#import <AppKit/AppKit.h>

#include "wyl/export.h"
#import "wyl/objc/geometry.h"

/// What is drawn on a whiteboard travels as a JSON text (`WYLAnnotaion`). These classes are such a text taken apart:
/// their properties have the names of its members. Coordinates are those of the board.
WYL_API
@interface AnnotationPart : NSObject
/// Of a parsed text. What is missing, or of another kind, is 0 or empty.
- (instancetype)initWithDic:(NSDictionary*)dic;
@end

WYL_API
@interface AnnotationRect : AnnotationPart {
 @private
  float top_, bottom_, left_, right_;
}
@property(nonatomic, assign) float top;
@property(nonatomic, assign) float bottom;
@property(nonatomic, assign) float left;
@property(nonatomic, assign) float right;
@end

WYL_API
@interface DisplayRect : AnnotationRect
@end

WYL_API
@interface BoardRect : AnnotationRect
@end

/// A colour. Its parts go from 0 to 255.
WYL_API
@interface AnnotationColor : AnnotationPart {
 @private
  float a_, r_, g_, b_;
}
@property(nonatomic, assign) float a;
@property(nonatomic, assign) float r;
@property(nonatomic, assign) float g;
@property(nonatomic, assign) float b;
@end

WYL_API
@interface FillColor : AnnotationColor
@property(nonatomic, retain) NSColor* fillColor;  ///< The same as `r`, `g`, `b` and `a`.

+ (instancetype)drawFillColor:(NSColor*)color;
@end

WYL_API
@interface LineColor : AnnotationColor
@property(nonatomic, retain) NSColor* lineColor;  ///< The same as `r`, `g`, `b` and `a`.

/// `alpha`, from 0 to 1, takes the place of the colour's own.
+ (instancetype)drawLineColor:(NSColor*)color alpha:(CGFloat)alpha;
@end

WYL_API
@interface AnnotationPoint : AnnotationPart {
 @private
  float x_, y_;
}
@property(nonatomic, assign) float x;
@property(nonatomic, assign) float y;

+ (instancetype)drawPoint:(CGPoint)point;
@end

WYL_API
@interface TxtInfo : AnnotationPart {
 @private
  float font_size_;
  AnnotationColor* fontColor_;
  NSMutableArray* contents_;
}
@property(nonatomic, assign) float font_size;
@property(nonatomic, retain)
    AnnotationColor* fontColor;                         ///< The line's colour counts when nothing is to be seen of it.
@property(nonatomic, retain) NSMutableArray* contents;  ///< A string for each line.
@end

/// The place of an image on its board, and where it is on this computer, as soon as it is here.
WYL_API
@interface ImgInfo : AnnotationPart {
 @private
  float ox_, oy_, w_, h_, rotate_;
  NSString* file_;
}
@property(nonatomic, assign) float ox;
@property(nonatomic, assign) float oy;
@property(nonatomic, assign) float w;
@property(nonatomic, assign) float h;
@property(nonatomic, assign) float rotate;
@property(nonatomic, copy) NSString* file;
@end

WYL_API
@interface AnnotationModel : AnnotationPart {
 @private
  AnnotationRect* annotation_rect_;
  DisplayRect* display_rect_;
  BoardRect* object_rect_;
  NSString *annotation_id_, *object_id_, *user_id_;
  FillColor* fill_color_;
  LineColor* line_color_;
  NSInteger line_width_, line_arrow_, tool_type_;
  NSMutableArray* points_;
  TxtInfo* txtinfo_;
  ImgInfo* imginfo_;
}
@property(nonatomic, retain) AnnotationRect* annotation_rect_;
@property(nonatomic, retain) DisplayRect* display_rect_;
@property(nonatomic, retain) BoardRect* object_rect_;
@property(nonatomic, copy) NSString* annotation_id_;
@property(nonatomic, copy) NSString* object_id_;  ///< The board.
@property(nonatomic, copy) NSString* user_id_;    ///< Who drew it.
@property(nonatomic, retain) FillColor* fill_color_;
@property(nonatomic, retain) LineColor* line_color_;
@property(nonatomic, assign) NSInteger line_width_;
@property(nonatomic, assign) NSInteger line_arrow_;   ///< 4 has a head at the end, 6 one at both ends.
@property(nonatomic, assign) NSInteger tool_type_;    ///< See annotationtool.h.
@property(nonatomic, retain) NSMutableArray* points;  ///< Of `AnnotationPoint`.
@property(nonatomic, retain) TxtInfo* txtinfo;
@property(nonatomic, retain) ImgInfo* imginfo;

/// `points`, which are there from then on.
- (NSMutableArray*)mArrPoint;
@end

/// An annotation that is to be written. What is read becomes an `AnnotationModel` at once.
WYL_API
@interface AnnotationBase : AnnotationPart {
 @private
  AnnotationModel* annotationbase_;
  NSMutableArray* points_;
}
@property(nonatomic, retain) AnnotationModel* annotationbase;
@property(nonatomic, retain) NSMutableArray* points;  ///< Of `AnnotationPoint`.
@end

/// Writes the classes above.
WYL_API
@interface Model2JsonTool : NSObject
/// The members of a model; none for any other object.
+ (NSMutableDictionary*)getObjectData:(id)model;
/// A model, a list or a dictionary of them, as `NSJSONSerialization` takes it. Texts and numbers stay as they are.
+ (id)getObjectInternal:(id)value;
/// Of one model. For anything else, give `NSJSONSerialization` what `getObjectInternal:` answers.
+ (NSData*)getJSON:(id)model options:(NSJSONWritingOptions)options error:(NSError**)error;
/// To the log.
+ (void)print:(id)model;
@end

#endif  // WYL_OBJC_ANNOTATIONMODEL_H_
