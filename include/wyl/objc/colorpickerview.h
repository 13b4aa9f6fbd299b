#ifndef WYL_OBJC_COLORPICKERVIEW_H_
#define WYL_OBJC_COLORPICKERVIEW_H_

#import <AppKit/AppKit.h>

#include "wyl/export.h"

/// Seven colours and a line width to choose from.
WYL_API
@interface ColorPickerView : NSView {
 @private
  struct ColorPickerViewParts* parts_;
}
@property(nonatomic, assign) BOOL isEN;
@property(nonatomic, assign) int lineWidth;
@property(nonatomic, retain) NSArray* arrColor;
@property(nonatomic, retain) NSColor* selColor;

/// Adds itself to `view`.
+ (ColorPickerView*)creatColorPicker:(NSRect)frame showInView:(NSView*)view lineWidth:(NSInteger)lineWidth;
+ (ColorPickerView*)sharedInstance:(NSRect)frame;
- (instancetype)initWithFrame:(NSRect)frame lineWidth:(CGFloat)lineWidth;
- (void)hidenColorPicker;

#ifdef __BLOCKS__
/// A block on this platform does not keep alive what it uses.
- (void)handleSelColorAndLineWidth:(void (^)(NSColor* color, int lineWidth))block;
#endif
@end

#endif  // WYL_OBJC_COLORPICKERVIEW_H_
