#import "wyl/objc/wylvideorendereradapter.h"

#import "objc/platform/dispatch.h"
#import "objc/video/nativeadapter.h"

@implementation WYLVideoRendererAdapter

@synthesize deviceId = deviceId_;
@synthesize videoRenderer = videoRenderer_;
@synthesize nativeVideoRenderer = nativeVideoRenderer_;
@synthesize isScreen = isScreen_;

- (instancetype)initWithRenderer:(id<WYLVideoRenderer>)renderer deviceId:(NSString*)deviceId isScreen:(BOOL)isScreen {
  self = [super init];
  if (!renderer) {
    [self release];
    return nil;
  }
  videoRenderer_ = [renderer retain];
  deviceId_ = [deviceId copy];
  isScreen_ = isScreen;
  nativeVideoRenderer_ = static_cast<qelv::wyl::IVideoRender*>(new rtcapi::RTCVideoRendererNativeAdapter(self));
  return self;
}

- (void)dealloc {
  // The thread may be one that brings a picture, for which the render waits.
  if (!platform::mayDealloc(self, [WYLVideoRendererAdapter class])) return;
  delete static_cast<qelv::wyl::IVideoRender*>(nativeVideoRenderer_);
  [videoRenderer_ release];
  [deviceId_ release];
  [super dealloc];
}

@end
