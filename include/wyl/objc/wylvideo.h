#ifndef WYL_OBJC_WYLVIDEO_H_
#define WYL_OBJC_WYLVIDEO_H_

#import "wyl/objc/cvpixelbuffer.h"
#import "wyl/objc/wyldevice.h"
#import "wyl/objc/wylmodule.h"
#import "wyl/objc/wylvideorenderer.h"

#ifdef __cplusplus
#include "wyl/imvideo.h"
#endif

@class WYLFakeVideoCapturer;
@class WYLRenderAdapters;
@class WYLVideoView;
@protocol WYLVideoRendererCallBacks;

@protocol WYLVideoDelegate <NSObject>
@optional
/// Of anybody's camera. `WYLDeviceNone`: it is gone.
- (void)onCameraStatusNotify:(int)status deviceId:(NSString*)deviceId;
/// Another participant has called `updateCameraData:level:description:`.
- (void)onCameraDataNotify:(NSInteger)level description:(NSString*)description deviceId:(NSString*)deviceId;
/// Another participant has published a camera, which can be subscribed from now on.
- (void)onPublishCameraNotify:(WYLCamera*)camera;
/// A published camera has ended, an own one, too.
- (void)onUnpublishCameraNotify:(WYLCamera*)camera;
- (void)onSubscribeResult:(NSInteger)result deviceId:(NSString*)deviceId;
- (void)onUnsubscribeResult:(NSInteger)result deviceId:(NSString*)deviceId;
- (void)onPublishLocalResult:(NSInteger)result deviceId:(NSString*)deviceId;
- (void)onUnpublishLocalResult:(NSInteger)result deviceId:(NSString*)deviceId;
/// The size that an own camera is sent with.
- (void)onCameraCapabilityNotify:(NSString*)deviceId width:(NSInteger)width height:(NSInteger)height fps:(NSInteger)fps;
@end

/// Cameras in a room: looks at the own ones, publishes them, watches those of others. A renderer is a `WYLVideoView`,
/// or whatever else shows a video.
WYL_API
@interface WYLVideo : WYLModule {
 @private
  struct WYLVideoParts* video_;
}
@property(nonatomic, assign) id<WYLVideoDelegate> delegate;        ///< Weak.
@property(nonatomic, readonly) NSMutableArray* publishedCameras;   ///< `WYLCamera`. Each call makes a new list.
@property(nonatomic, readonly) NSMutableArray* subscribedCameras;  ///< The same.
@property(nonatomic, assign) WYLRenderAdapters* adapters;          ///< Weak.
@property(nonatomic, retain) WYLVideoView* callbacksview;

+ (WYLVideo*)getVideo:(WYLRoom*)room;

/// The planes of a picture, one after the other. -1 when one of them is nil.
+ (NSInteger)nv12ConvertPixelBuffer:(CVPixelBufferRef)pixelBuffer toData:(NSMutableData*)data;

// To look at an own camera without publishing it. The renderer may be nil.

- (NSInteger)previewLocalCamera:(id<WYLVideoRenderer>)renderer;
- (NSInteger)previewLocalCamera:(int)cameraType render:(id<WYLVideoRenderer>)renderer;
- (NSInteger)previewLocalCamera:(WYLCamera*)camera
                       capturer:(WYLFakeVideoCapturer*)capturer
                         render:(id<WYLVideoRenderer>)renderer;
- (NSInteger)unpreviewLocalCamera;
- (NSInteger)unpreviewLocalCamera:(NSString*)deviceId;

// To show an own camera to the others.

- (NSInteger)publishLocalCamera;
- (NSInteger)publishLocalCamera:(int)cameraType;
- (NSInteger)publishLocalCameraWithCamera:(WYLCamera*)camera;
/// What the application feeds, as a camera of its own.
- (NSInteger)publishLocalCamera:(WYLCamera*)camera capturer:(WYLFakeVideoCapturer*)capturer;
- (NSInteger)unpublishLocalCamera;
- (NSInteger)unpublishLocalCamera:(NSString*)deviceId;
- (BOOL)ispublishLocalCamera;
/// From the front to the back, or the other way. 1008 for cameras that are neither, as most on a desk:
/// `publishLocalCameraWithCamera:` puts another one in the place of the first, whose renderers then show nothing.
- (NSInteger)switchToLocalCamera;
- (NSInteger)switchToLocalCameraWithType:(int)cameraType;
- (int)getCurrentCameraType;
- (void)updateLocalVideoId;
- (NSInteger)updateCameraData:(NSString*)deviceId level:(NSInteger)level description:(NSString*)description;
/// Limits in bits a second. Over a thin link, less than `min` is sent all the same.
- (NSInteger)setVideoBitrate:(NSString*)deviceId min:(NSInteger)min max:(NSInteger)max;
- (void)setPublishVideoKeepAliveTime:(NSInteger)time;

// To watch the cameras of others.

- (NSInteger)subscribe:(NSString*)deviceId;
- (NSInteger)subscribe:(NSString*)deviceId stream:(int)stream;
- (NSInteger)subscribe:(NSString*)deviceId quality:(int)quality;
- (NSInteger)changeSubscribedVideoQuality:(NSString*)deviceId quality:(int)quality;
- (NSInteger)unsubscribe:(NSString*)deviceId;
- (NSInteger)remotecmdPublishCamera:(WYLCamera*)camera;
- (NSInteger)remotecmdUnpublishCamera:(NSString*)deviceId;

// What cameras there are. One that there is not has an empty `id`; a published or subscribed one is nil.

- (NSString*)getLocalDefaultCameraId;
- (NSString*)getRealLocalVideoId;
- (NSString*)getPublishedLocalVideoId;
- (WYLCamera*)getCamera:(int)cameraType;
- (WYLCamera*)getCameraWithId:(NSString*)deviceId;
- (WYLCamera*)getCameraByUserId:(NSString*)userId;
- (NSMutableArray*)getLocalCameras;
- (NSMutableArray*)getRemoteCamerasByUserId:(NSString*)userId;
- (WYLCamera*)getPublishedCamera:(NSString*)deviceId;
- (WYLCamera*)getSubscribedCamera:(NSString*)deviceId;
- (BOOL)isCameraPublished:(NSString*)deviceId;
- (BOOL)isCameraSubscribed:(NSString*)deviceId;

// Where videos are shown, own and others'. The id that attaches detaches. After a switch to another camera, what is
// sent goes by both ids.

/// May come before the video begins. -1 for a renderer that is attached to another one: detach it first.
- (NSInteger)attachRenderWithDeviceId:(NSString*)deviceId render:(id<WYLVideoRenderer>)renderer;
- (NSInteger)detachRenderWithDeviceId:(NSString*)deviceId;
- (NSInteger)detachRenderWithRender:(id<WYLVideoRenderer>)renderer;

// One picture out of several videos. Not available yet: `WYL_Error_Not_Implemented`.

- (NSInteger)setMixerDateRender:(id<WYLVideoRenderer>)renderer;
- (NSInteger)setMixerDateListener:(id<WYLVideoRendererCallBacks>)callback;
- (NSInteger)setMixerMainVideo:(NSString*)deviceId;
- (NSInteger)setMixerVideoSize:(NSUInteger)width height:(NSUInteger)height background:(NSString*)background;
- (NSInteger)addMixerOverlayVideo:(NSString*)deviceId
                           zorder:(NSUInteger)zorder
                                x:(double)x
                                y:(double)y
                                w:(double)width
                                h:(double)height;
- (NSInteger)addMixerOverlayVideoPixel:(NSString*)deviceId
                                zorder:(NSUInteger)zorder
                                     x:(NSUInteger)x
                                     y:(NSUInteger)y
                                     w:(NSUInteger)width
                                     h:(NSUInteger)height;
- (NSInteger)updateMixerOverlayVideo:(NSString*)deviceId
                              zorder:(NSUInteger)zorder
                                   x:(double)x
                                   y:(double)y
                                   w:(double)width
                                   h:(double)height;
- (NSInteger)updateMixerOverlayVideoPixel:(NSString*)deviceId
                                   zorder:(NSUInteger)zorder
                                        x:(NSUInteger)x
                                        y:(NSUInteger)y
                                        w:(NSUInteger)width
                                        h:(NSUInteger)height;
- (NSInteger)removeMixerOverlayVideo:(NSString*)deviceId;
- (NSInteger)clearMixerVideos;

#ifdef __cplusplus
@property(nonatomic, readonly) qelv::wyl::IMVideo* native;  ///< Its listener is this object's.
#endif
@end

#endif  // WYL_OBJC_WYLVIDEO_H_
