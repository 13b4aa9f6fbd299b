#import "wyl/objc/wylwhiteboardinfo.h"

#include <cmath>

#include "objc/values/copier.h"

using qelv::wyl::tagColor;
using qelv::wyl::Whiteboard;

namespace {

/// Nil for a colour that has no such parts, as a pattern.
NSColor* withParts(NSColor* color) { return [color colorUsingColorSpaceName:NSCalibratedRGBColorSpace]; }

uint8_t toByte(CGFloat part) { return static_cast<uint8_t>(std::lround(part * 255)); }

}  // namespace

@implementation WYLWhiteboardInfo

@synthesize boardId = boardId_, userId = userId_, title = title_, desc = desc_, width = width_, height = height_,
            windowId = windowId_, color = color_, bgUrl = bgUrl_;

- (void)copy:(values::Copier)copy record:(Whiteboard&)record {
  copy(boardId_, record.boardId);
  copy(userId_, record.ownerId);
  copy(title_, record.title);
  copy(desc_, record.desc);
  copy(width_, record.width);
  copy(height_, record.height);
  copy(bgUrl_, record.bgUrl);
}

- (instancetype)initWithNative:(const Whiteboard*)board {
  self = [super init];
  if (!self) return nil;
  Whiteboard record = *board;
  [self copy:values::Copier::toObject record:record];
  const tagColor color = record.color;
  self.color = [NSColor colorWithCalibratedRed:color.red() / 255.
                                         green:color.green() / 255.
                                          blue:color.blue() / 255.
                                         alpha:color.alpha() / 255.];
  return self;
}

- (Whiteboard)toCpp {
  Whiteboard record;
  [self copy:values::Copier::toRecord record:record];
  if (NSColor* const color = withParts(color_)) {
    record.color = tagColor(toByte([color redComponent]), toByte([color greenComponent]), toByte([color blueComponent]),
                            toByte([color alphaComponent]));
  }
  return record;
}

- (void)dealloc {
  for (const id part : {(id)boardId_, (id)userId_, (id)title_, (id)desc_, (id)color_, (id)bgUrl_}) [part release];
  [super dealloc];
}

- (BOOL)isEqual:(id)other {
  return other == self ||
         ([other isKindOfClass:[WYLWhiteboardInfo class]] && [boardId_ isEqual:[(WYLWhiteboardInfo*)other boardId]]);
}
- (NSUInteger)hash {
  return [boardId_ hash];
}

- (NSString*)description {
  return [NSString stringWithFormat:@"<WYLWhiteboardInfo: tilte = %@ userid = %@ baordid = %@ desc = %@ width =%lu "
                                    @"height = %lu color = %@",
                                    title_, userId_, boardId_, desc_, width_, height_, color_];
}

@end
