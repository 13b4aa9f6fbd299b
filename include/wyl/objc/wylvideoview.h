#ifndef WYL_OBJC_WYLVIDEOVIEW_H_
#define WYL_OBJC_WYLVIDEOVIEW_H_

#import <AppKit/AppKit.h>

#import "wyl/objc/wylvideorenderer.h"

@class WYLVideoView;
@class RTCNSGLVideoView;
struct WYLVideoViewObservers;

/// Is told of the sizes of a video that somebody else shows. Called on threads of the kit.
@protocol WYLVideoRendererCallBacks <NSObject>
- (void)setSize:(CGSize)size;
@end

@protocol WYLFirstFrameCallBack <NSObject>
/// Called once for each time that the observer is set, on a thread of the kit.
- (void)onFirstFrameArrived:(WYLVideoView*)view;
@end

/// Shows a video. Views belong to the main thread, but what `WYLVideoRenderer` says of threads holds. The picture
/// covers whatever else is in its place, so names and buttons go beside it, and it stays when a view around this one is
/// hidden: hide this one.
__attribute__((visibility("default")))
@interface WYLVideoView : NSView<WYLVideoRenderer> {
 @private
  struct WYLVideoViewObservers* observers_;
  NSView* videoView_;
  RTCNSGLVideoView* rtcview_;
  CGRect originalFrame_;
}

@property(nonatomic, assign) id<WYLVideoRendererCallBacks> callback;        ///< Weak.
@property(nonatomic, assign) id<WYLFirstFrameCallBack> firstFrameCallback;  ///< Weak.
@property(nonatomic, readonly) NSView* videoView;
/// What draws; nil after `initForCallbacks:`.
@property(nonatomic, readonly) RTCNSGLVideoView* rtcview;
@property(nonatomic, assign) CGRect originalFrame;

- (instancetype)initWithFrame:(NSRect)frame;
- (instancetype)initWithFrame:(NSRect)frame pixelFormat:(NSOpenGLPixelFormat*)format;
/// Shows nothing, and tells `callback` the sizes of the video.
- (instancetype)initForCallbacks:(id<WYLVideoRendererCallBacks>)callback;

- (NSView*)getVideoView;

@end

#endif  // WYL_OBJC_WYLVIDEOVIEW_H_
