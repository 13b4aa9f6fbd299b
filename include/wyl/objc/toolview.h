#ifndef WYL_OBJC_TOOLVIEW_H_
#define WYL_OBJC_TOOLVIEW_H_

#import <AppKit/AppKit.h>

#include "wyl/export.h"

@class ColorPickerView;

/// A tool in the strip.
WYL_API
@interface ToolModel : NSObject {
 @private
  BOOL isSel_;
  NSString* title_;
  NSString* icon_;
  NSString* displayTitle_;
}
@property(nonatomic, assign) BOOL isSel;
@property(nonatomic, copy) NSString* title;  ///< Its Chinese name, also where another is shown.
@property(nonatomic, copy) NSString* icon;
@property(nonatomic, copy) NSString* displayTitle;
@end

/// The tools to draw with, for a `WYLCanvasView`: a round button that opens and closes a strip. Its titles are Chinese,
/// or English when the user default "App_Language_Switch_Key" is "en".
WYL_API
@interface ToolView : NSView {
 @private
  struct ToolViewParts* parts_;
}
@property(nonatomic, retain) ColorPickerView* colorPicker;
@property(nonatomic, assign) NSView* showView;  ///< Weak.
@property(nonatomic, retain) NSArray* toolArr;  ///< `ToolModel`
@property(nonatomic, retain) NSColor* selColor;
@property(nonatomic, copy) NSString* selTitle;
@property(nonatomic, assign) NSInteger lineWidth;

/// Adds itself to `view`.
- (instancetype)initWithFrame:(NSRect)frame showInView:(NSView*)view isSelfBoard:(BOOL)isSelfBoard;
- (void)popTool:(id)sender;
- (void)openTool;
- (void)resetSubviews;

#ifdef __BLOCKS__
/// A block on this platform does not keep alive what it uses.
- (void)handleToolSelectIndex:(void (^)(NSString* title, NSColor* color, NSInteger lineWidth, BOOL isOpen))block;
#endif
@end

#endif  // WYL_OBJC_TOOLVIEW_H_
