#ifndef WYL_OBJC_WYLANNOTAION_H_
#define WYL_OBJC_WYLANNOTAION_H_

#import "wyl/objc/wylmodule.h"

#ifdef __cplusplus
#include "wyl/imannotationinternal.h"
#endif

/// Drawing tools: `tool_type_` of an annotation.
enum {
  WYLToolMouse = 0x1,
  WYLToolLine = 0x2,
  WYLToolRectangle = 0x4,
  WYLToolEllipse = 0x8,
  WYLToolPen = 0x10,
  WYLToolPolygon = 0x20,
  WYLToolHighlightPoint = 0x40,
  WYLToolHighlightText = 0x80,
  WYLToolEraserLine = 0x100,
  WYLToolEraserRectangle = 0x200,
  WYLToolRhombus = 0x400,
  WYLToolArrow = 0x800,
  WYLToolTick = 0x1000,
  WYLToolCross = 0x2000,
  WYLToolImage = 0x4000,
  WYLToolLaser = 0x8000,
  WYLToolText = 0x10000,
};

/// What others draw.
@protocol WYLAnnotaionDelegate <NSObject>
@optional
- (void)onAnnotationAddNotifiy:(NSString*)boardId annotaionJson:(NSString*)json;
- (void)onAnnotationUpdateNotifiy:(NSString*)boardId annotaionId:(NSString*)annotationId annotaionJson:(NSString*)json;
- (void)onAnnotationDelNotifiy:(NSString*)boardId annotaionId:(NSString*)annotationId;
/// Everything that this user has drawn on the board is gone.
- (void)onAnnotationClearNotifiy:(NSString*)boardId userId:(NSString*)userId;
@end

/// What is drawn on the whiteboards of a room, as JSON texts: imannotationinternal.h says how they look. A
/// `WYLCanvasView` does all of this by itself.
WYL_API
@interface WYLAnnotaion : WYLModule {
 @private
  struct WYLAnnotaionParts* annotaion_;
}
@property(nonatomic, assign) id<WYLAnnotaionDelegate> delegate;  ///< Weak.

+ (WYLAnnotaion*)getAnnotaion:(WYLRoom*)room;

- (NSInteger)addAnnotation:(NSString*)boardId annotaionString:(NSString*)json;
- (NSInteger)removeAnnotationObj:(NSString*)boardId annotaionId:(NSString*)annotationId;
/// Not supported: `WYL_Error_Not_Implemented`. Remove the object and add the new one.
- (NSInteger)updateAnnotation:(NSString*)boardId
                  annotaionId:(NSString*)annotationId
          annotaionJsonString:(NSString*)json;

/// Takes back what the own user has done last.
- (NSInteger)undo:(NSString*)boardId;
- (NSInteger)redo:(NSString*)boardId;
/// Takes away all that the own user has drawn. That cannot be undone.
- (NSInteger)clear:(NSString*)boardId;

/// Everything that is to be seen: `AnnotationModel`.
- (NSArray*)internal_getAnnotaionList:(NSString*)boardId;

#ifdef __cplusplus
@property(nonatomic, readonly) qelv::wyl::IMAnnotationInternal* native;  ///< Its listener is this object's.
#endif
@end

#endif  // WYL_OBJC_WYLANNOTAION_H_
