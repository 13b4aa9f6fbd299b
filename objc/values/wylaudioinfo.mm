#include "objc/values/text.h"
#import "wyl/objc/wylaudio.h"

@implementation WYLAudioInfo

@synthesize inputLevel = inputLevel_, outputLevel = outputLevel_, activeStreams = activeStreams_;

- (instancetype)initWithNative:(const qelv::wyl::AudioInfo*)levels {
  self = [super init];
  if (!self) return nil;
  inputLevel_ = levels->inputLevel;
  outputLevel_ = levels->outputLevel;
  NSMutableDictionary* const streams = [[NSMutableDictionary alloc] init];
  for (const auto& [userId, level] : levels->activeStreams) {
    if (!userId.empty()) [streams setObject:[NSNumber numberWithInt:level] forKey:values::toObjC(userId)];
  }
  activeStreams_ = streams;
  return self;
}

- (void)dealloc {
  [activeStreams_ release];
  [super dealloc];
}

- (BOOL)isValid {
  return activeStreams_ != nil;
}

@end
