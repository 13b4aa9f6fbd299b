#import "wyl/objc/wylvideoview.h"

#include <algorithm>
#include <cstdint>

#import "objc/platform/dispatch.h"
#import "objc/platform/mainloop.h"
#import "objc/platform/weak.h"
#import "objc/video/rtcnsglvideoview.h"

/// The objects that are told of the video, neither of which the view owns.
struct WYLVideoViewObservers {
  platform::Weak<id<WYLVideoRendererCallBacks>> callback;
  platform::Weak<id<WYLFirstFrameCallBack>> firstFrame;
};

namespace {

/// At least one pixel: there are no windows without.
int scaled(int length, int to, int from) { return std::max(1, static_cast<int>(int64_t{length} * to / from)); }

/// Whether a video has bars above and below it in a view.
bool isWider(int videoWidth, int videoHeight, int viewWidth, int viewHeight) {
  return int64_t{videoWidth} * viewHeight >= int64_t{videoHeight} * viewWidth;
}

}  // namespace

@interface WYLVideoView () <RTCNSGLVideoViewDelegate>
@end

@implementation WYLVideoView

@synthesize videoView = videoView_;
@synthesize rtcview = rtcview_;
@synthesize originalFrame = originalFrame_;

- (instancetype)initWithFrame:(NSRect)frame {
  (void)platform::startMainLoop();  // Before the format.
  NSOpenGLPixelFormatAttribute attributes[] = {NSOpenGLPFADoubleBuffer, {}};
  return [self initWithFrame:frame
                 pixelFormat:[[[NSOpenGLPixelFormat alloc] initWithAttributes:attributes] autorelease]];
}

- (instancetype)initWithFrame:(NSRect)frame pixelFormat:(NSOpenGLPixelFormat*)format {
  (void)platform::startMainLoop();
  self = [super initWithFrame:frame];
  if (!self) return nil;
  observers_ = new WYLVideoViewObservers;
  rtcview_ = [[RTCNSGLVideoView alloc] initWithFrame:[self bounds] pixelFormat:format];
  rtcview_.delegate = self;
  [self addSubview:rtcview_];
  return self;
}

- (instancetype)initForCallbacks:(id<WYLVideoRendererCallBacks>)callback {
  (void)platform::startMainLoop();
  self = [super initWithFrame:NSZeroRect];
  if (!self) return nil;
  observers_ = new WYLVideoViewObservers;
  self.callback = callback;
  return self;
}

- (void)dealloc {
  if (!platform::mayDealloc(self, [WYLVideoView class])) return;
  [rtcview_ release];
  delete observers_;
  [super dealloc];
}

- (id<WYLVideoRendererCallBacks>)callback {
  return observers_->callback.load().autoreleased();
}

- (void)setCallback:(id<WYLVideoRendererCallBacks>)callback {
  observers_->callback = callback;
}

- (id<WYLFirstFrameCallBack>)firstFrameCallback {
  return observers_->firstFrame.load().autoreleased();
}

- (void)setFirstFrameCallback:(id<WYLFirstFrameCallBack>)callback {
  observers_->firstFrame = callback;
}

- (void)setHidden:(BOOL)isHidden {
  [super setHidden:isHidden];
  [rtcview_ setHidden:isHidden];
}

#pragma mark - Layout

- (void)setFrame:(NSRect)frame {
  if (NSEqualRects(frame, [self frame])) return;
  [super setFrame:frame];
  [self resetRtcView];
}

- (void)setFrameSize:(NSSize)size {
  [super setFrameSize:size];
  [self resetRtcView];
}

- (void)resetRtcView {
  if (rtcview_) [self resetVVsize:rtcview_.videoSize];
}

- (void)videoView:(id)videoView didChangeVideoSize:(CGSize)size {
  [self resetVVsize:size];
}

- (void)resetVVsize:(CGSize)video {
  const int width = video.width, height = video.height;
  const int viewWidth = [self bounds].size.width, viewHeight = [self bounds].size.height;
  [rtcview_ setFrame:[self getRenderViewRect:width hVideo:height wView:viewWidth hView:viewHeight]];
  rtcview_.videoRenderRect = [self getRenderVideoRect:width hVideo:height wView:viewWidth hView:viewHeight];
  [self setNeedsDisplay:YES];
}

/// The part of this view that the video covers.
- (CGRect)getRenderViewRect:(int)w hVideo:(int)h wView:(int)W hView:(int)H {
  if (!rtcview_ || w < 1 || h < 1 || W < 1 || H < 1) return NSZeroRect;
  if ([rtcview_ getScalingType] != WYLScalingFit) return CGRectMake(0, 0, W, H);
  if (isWider(w, h, W, H)) {
    const int gap = H - scaled(h, W, w), y = gap / 2;
    return CGRectMake(0, y, W, H - gap);
  }
  const int gap = W - scaled(w, H, h), x = gap / 2;
  return CGRectMake(x, 0, W - gap, H);
}

/// The part of the video that is seen.
- (CGRect)getRenderVideoRect:(int)w hVideo:(int)h wView:(int)W hView:(int)H {
  if (w < 1 || h < 1 || W < 1 || H < 1) return NSZeroRect;
  if ([rtcview_ getScalingType] != WYLScalingFill) return CGRectMake(0, 0, w, h);
  if (isWider(w, h, W, H)) {
    const int gap = w - scaled(W, h, H), x = gap / 2;
    return CGRectMake(x, 0, w - gap, h);
  }
  const int gap = h - scaled(H, w, W), y = gap / 2;
  return CGRectMake(0, y, w, h - gap);
}

#pragma mark - The video

- (void)setSize:(CGSize)size {
  [rtcview_ setSize:size];
  const auto observer = observers_->callback.load();
  @autoreleasepool {
    [observer.get() setSize:size];
  }
}

- (void)renderFrame:(RTCVideoFrame*)frame {
  if (!frame) return;
  if (const auto observer = observers_->firstFrame.load()) {
    observers_->firstFrame = nil;  // It may ask for the next one.
    NSLog(@"WYLVideoView.renderFrame first frame comming, id=%@", [self getVideoId]);
    @autoreleasepool {
      [observer.get() onFirstFrameArrived:self];
    }
  }
  [rtcview_ renderFrame:frame];
}

- (void)fillBlack {
  [rtcview_ fillBlack];
}

- (void)setMirror:(BOOL)mirror {
  [rtcview_ setMirror:mirror];
}

- (BOOL)getMirror {
  return [rtcview_ getMirror];
}

- (void)setScalingType:(int)type {
  [rtcview_ setScalingType:type];
  [self resetRtcView];
}

- (int)getScalingType {
  return [rtcview_ getScalingType];
}

- (void)setVideoId:(NSString*)videoId {
  [rtcview_ setVideoId:videoId];
  if (!videoId) [rtcview_ fillBlack];
}

- (NSString*)getVideoId {
  return [rtcview_ getVideoId];
}

- (CGRect)renderViewFrame {
  return rtcview_ ? rtcview_.videoRenderRect : NSZeroRect;
}

- (NSView*)getVideoView {
  return rtcview_;
}

@end
