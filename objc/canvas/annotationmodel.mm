#import "wyl/objc/annotationmodel.h"

#include <algorithm>
#include <cmath>
#include <type_traits>

namespace {

/// Copies the members of a model from a parsed text, or into one that is to be written. Texts come from other
/// participants: what is not of the right kind counts as missing.
class Members {
 public:
  explicit Members(NSDictionary* source) : source_([source isKindOfClass:[NSDictionary class]] ? source : nil) {}
  static Members writingTo(NSMutableDictionary* target) {
    Members members(nil);
    members.target_ = target;
    return members;
  }

  template <typename Value>
  void operator()(NSString* name, Value& value) const {
    if constexpr (std::is_arithmetic_v<Value>) {
      if (target_) return [target_ setObject:@(value) forKey:name];
      value = static_cast<Value>(number(name));
    } else {
      if (target_) return write(name, value);
      [value release];
      value = [read(name, value) retain];
    }
  }

  /// A list whose entries are of one class.
  void operator()(NSString* name, NSMutableArray*& list, Class kind) const {
    if (target_) return write(name, list);
    [list release];
    list = [[NSMutableArray alloc] init];
    const bool isModel = [kind isSubclassOfClass:[AnnotationPart class]];
    for (const id entry in member(name, [NSArray class])) {
      const id value = isModel ? [[[kind alloc] initWithDic:entry] autorelease] : entry;
      if ([value isKindOfClass:kind]) [list addObject:value];
    }
  }

  NSDictionary* object(NSString* name) const { return member(name, [NSDictionary class]); }

 private:
  id member(NSString* name, Class kind) const {
    const id value = [source_ objectForKey:name];
    return [value isKindOfClass:kind] ? value : nil;
  }

  double number(NSString* name) const {
    const double value = [member(name, [NSNumber class]) doubleValue];
    return std::isfinite(value) ? std::clamp(value, -1e9, 1e9) : 0;
  }

  NSString* read(NSString* name, NSString* /*former*/) const { return member(name, [NSString class]); }
  template <typename Part>
  Part* read(NSString* name, Part* /*former*/) const {
    return [[[Part alloc] initWithDic:object(name)] autorelease];
  }

  void write(NSString* name, id value) const {
    [target_ setObject:[Model2JsonTool getObjectInternal:value] forKey:name];
  }

  NSDictionary* source_;
  NSMutableDictionary* target_ = nil;
};

}  // namespace

@interface AnnotationPart (Members)
- (void)copyMembers:(const Members&)members;
@end

@implementation AnnotationPart

- (instancetype)initWithDic:(NSDictionary*)dic {
  self = [super init];
  if (self) [self copyMembers:Members(dic)];
  return self;
}

- (void)copyMembers:(const Members&)members {
}

@end

@implementation AnnotationRect

@synthesize top = top_;
@synthesize bottom = bottom_;
@synthesize left = left_;
@synthesize right = right_;

- (void)copyMembers:(const Members&)members {
  members(@"top", top_);
  members(@"bottom", bottom_);
  members(@"left", left_);
  members(@"right", right_);
}

@end

@implementation DisplayRect
@end

@implementation BoardRect
@end

@implementation AnnotationColor

@synthesize a = a_;
@synthesize r = r_;
@synthesize g = g_;
@synthesize b = b_;

- (void)copyMembers:(const Members&)members {
  members(@"a", a_);
  members(@"r", r_);
  members(@"g", g_);
  members(@"b", b_);
}

- (NSColor*)color {
  return [NSColor colorWithCalibratedRed:r_ / 255 green:g_ / 255 blue:b_ / 255 alpha:a_ / 255];
}

/// Stays as it is for what is no colour, but a pattern.
- (void)setColor:(NSColor*)color {
  NSColor* const rgb = [color colorUsingColorSpaceName:NSCalibratedRGBColorSpace];
  if (!rgb) return;
  r_ = 255 * [rgb redComponent];
  g_ = 255 * [rgb greenComponent];
  b_ = 255 * [rgb blueComponent];
  a_ = 255 * [rgb alphaComponent];
}

@end

@implementation FillColor

+ (instancetype)drawFillColor:(NSColor*)color {
  FillColor* const part = [[[self alloc] init] autorelease];
  part.fillColor = color;
  return part;
}

- (NSColor*)fillColor {
  return [self color];
}

- (void)setFillColor:(NSColor*)color {
  [self setColor:color];
}

@end

@implementation LineColor

+ (instancetype)drawLineColor:(NSColor*)color alpha:(CGFloat)alpha {
  LineColor* const part = [[[self alloc] init] autorelease];
  part.lineColor = [color colorWithAlphaComponent:alpha];
  return part;
}

- (NSColor*)lineColor {
  return [self color];
}

- (void)setLineColor:(NSColor*)color {
  [self setColor:color];
}

@end

@implementation AnnotationPoint

@synthesize x = x_;
@synthesize y = y_;

+ (instancetype)drawPoint:(CGPoint)point {
  AnnotationPoint* const part = [[[self alloc] init] autorelease];
  part.x = point.x;
  part.y = point.y;
  return part;
}

- (void)copyMembers:(const Members&)members {
  members(@"x", x_);
  members(@"y", y_);
}

@end

@implementation TxtInfo

@synthesize font_size = font_size_;
@synthesize fontColor = fontColor_;
@synthesize contents = contents_;

- (instancetype)initWithDic:(NSDictionary*)dic {
  self = [super initWithDic:dic];
  font_size_ = std::trunc(font_size_);
  return self;
}

- (void)dealloc {
  [fontColor_ release];
  [contents_ release];
  [super dealloc];
}

- (void)copyMembers:(const Members&)members {
  members(@"font_size", font_size_);
  members(@"fontColor", fontColor_);
  members(@"contents", contents_, [NSString class]);
}

@end

@implementation ImgInfo

@synthesize ox = ox_;
@synthesize oy = oy_;
@synthesize w = w_;
@synthesize h = h_;
@synthesize rotate = rotate_;
@synthesize file = file_;

- (void)dealloc {
  [file_ release];
  [super dealloc];
}

- (void)copyMembers:(const Members&)members {
  members(@"ox", ox_);
  members(@"oy", oy_);
  members(@"w", w_);
  members(@"h", h_);
  members(@"rotate", rotate_);
  members(@"file", file_);
}

@end

@implementation AnnotationModel

@synthesize annotation_rect_ = annotation_rect_;
@synthesize display_rect_ = display_rect_;
@synthesize object_rect_ = object_rect_;
@synthesize annotation_id_ = annotation_id_;
@synthesize object_id_ = object_id_;
@synthesize user_id_ = user_id_;
@synthesize fill_color_ = fill_color_;
@synthesize line_color_ = line_color_;
@synthesize line_width_ = line_width_;
@synthesize line_arrow_ = line_arrow_;
@synthesize tool_type_ = tool_type_;
@synthesize points = points_;
@synthesize txtinfo = txtinfo_;
@synthesize imginfo = imginfo_;

- (instancetype)initWithDic:(NSDictionary*)dic {
  if (!dic) return [self init];
  const Members document(dic);
  self = [super initWithDic:document.object(@"annotationbase")];
  document(@"points", points_, [AnnotationPoint class]);
  return self;
}

- (void)dealloc {
  [annotation_rect_ release];
  [display_rect_ release];
  [object_rect_ release];
  [annotation_id_ release];
  [object_id_ release];
  [user_id_ release];
  [fill_color_ release];
  [line_color_ release];
  [points_ release];
  [txtinfo_ release];
  [imginfo_ release];
  [super dealloc];
}

/// The points are beside these: `AnnotationBase` has them.
- (void)copyMembers:(const Members&)members {
  members(@"annotation_rect_", annotation_rect_);
  members(@"display_rect_", display_rect_);
  members(@"object_rect_", object_rect_);
  members(@"annotation_id_", annotation_id_);
  members(@"object_id_", object_id_);
  members(@"user_id_", user_id_);
  members(@"fill_color_", fill_color_);
  members(@"line_color_", line_color_);
  members(@"line_width_", line_width_);
  members(@"line_arrow_", line_arrow_);
  members(@"tool_type_", tool_type_);
  members(@"txtinfo", txtinfo_);
  members(@"imginfo", imginfo_);
}

- (NSMutableArray*)mArrPoint {
  if (!points_) points_ = [[NSMutableArray alloc] init];
  return points_;
}

@end

@implementation AnnotationBase

@synthesize annotationbase = annotationbase_;
@synthesize points = points_;

- (void)dealloc {
  [annotationbase_ release];
  [points_ release];
  [super dealloc];
}

- (void)copyMembers:(const Members&)members {
  members(@"annotationbase", annotationbase_);
  members(@"points", points_, [AnnotationPoint class]);
}

@end

@implementation Model2JsonTool

+ (NSMutableDictionary*)getObjectData:(id)model {
  NSMutableDictionary* const data = [NSMutableDictionary dictionary];
  if ([model isKindOfClass:[AnnotationPart class]]) [model copyMembers:Members::writingTo(data)];
  return data;
}

+ (id)getObjectInternal:(id)value {
  if (!value) return [NSNull null];
  for (const Class kind : {[NSString class], [NSNumber class], [NSNull class]}) {
    if ([value isKindOfClass:kind]) return value;
  }
  if ([value isKindOfClass:[NSArray class]]) {
    NSMutableArray* const list = [NSMutableArray array];
    for (const id entry in value) [list addObject:[self getObjectInternal:entry]];
    return list;
  }
  if (![value isKindOfClass:[NSDictionary class]]) return [self getObjectData:value];
  NSMutableDictionary* const members = [NSMutableDictionary dictionary];
  for (const id name in value) {
    [members setObject:[self getObjectInternal:[value objectForKey:name]] forKey:name];
  }
  return members;
}

+ (NSData*)getJSON:(id)model options:(NSJSONWritingOptions)options error:(NSError**)error {
  return [NSJSONSerialization dataWithJSONObject:[self getObjectData:model] options:options error:error];
}

+ (void)print:(id)model {
  NSLog(@"%@", [self getObjectData:model]);
}

@end
