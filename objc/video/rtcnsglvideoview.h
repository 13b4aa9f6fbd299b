#ifndef OBJC_VIDEO_RTCNSGLVIDEOVIEW_H_
#define OBJC_VIDEO_RTCNSGLVIDEOVIEW_H_

#import <AppKit/AppKit.h>

#include <atomic>
#include <memory>
#include <mutex>

#import "objc/platform/displaylink.h"
#import "objc/platform/glwindow.h"
#import "objc/platform/rtcshader.h"
#import "objc/platform/rtctexturecache.h"
#import "objc/platform/weak.h"
#import "wyl/objc/wylvideorenderer.h"

@protocol RTCVideoViewDelegate <NSObject>
/// On the main thread.
- (void)videoView:(id)videoView didChangeVideoSize:(CGSize)size;
@end

@protocol RTCNSGLVideoViewDelegate <RTCVideoViewDelegate>
@end

/// Draws the last picture that it was given over its whole area, on a display link of its own, which has nothing to do
/// while nothing changes.
///
/// Whoever touches the context holds `contextLock_`, and lets go of the context before that. Views are freed on the
/// main thread, whoever releases them last: that waits until the display link has drawn.
@interface RTCNSGLVideoView : NSOpenGLView <WYLVideoRenderer> {
 @private
  std::unique_ptr<CVDisplayLink> displayLink_;
  std::atomic<bool> isDrawn_;     // The last picture, as it is to look.
  std::atomic<bool> isReshaped_;  // The window, since the last drawing.

  std::recursive_mutex contextLock_;
  id<RTCVideoViewShading> shader_;
  RTCI420TextureCache* i420TextureCache_;
  RTCVideoFrame* lastDrawnFrame_;
  std::unique_ptr<platform::GlWindow> glWindow_;

  std::mutex valuesLock_;  // Held for no longer than it takes to read or write what follows.
  RTCVideoFrame* videoFrame_;
  CGSize videoSize_;
  CGSize viewSize_;
  CGRect videoRenderRect_;
  BOOL mirror_;

  // Of the main thread.
  platform::Weak<id<RTCNSGLVideoViewDelegate>> delegate_;
  NSString* videoId_;
  int scaling_;
}

@property(nonatomic, assign) id<RTCNSGLVideoViewDelegate> delegate;  ///< Weak.
/// The size that `setSize:` told last.
@property(nonatomic, readonly) CGSize videoSize;
/// The part of the video that fills the view, in pixels of the turned picture. All of it when this is empty.
@property(nonatomic, assign) CGRect videoRenderRect;

- (instancetype)initWithFrame:(NSRect)frame pixelFormat:(NSOpenGLPixelFormat*)format;
- (instancetype)initWithFrame:(NSRect)frame
                  pixelFormat:(NSOpenGLPixelFormat*)format
                       shader:(id<RTCVideoViewShading>)shader;

@end

#endif  // OBJC_VIDEO_RTCNSGLVIDEOVIEW_H_
