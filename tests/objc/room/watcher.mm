#import "tests/objc/room/watcher.h"

#import "tests/objc/room/guest.h"

@implementation Watcher

- (void)dealloc {
  [videoId_ release];
  [super dealloc];
}

- (bool)sees {
  const int before = pictures;
  return wyltest::runLoopUntil([&] { return pictures > before; });
}

- (void)setSize:(CGSize)size {
  width = int(size.width);
  height = int(size.height);
}
- (void)renderFrame:(RTCVideoFrame*)frame {
  ++pictures;
}
- (void)fillBlack {
}

- (void)setMirror:(BOOL)mirror {
  isMirrored_ = mirror;
}
- (BOOL)getMirror {
  return isMirrored_;
}
- (void)setScalingType:(int)type {
}
- (int)getScalingType {
  return WYLScalingFit;
}
- (void)setVideoId:(NSString*)videoId {
  ASSIGNCOPY(videoId_, videoId);
}
- (NSString*)getVideoId {
  return videoId_;
}
- (CGRect)renderViewFrame {
  return NSZeroRect;
}

@end
