#ifndef WYL_OBJC_WYLVIDEORENDERERADAPTER_H_
#define WYL_OBJC_WYLVIDEORENDERERADAPTER_H_

#import "wyl/objc/wylvideorenderer.h"

/// A renderer, and the device whose video it shows. To see a participant in a `WYLVideoView`:
///
///   adapter = [[WYLVideoRendererAdapter alloc] initWithRenderer:view deviceId:@(camera.id.c_str()) isScreen:NO];
///   video->attachRender(camera.id, static_cast<qelv::wyl::IVideoRender*>(adapter.nativeVideoRenderer));
///   video->subscribe(camera.id);
///
/// Keep the adapter while that lasts. The kit's threads have no autorelease pool: in a listener, put an
/// `@autoreleasepool` around such lines.
__attribute__((visibility("default")))
@interface WYLVideoRendererAdapter : NSObject {
 @private
  NSString* deviceId_;
  id<WYLVideoRenderer> videoRenderer_;
  void* nativeVideoRenderer_;
  BOOL isScreen_;
}

@property(nonatomic, readonly) NSString* deviceId;
@property(nonatomic, readonly) id<WYLVideoRenderer> videoRenderer;
/// The `qelv::wyl::IVideoRender` that brings the video to the renderer for as long as this object lives.
@property(nonatomic, readonly) void* nativeVideoRenderer;
/// A shared screen, not a camera.
@property(nonatomic, readonly) BOOL isScreen;

/// Nil without a renderer.
- (instancetype)initWithRenderer:(id<WYLVideoRenderer>)renderer deviceId:(NSString*)deviceId isScreen:(BOOL)isScreen;

@end

#endif  // WYL_OBJC_WYLVIDEORENDERERADAPTER_H_
