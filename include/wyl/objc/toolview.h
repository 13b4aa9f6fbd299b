#ifndef WYL_OBJC_TOOLVIEW_H_
#define WYL_OBJC_TOOLVIEW_H_

#import <AppKit/AppKit.h>

#import "wyl/objc/colorpickerview.h"

@class ToolView;

@protocol ToolViewDelegate <NSObject>
/// The user has chosen a tool, by its Chinese name, a colour or a line width, or has opened or closed the strip.
- (void)toolView:(ToolView*)tools
        selTitle:(NSString*)title
        selColor:(NSColor*)color
       lineWidth:(NSInteger)lineWidth
          isOpen:(BOOL)isOpen;
@end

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
@property(nonatomic, copy) NSString* title;  ///< Its Chinese name, which is its name also where another is shown.
@property(nonatomic, copy) NSString* icon;
@property(nonatomic, copy) NSString* displayTitle;

/// Everything that a `WYLCanvasView` can draw with. The strip has the most common ones, unless `toolArr` is set.
+ (NSArray*)allTools;
@end

/// The tools to draw with, for a `WYLCanvasView`: a round button that opens and closes a strip. Its titles are Chinese,
/// or English when the user default "App_Language_Switch_Key" is "en".
WYL_API
@interface ToolView : NSView <ColorPickerViewDelegate> {
 @private
  struct ToolViewParts* parts_;
}
@property(nonatomic, assign) id<ToolViewDelegate> delegate;  ///< Weak. A canvas that gets the tools becomes it.
@property(nonatomic, assign) NSView* showView;               ///< Weak.
@property(nonatomic, retain) ColorPickerView* colorPicker;   ///< Opens with the colour; made when none is set.
@property(nonatomic, retain) NSArray* toolArr;               ///< `ToolModel`
@property(nonatomic, retain) NSColor* selColor;
@property(nonatomic, copy) NSString* selTitle;
@property(nonatomic, assign) NSInteger lineWidth;

/// Adds itself to `view`.
- (instancetype)initWithFrame:(NSRect)frame showInView:(NSView*)view isSelfBoard:(BOOL)isSelfBoard;
/// Opens or closes the strip.
- (void)popTool:(id)sender;
- (void)openTool;
/// Closes the choice of colours.
- (void)resetSubviews;

@end

#endif  // WYL_OBJC_TOOLVIEW_H_
