#ifndef WYL_OBJC_COLORPICKERVIEW_H_
#define WYL_OBJC_COLORPICKERVIEW_H_

#import <AppKit/AppKit.h>

#include "wyl/export.h"

@class ColorPickerView;

@protocol ColorPickerViewDelegate <NSObject>
/// The user has chosen another colour or line width.
- (void)colorPicker:(ColorPickerView*)picker selColor:(NSColor*)color lineWidth:(int)lineWidth;
@end

/// A panel to choose a colour and a line width from. It paints itself as large as it is: 246x76 is a good size.
WYL_API
@interface ColorPickerView : NSView {
 @private
  struct ColorPickerViewParts* parts_;
}
@property(nonatomic, assign) id<ColorPickerViewDelegate> delegate;  ///< Weak.
@property(nonatomic, assign) BOOL isEN;                             ///< Whether it is English, not Chinese.
@property(nonatomic, assign) int lineWidth;                         ///< From 1 to 20.
@property(nonatomic, retain) NSArray* arrColor;                     ///< `NSColor`: seven, unless it is set.
@property(nonatomic, retain) NSColor* selColor;

/// Adds itself to `view`.
+ (ColorPickerView*)creatColorPicker:(NSRect)frame showInView:(NSView*)view lineWidth:(NSInteger)lineWidth;
/// One for the whole application. Only the first call makes it, and looks at `frame`.
+ (ColorPickerView*)sharedInstance:(NSRect)frame;
- (instancetype)initWithFrame:(NSRect)frame lineWidth:(CGFloat)lineWidth;

/// Takes it out of its view. It can be added again.
- (void)hidenColorPicker;

@end

#endif  // WYL_OBJC_COLORPICKERVIEW_H_
