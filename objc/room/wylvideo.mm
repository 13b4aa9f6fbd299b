#import "wyl/objc/wylvideo.h"

#include <map>
#include <set>
#include <utility>

#include "objc/room/calls.h"
#import "objc/room/module.h"
#import "objc/room/renderers.h"
#include "objc/values/copier.h"
#include "wyl/icameradevice.h"
#import "wyl/objc/wylfakevideocapturer.h"
#import "wyl/objc/wylvideoview.h"

using platform::Strong;
using platform::Weak;
using qelv::wyl::Camera;
using qelv::wyl::CameraType;
using qelv::wyl::DeviceStatus;
using qelv::wyl::ICameraDevice;
using qelv::wyl::IMVideo;
using qelv::wyl::IVideoRender;
using qelv::wyl::StreamType;
using qelv::wyl::VideoQuality;
using values::toCpp;
using values::toObjC;
using wylimp::attachRenderer;
using wylimp::call;
using wylimp::detachRenderer;
using wylimp::detachRenderers;
using wylimp::RenderCall;
using wylimp::withId;

@interface WYLVideo (Observer)
- (void)onPublished:(NSString*)deviceId;
- (void)onUnpublished:(NSString*)deviceId;
@end

namespace wylimp {

class WYLVideoObserver final : public platform::Observer<WYLVideo*, id<WYLVideoDelegate>>, public IMVideo::IListener {
 public:
  using Observer::Observer;

  void onCameraStatusNotify(DeviceStatus status, const std::string& deviceId) override {
    tell(@selector(onCameraStatusNotify:deviceId:),
         [=](auto delegate) { [delegate onCameraStatusNotify:int(status) deviceId:toObjC(deviceId)]; });
  }
  void onCameraDataNotify(int level, const std::string& description, const std::string& deviceId) override {
    tell(@selector(onCameraDataNotify:description:deviceId:), [=](auto delegate) {
      [delegate onCameraDataNotify:level description:toObjC(description) deviceId:toObjC(deviceId)];
    });
  }
  void onPublishCameraNotify(const Camera& camera) override {
    tell(@selector(onPublishCameraNotify:),
         [=](auto delegate) { [delegate onPublishCameraNotify:toObjC<WYLCamera>(camera)]; });
  }
  void onUnpublishCameraNotify(const Camera& camera) override {
    onMain([=](WYLVideo* video) { [video onUnpublished:toObjC(camera.id)]; });
    tell(@selector(onUnpublishCameraNotify:),
         [=](auto delegate) { [delegate onUnpublishCameraNotify:toObjC<WYLCamera>(camera)]; });
  }
  void onSubscribeResult(int result, const std::string& deviceId) override {
    tell(@selector(onSubscribeResult:deviceId:),
         [=](auto delegate) { [delegate onSubscribeResult:result deviceId:toObjC(deviceId)]; });
  }
  void onUnsubscribeResult(int result, const std::string& deviceId) override {
    tell(@selector(onUnsubscribeResult:deviceId:),
         [=](auto delegate) { [delegate onUnsubscribeResult:result deviceId:toObjC(deviceId)]; });
  }
  void onPublishLocalResult(int result, const std::string& deviceId) override {
    onMain([=](WYLVideo* video) {
      result == WYL_Success ? [video onPublished:toObjC(deviceId)] : [video onUnpublished:toObjC(deviceId)];
    });
    tell(@selector(onPublishLocalResult:deviceId:),
         [=](auto delegate) { [delegate onPublishLocalResult:result deviceId:toObjC(deviceId)]; });
  }
  void onUnpublishLocalResult(int result, const std::string& deviceId) override {
    tell(@selector(onUnpublishLocalResult:deviceId:),
         [=](auto delegate) { [delegate onUnpublishLocalResult:result deviceId:toObjC(deviceId)]; });
  }
  void onCameraCapabilityNotify(const std::string& deviceId, uint32_t width, uint32_t height, uint32_t fps) override {
    tell(@selector(onCameraCapabilityNotify:width:height:fps:), [=](auto delegate) {
      [delegate onCameraCapabilityNotify:toObjC(deviceId) width:width height:height fps:fps];
    });
  }
};

}  // namespace wylimp

struct WYLVideoParts : wylimp::Listening<IMVideo, wylimp::WYLVideoObserver> {
  using Listening::Listening;

  Weak<WYLRenderAdapters*> adapters;
  Strong<WYLVideoView*> callbacksView;
  std::map<std::string, Weak<id<WYLVideoRenderer>>> previews;  // By the id of their camera.
  std::set<std::string> switched;                              // The cameras from which the published one was switched.
};

@implementation WYLVideo

+ (WYLVideo*)getVideo:(WYLRoom*)room {
  return (WYLVideo*)[room getModule:WYLModuleVideo];
}

+ (NSInteger)nv12ConvertPixelBuffer:(CVPixelBufferRef)buffer toData:(NSMutableData*)data {
  if (!buffer || !data) return -1;
  const size_t width = CVPixelBufferGetWidth(buffer), height = CVPixelBufferGetHeight(buffer);
  [data setLength:0];
  for (const size_t plane : {0, 1}) {
    const auto* const rows = static_cast<const uint8_t*>(CVPixelBufferGetBaseAddressOfPlane(buffer, plane));
    const size_t stride = CVPixelBufferGetBytesPerRowOfPlane(buffer, plane);
    const size_t length = plane == 0 ? width : (width + 1) / 2 * 2, count = plane == 0 ? height : (height + 1) / 2;
    for (size_t row = 0; row < count; ++row) [data appendBytes:rows + row * stride length:length];
  }
  return WYL_Success;
}

- (instancetype)initWithRoom:(WYLRoom*)room {
  self = [super initWithRoom:room type:WYLModuleVideo];
  if (!self) return nil;
  video_ = new WYLVideoParts([room listeners], room.nativeVideo, self);
  video_->adapters = [room getRenders];
  return self;
}

- (void)dealloc {
  if (video_) [self.adapters removeAllVideoRenders];
  delete video_;
  [super dealloc];
}

- (void)onDetach {
  [super onDetach];
  [self.adapters removeAllVideoRenders];
  self.adapters.currpLocalVideoId = nil;
  video_->previews.clear();
  video_->switched.clear();
}

- (IMVideo*)native {
  return video_->native();
}
- (ICameraDevice*)cameras {
  return self.native ? self.native->getCameraDevice() : nullptr;
}

- (id<WYLVideoDelegate>)delegate {
  return video_->observer.delegate();
}
- (void)setDelegate:(id<WYLVideoDelegate>)delegate {
  video_->observer.setDelegate(delegate);
}
- (WYLRenderAdapters*)adapters {
  return video_->adapters.load().autoreleased();
}
- (void)setAdapters:(WYLRenderAdapters*)adapters {
  video_->adapters = adapters;
}
- (WYLVideoView*)callbacksview {
  return video_->callbacksView.get();
}
- (void)setCallbacksview:(WYLVideoView*)view {
  video_->callbacksView = view;
}

// Previews.

- (NSInteger)preview:(NSString*)deviceId render:(id<WYLVideoRenderer>)renderer call:(const RenderCall&)call {
  const NSInteger result = attachRenderer(self.adapters, deviceId, renderer, /*isScreen=*/NO, call);
  if (result == WYL_Success) video_->previews[toCpp(deviceId)] = renderer;
  return result;
}

- (NSInteger)previewLocalCamera:(id<WYLVideoRenderer>)renderer {
  if (!self.native) return WYL_Error_NoNativeobject;
  return [self preview:[self getRealLocalVideoId]
                render:renderer
                  call:[self](IVideoRender* render) { return self.native->previewLocalCamera(render); }];
}

- (NSInteger)previewLocalCamera:(int)cameraType render:(id<WYLVideoRenderer>)renderer {
  if (!self.native) return WYL_Error_NoNativeobject;
  const auto type = static_cast<CameraType>(cameraType);
  return [self preview:toObjC([self cameras]->getLocalCamera(type).id)
                render:renderer
                  call:[=](IVideoRender* render) { return self.native->previewLocalCamera(type, render); }];
}

- (NSInteger)previewLocalCamera:(WYLCamera*)camera
                       capturer:(WYLFakeVideoCapturer*)capturer
                         render:(id<WYLVideoRenderer>)renderer {
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!camera.id || !capturer) return -1;
  return [self preview:camera.id
                render:renderer
                  call:[=](IVideoRender* render) {
                    return self.native->previewLocalCamera([camera toCpp], capturer.native, render);
                  }];
}

- (NSInteger)unpreviewLocalCamera {
  return [self unpreviewLocalCamera:[self getRealLocalVideoId]];
}

- (NSInteger)unpreviewLocalCamera:(NSString*)deviceId {
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!deviceId) return -1;
  const int result = self.native->unpreviewLocalCamera(toCpp(deviceId));
  if (result == WYL_Error_Wrong_Status) return result;  // It is published, and its renderer shows that.
  const auto preview = video_->previews.extract(toCpp(deviceId));
  if (!preview.empty()) {
    if (const auto renderer = preview.mapped().load()) {
      [self.adapters removeRenderWithRender:renderer.get()];
      [renderer.get() setVideoId:nil];
    }
  }
  return result;
}

// Publications.

- (NSInteger)published:(NSString*)deviceId result:(int)result {
  if (result == WYL_Success) {
    self.adapters.currpLocalVideoId = deviceId;
    video_->switched.clear();
  }
  return result;
}

- (NSInteger)publishLocalCamera {
  if (!self.native) return WYL_Error_NoNativeobject;
  const int result = self.native->publishLocalCamera();
  return [self published:[self getRealLocalVideoId] result:result];
}

- (NSInteger)publishLocalCamera:(int)cameraType {
  if (!self.native) return WYL_Error_NoNativeobject;
  const int result = self.native->publishLocalCamera(static_cast<CameraType>(cameraType));
  return [self published:[self getRealLocalVideoId] result:result];
}

- (NSInteger)publishLocalCameraWithCamera:(WYLCamera*)camera {
  if (!self.native) return WYL_Error_NoNativeobject;
  return [self published:camera.id result:self.native->publishLocalCamera(camera ? [camera toCpp] : Camera())];
}

- (NSInteger)publishLocalCamera:(WYLCamera*)camera capturer:(WYLFakeVideoCapturer*)capturer {
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!camera || !capturer) return -1;
  return [self published:camera.id result:self.native->publishLocalCamera([camera toCpp], capturer.native)];
}

- (void)updateLocalVideoId {
  self.adapters.currpLocalVideoId = [self getRealLocalVideoId];
}

/// Another participant can have it published, too.
- (void)onPublished:(NSString*)deviceId {
  if (!self.adapters.currpLocalVideoId) self.adapters.currpLocalVideoId = deviceId;
}

- (void)onUnpublished:(NSString*)deviceId {
  if ([deviceId isEqual:self.adapters.currpLocalVideoId]) self.adapters.currpLocalVideoId = nil;
}

- (NSInteger)unpublishLocalCamera {
  return call(self.native, &IMVideo::unpublishLocalCamera);
}
- (NSInteger)unpublishLocalCamera:(NSString*)deviceId {
  return call(self.native, &IMVideo::unpublishLocalCamera, deviceId);
}

- (BOOL)ispublishLocalCamera {
  for (WYLCamera* const camera in self.publishedCameras) {
    if ([self isSelfDevice:camera.id]) return YES;
  }
  return NO;
}

- (NSInteger)switchToLocalCamera {
  return
      [self switchToLocalCameraWithType:[self getCurrentCameraType] == WYLCameraFront ? WYLCameraBack : WYLCameraFront];
}

/// The renderers go along, and stay known by the ids that they have.
- (NSInteger)switchToLocalCameraWithType:(int)cameraType {
  if (!self.native) return WYL_Error_NoNativeobject;
  const std::string before = toCpp([self getRealLocalVideoId]);
  const int result = self.native->switchToLocalCamera(static_cast<CameraType>(cameraType));
  if (result != WYL_Success) return result;
  if (auto preview = video_->previews.extract(before); !preview.empty()) {
    preview.key() = toCpp([self getRealLocalVideoId]);
    video_->previews.insert(std::move(preview));
  }
  if (self.adapters.currpLocalVideoId) [self updateLocalVideoId];
  video_->switched.insert(before);
  for (const std::string& deviceId : video_->switched) {
    for (WYLVideoRendererAdapter* const adapter in [self.adapters getAdapterWithDeviceId:toObjC(deviceId)]) {
      [adapter.videoRenderer setMirror:cameraType == WYLCameraFront];
    }
  }
  return result;
}

- (int)getCurrentCameraType {
  return self.native ? int(self.native->getCurrentCameraType()) : WYLCameraUnknown;
}

- (NSInteger)updateCameraData:(NSString*)deviceId level:(NSInteger)level description:(NSString*)description {
  return call(self.native, &IMVideo::updateCameraData, deviceId, level, toCpp(description));
}
- (NSInteger)setVideoBitrate:(NSString*)deviceId min:(NSInteger)min max:(NSInteger)max {
  return call(self.native, &IMVideo::setVideoBitrate, deviceId, min, max);
}
- (void)setPublishVideoKeepAliveTime:(NSInteger)time {
  if (self.native) self.native->setPublishKeepAliveTime(static_cast<int>(time));
}

// The cameras of others.

- (NSInteger)subscribe:(NSString*)deviceId {
  return call(self.native, &IMVideo::subscribe, deviceId);
}
- (NSInteger)subscribe:(NSString*)deviceId stream:(int)stream {
  return call<IMVideo, StreamType>(self.native, &IMVideo::subscribe, deviceId, stream);
}
- (NSInteger)subscribe:(NSString*)deviceId quality:(int)quality {
  return call<IMVideo, VideoQuality>(self.native, &IMVideo::subscribe, deviceId, quality);
}
- (NSInteger)changeSubscribedVideoQuality:(NSString*)deviceId quality:(int)quality {
  if ([self isSelfDevice:deviceId]) return WYL_Success;
  return call(self.native, &IMVideo::changeSubscribedVideoQuality, deviceId, quality);
}
- (NSInteger)unsubscribe:(NSString*)deviceId {
  return call(self.native, &IMVideo::unsubscribe, deviceId);
}
- (NSInteger)remotecmdPublishCamera:(WYLCamera*)camera {
  if (!self.native) return WYL_Error_NoNativeobject;
  return camera ? self.native->remotecmdPublishCamera([camera toCpp]) : -1;
}
- (NSInteger)remotecmdUnpublishCamera:(NSString*)deviceId {
  return call(self.native, &IMVideo::remotecmdUnpublishCamera, deviceId);
}

// What cameras there are.

- (NSMutableArray*)publishedCameras {
  std::vector<Camera> cameras;
  if (!self.native) return nil;
  self.native->getPublishedCameras(cameras);
  return toObjC<WYLCamera>(cameras);
}
- (NSMutableArray*)subscribedCameras {
  std::vector<Camera> cameras;
  if (!self.native) return nil;
  self.native->getSubscribedCameras(cameras);
  // The kit keeps the subscription of a camera that has ended until it is told otherwise.
  std::erase_if(cameras, [self](const Camera& camera) { return !self.native->isCameraPublished(camera.id); });
  return toObjC<WYLCamera>(cameras);
}

- (NSString*)getLocalDefaultCameraId {
  return self.native ? toObjC([self cameras]->getDefaultCamera().id) : nil;
}
- (NSString*)getRealLocalVideoId {
  return [self getLocalDefaultCameraId];
}
- (NSString*)getPublishedLocalVideoId {
  return self.adapters.currpLocalVideoId;
}
- (WYLCamera*)getCamera:(int)cameraType {
  if (!self.native) return nil;
  return toObjC<WYLCamera>([self cameras]->getLocalCamera(static_cast<CameraType>(cameraType)));
}
- (WYLCamera*)getCameraWithId:(NSString*)deviceId {
  return self.native && deviceId ? toObjC<WYLCamera>([self cameras]->getCamera(toCpp(deviceId))) : nil;
}
- (NSMutableArray*)getLocalCameras {
  std::vector<Camera> cameras;
  if (!self.native) return nil;
  [self cameras]->getLocalCameras(cameras);
  return toObjC<WYLCamera>(cameras);
}
- (NSMutableArray*)getRemoteCamerasByUserId:(NSString*)userId {
  std::vector<Camera> cameras;
  if (!self.native || !userId) return nil;
  [self cameras]->getRemoteCameras(toCpp(userId), cameras);
  return toObjC<WYLCamera>(cameras);
}
- (WYLCamera*)getCameraByUserId:(NSString*)userId {
  NSArray* const cameras = [self getRemoteCamerasByUserId:userId];
  if ([cameras count] == 0) return nil;
  WYLCamera* const first = [cameras objectAtIndex:0];
  WYLCamera* const published = [self getPublishedCamera:first.id];
  return published ? published : first;
}
- (WYLCamera*)getPublishedCamera:(NSString*)deviceId {
  return withId(deviceId, self.publishedCameras);
}
- (WYLCamera*)getSubscribedCamera:(NSString*)deviceId {
  return withId(deviceId, self.subscribedCameras);
}
- (BOOL)isCameraPublished:(NSString*)deviceId {
  return self.native && deviceId && self.native->isCameraPublished(toCpp(deviceId));
}
- (BOOL)isCameraSubscribed:(NSString*)deviceId {
  return self.native && deviceId && self.native->isCameraSubscribed(toCpp(deviceId));
}

// Renderers.

/// Oneself is seen as in a mirror, others are not.
- (BOOL)isMirrored:(NSString*)deviceId {
  if (![self isSelfDevice:deviceId]) return NO;
  WYLRenderAdapters* const adapters = self.adapters;
  if (!adapters.frontLocalVideoId) {
    WYLCamera* const front = [self getCamera:WYLCameraFront];
    if ([front isValid]) adapters.frontLocalVideoId = front.id;
  }
  return [adapters isFrontCamera:deviceId];
}

/// The published camera goes by the ids of those from which it was switched, too.
- (NSString*)cameraInUse:(NSString*)deviceId {
  NSString* const published = self.adapters.currpLocalVideoId;
  const bool isFormer = published && video_->switched.count(toCpp(deviceId)) > 0 && ![self isCameraPublished:deviceId];
  return isFormer ? published : deviceId;
}

- (NSInteger)attachRenderWithDeviceId:(NSString*)deviceId render:(id<WYLVideoRenderer>)renderer {
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!deviceId || !renderer) return -1;
  NSString* const camera = [self cameraInUse:deviceId];
  return attachRenderer(self.adapters, deviceId, renderer, /*isScreen=*/NO, [=](IVideoRender* render) {
    [renderer setMirror:[self isMirrored:camera]];
    return self.native->attachRender(toCpp(camera), render);
  });
}

- (RenderCall)detachCall {
  return [self](IVideoRender* render) { return self.native->detachRender(render); };
}
- (NSInteger)detachRenderWithDeviceId:(NSString*)deviceId {
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!deviceId) return -1;
  NSInteger result = detachRenderers(self.adapters, deviceId, [self detachCall]);
  if (![deviceId isEqual:self.adapters.currpLocalVideoId]) return result;
  for (const std::string& former : video_->switched) {
    const NSInteger more = detachRenderers(self.adapters, toObjC(former), [self detachCall]);
    if (more != WYL_Error_Not_Found) result = more;
  }
  return result;
}
- (NSInteger)detachRenderWithRender:(id<WYLVideoRenderer>)renderer {
  if (!self.native) return WYL_Error_NoNativeobject;
  return renderer ? detachRenderer(self.adapters, renderer, [self detachCall]) : -1;
}

// The mixer.

- (NSInteger)setMixerDateRender:(id<WYLVideoRenderer>)renderer {
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!renderer) [self.adapters removeRenderWithDeviceId:OC_WYL_userId_allUser];
  return attachRenderer(self.adapters, OC_WYL_userId_allUser, renderer, /*isScreen=*/NO,
                        [self](IVideoRender* render) { return self.native->setMixerDataListener(render); });
}
- (NSInteger)setMixerDateListener:(id<WYLVideoRendererCallBacks>)callback {
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!callback) {
    self.callbacksview = nil;
  } else if (!self.callbacksview) {
    self.callbacksview = [[[WYLVideoView alloc] initForCallbacks:callback] autorelease];
  }
  return [self setMixerDateRender:self.callbacksview];
}
- (NSInteger)setMixerMainVideo:(NSString*)deviceId {
  return call(self.native, &IMVideo::setMixerMainVideo, deviceId);
}
- (NSInteger)setMixerVideoSize:(NSUInteger)width height:(NSUInteger)height background:(NSString*)background {
  if (!self.native) return WYL_Error_NoNativeobject;
  return self.native->setMixerVideoSize(static_cast<int>(width), static_cast<int>(height), toCpp(background));
}
- (NSInteger)addMixerOverlayVideo:(NSString*)deviceId
                           zorder:(NSUInteger)zorder
                                x:(double)x
                                y:(double)y
                                w:(double)width
                                h:(double)height {
  return call(self.native, &IMVideo::addMixerOverlayVideo, deviceId, zorder, x, y, width, height);
}
- (NSInteger)addMixerOverlayVideoPixel:(NSString*)deviceId
                                zorder:(NSUInteger)zorder
                                     x:(NSUInteger)x
                                     y:(NSUInteger)y
                                     w:(NSUInteger)width
                                     h:(NSUInteger)height {
  return call(self.native, &IMVideo::addMixerOverlayVideoPixel, deviceId, zorder, x, y, width, height);
}
- (NSInteger)updateMixerOverlayVideo:(NSString*)deviceId
                              zorder:(NSUInteger)zorder
                                   x:(double)x
                                   y:(double)y
                                   w:(double)width
                                   h:(double)height {
  return call(self.native, &IMVideo::updateMixerOverlayVideo, deviceId, zorder, x, y, width, height);
}
- (NSInteger)updateMixerOverlayVideoPixel:(NSString*)deviceId
                                   zorder:(NSUInteger)zorder
                                        x:(NSUInteger)x
                                        y:(NSUInteger)y
                                        w:(NSUInteger)width
                                        h:(NSUInteger)height {
  return call(self.native, &IMVideo::updateMixerOverlayVideoPixel, deviceId, zorder, x, y, width, height);
}
- (NSInteger)removeMixerOverlayVideo:(NSString*)deviceId {
  return call(self.native, &IMVideo::removeMixerOverlayVideo, deviceId);
}
- (NSInteger)clearMixerVideos {
  return call(self.native, &IMVideo::clearMixerVideos);
}

@end
