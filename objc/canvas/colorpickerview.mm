#import "wyl/objc/colorpickerview.h"

#include <algorithm>
#include <cmath>

#include "objc/canvas/shape.h"
#include "objc/platform/fonts.h"
#include "objc/platform/weak.h"

using platform::Strong;
using platform::Weak;

namespace {

constexpr double kMargin = 10, kSwatch = 28, kGap = 5, kCaption = 72;
constexpr int kMostWidth = 20;

NSArray* colourTable() {
  constexpr int kColours[][3] = {{254, 0, 6},   {235, 0, 134}, {252, 254, 6}, {0, 114, 49},
                                 {2, 163, 246}, {0, 0, 246},   {0, 0, 0}};
  NSMutableArray* const table = [NSMutableArray array];
  for (const auto [red, green, blue] : kColours) {
    [table addObject:[NSColor colorWithCalibratedRed:red / 255. green:green / 255. blue:blue / 255. alpha:1]];
  }
  return table;
}

/// The application's choice, or else that of the system. Chinese, if it is neither.
bool isEnglish() {
  NSString* language = [[NSUserDefaults standardUserDefaults] stringForKey:@"App_Language_Switch_Key"];
  if (!language) language = [[NSLocale currentLocale] objectForKey:NSLocaleLanguageCode];
  return [language isEqual:@"en"];
}

}  // namespace

struct ColorPickerViewParts {
  Weak<id<ColorPickerViewDelegate>> delegate;
  bool isEnglish = false;
  int lineWidth = 1;
  Strong<NSArray*> colours;
  Strong<NSColor*> selected;
  bool isSliding = false;
};

@implementation ColorPickerView

+ (ColorPickerView*)creatColorPicker:(NSRect)frame showInView:(NSView*)view lineWidth:(NSInteger)lineWidth {
  ColorPickerView* const picker = [[[self alloc] initWithFrame:frame lineWidth:lineWidth] autorelease];
  [view addSubview:picker];
  return picker;
}

+ (ColorPickerView*)sharedInstance:(NSRect)frame {
  static ColorPickerView* const picker = [[self alloc] initWithFrame:frame];
  return picker;
}

- (instancetype)initWithFrame:(NSRect)frame {
  return [self initWithFrame:frame lineWidth:3];
}

- (instancetype)initWithFrame:(NSRect)frame lineWidth:(CGFloat)lineWidth {
  self = [super initWithFrame:frame];
  if (!self) return nil;
  platform::useOtherFonts();
  parts_ = new ColorPickerViewParts;
  parts_->isEnglish = isEnglish();
  parts_->colours = colourTable();
  parts_->selected = [parts_->colours.get() objectAtIndex:0];
  self.lineWidth = static_cast<int>(lineWidth);
  return self;
}

- (void)dealloc {
  delete parts_;
  [super dealloc];
}

- (id<ColorPickerViewDelegate>)delegate {
  return parts_->delegate.load().autoreleased();
}
- (void)setDelegate:(id<ColorPickerViewDelegate>)delegate {
  parts_->delegate = delegate;
}

- (BOOL)isEN {
  return parts_->isEnglish;
}
- (void)setIsEN:(BOOL)isEnglish {
  parts_->isEnglish = isEnglish;
  [self setNeedsDisplay:YES];
}

- (int)lineWidth {
  return parts_->lineWidth;
}
- (void)setLineWidth:(int)lineWidth {
  parts_->lineWidth = std::clamp(lineWidth, 1, kMostWidth);
  [self setNeedsDisplay:YES];
}

- (NSArray*)arrColor {
  return parts_->colours.autoreleased();
}
- (void)setArrColor:(NSArray*)colours {
  parts_->colours = colours;
  [self setNeedsDisplay:YES];
}

- (NSColor*)selColor {
  return parts_->selected.autoreleased();
}
- (void)setSelColor:(NSColor*)colour {
  parts_->selected = colour;
  [self setNeedsDisplay:YES];
}

- (void)hidenColorPicker {
  [self removeFromSuperview];
}

#pragma mark - The pointer

- (BOOL)isFlipped {
  return YES;
}

- (BOOL)acceptsFirstMouse:(NSEvent*)event {
  return YES;
}

/// Smaller where there is no room for all.
- (NSRect)swatch:(NSUInteger)index {
  const double room =
      (NSWidth([self bounds]) - 2 * kMargin + kGap) / std::max<NSUInteger>(1, [parts_->colours.get() count]);
  const double size = std::min(kSwatch, room - kGap);
  return NSMakeRect(kMargin + index * (size + kGap), NSHeight([self bounds]) - kMargin - size, size, size);
}

/// From the thinnest line to the widest.
- (NSRect)slider {
  return NSMakeRect(kMargin + kCaption, kMargin, NSWidth([self bounds]) - 2 * kMargin - kCaption - 6, 16);
}

- (void)mouseDown:(NSEvent*)event {
  const NSPoint at = [self convertPoint:[event locationInWindow] fromView:nil];
  parts_->isSliding = NSPointInRect(at, NSInsetRect([self slider], -8, -6));
  if (parts_->isSliding) return [self mouseDragged:event];
  for (NSUInteger i = 0; i < [parts_->colours.get() count]; ++i) {
    if (!NSPointInRect(at, [self swatch:i])) continue;
    self.selColor = [parts_->colours.get() objectAtIndex:i];
    [self report];
  }
}

- (void)mouseDragged:(NSEvent*)event {
  if (!parts_->isSliding) return;
  const NSRect slider = [self slider];
  const double at = [self convertPoint:[event locationInWindow] fromView:nil].x;
  const int before = parts_->lineWidth;
  self.lineWidth = 1 + static_cast<int>(std::lround((kMostWidth - 1) * (at - NSMinX(slider)) / NSWidth(slider)));
  if (parts_->lineWidth != before) [self report];
}

- (void)report {
  [parts_->delegate.load().get() colorPicker:self selColor:self.selColor lineWidth:self.lineWidth];
}

#pragma mark - The picture

- (void)drawRect:(NSRect)rect {
  const NSRect panel = NSInsetRect([self bounds], .5, .5);
  NSBezierPath* const outline = [NSBezierPath bezierPathWithRoundedRect:panel xRadius:8 yRadius:8];
  [[NSColor whiteColor] set];
  [outline fill];
  [[NSColor colorWithCalibratedWhite:0.78 alpha:1] set];
  [outline stroke];

  NSString* const caption =
      [NSString stringWithFormat:@"%@:%d", parts_->isEnglish ? @"Width" : @"线宽", self.lineWidth];
  [caption drawAtPoint:NSMakePoint(kMargin, kMargin - 1)
        withAttributes:@{
          NSFontAttributeName : [NSFont systemFontOfSize:13],
          NSForegroundColorAttributeName : [NSColor colorWithCalibratedWhite:0.25 alpha:1]
        }];
  [self drawSlider:[self slider]];
  for (NSUInteger i = 0; i < [parts_->colours.get() count]; ++i) {
    [self drawSwatch:[self swatch:i] colour:[parts_->colours.get() objectAtIndex:i]];
  }
}

/// A wedge that shows how wide lines get, and a knob in the chosen colour.
- (void)drawSlider:(NSRect)slider {
  NSBezierPath* const wedge = canvas::roundPath();
  [wedge moveToPoint:NSMakePoint(NSMinX(slider), NSMidY(slider))];
  [wedge lineToPoint:NSMakePoint(NSMaxX(slider), NSMidY(slider) - 4)];
  [wedge lineToPoint:NSMakePoint(NSMaxX(slider), NSMidY(slider) + 4)];
  [wedge closePath];
  [[NSColor colorWithCalibratedWhite:0.85 alpha:1] set];
  [wedge fill];
  [wedge stroke];

  const double x = NSMinX(slider) + NSWidth(slider) * (self.lineWidth - 1) / (kMostWidth - 1);
  NSBezierPath* const knob = [NSBezierPath bezierPathWithOvalInRect:NSMakeRect(x - 7, NSMidY(slider) - 7, 14, 14)];
  [parts_->selected.get() set];
  [knob fill];
  [[NSColor whiteColor] set];
  [knob setLineWidth:2];
  [knob stroke];
}

- (void)drawSwatch:(NSRect)place colour:(NSColor*)colour {
  if ([colour isEqual:parts_->selected.get()]) {
    NSBezierPath* const ring = [NSBezierPath bezierPathWithOvalInRect:NSInsetRect(place, 1, 1)];
    [[NSColor colorWithCalibratedWhite:0.45 alpha:1] set];
    [ring setLineWidth:1.5];
    [ring stroke];
  }
  [colour set];
  [[NSBezierPath bezierPathWithOvalInRect:NSInsetRect(place, 4, 4)] fill];
}

@end
