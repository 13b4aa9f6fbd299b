#ifndef WYL_VIDEO_VIDEOIMP_H_
#define WYL_VIDEO_VIDEOIMP_H_

#include <array>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "wyl/video/encodedframeproxy.h"
#include "wyl/video/owncameras.h"
#include "wyl/video/remotecameras.h"
#include "wyl/videoandroid.h"

namespace rtcimp {

/// The camera module of a room: takes calls, messages and results, and hands each to the side that it is about.
class VideoImp final : public RoomModuleInternal<qelv::wyl::VideoAndroid>,
                       private VideoContext::Application,
                       private ConnectionVideoSink,
                       private CameraDeviceImp::Owner {
 public:
  using IListener = qelv::wyl::IMVideo::IListener;
  using Camera = qelv::wyl::Camera;
  using CameraCapability = qelv::wyl::CameraCapability;
  using CameraType = qelv::wyl::CameraType;
  using FakeVideoCapturer = qelv::wyl::FakeVideoCapturer;
  using IVideoRender = qelv::wyl::IVideoRender;
  using StreamType = qelv::wyl::StreamType;
  using User = qelv::wyl::User;
  using VideoQuality = qelv::wyl::VideoQuality;

  explicit VideoImp(RoomServices& room);

  qelv::wyl::ICameraDevice* getCameraDevice() override { return &cameras_; }
  int setAndroidListener(qelv::wyl::MVideoAndroidListener* listener) override;
  int reloadCamerasIfNone() override;

  int previewLocalCamera(IVideoRender* render) override;
  int previewLocalCamera(const std::string& deviceId, IVideoRender* render) override;
  int previewLocalCamera(const Camera& camera, IVideoRender* render) override;
  int previewLocalCamera(CameraType type, IVideoRender* render) override;
  int previewLocalCamera(const Camera& camera, FakeVideoCapturer* capturer, IVideoRender* render) override;
  int previewLocalCamera(const Camera& camera, webrtc::VideoTrackSourceInterface* source,
                         IVideoRender* render) override;
  int unpreviewLocalCamera() override;
  int unpreviewLocalCamera(const std::string& deviceId) override;
  bool isLocalCameraInPreview(const std::string& deviceId) override;

  int publishLocalCamera() override;
  int publishLocalCamera(const Camera& camera) override;
  int publishLocalCamera(CameraType type) override;
  int publishLocalCamera(const Camera& camera, FakeVideoCapturer* capturer) override;
  int publishLocalCamera(const Camera& camera, webrtc::VideoTrackSourceInterface* source) override;
  int unpublishLocalCamera() override;
  int unpublishLocalCamera(const std::string& deviceId) override;
  int switchLocalCamera(const std::string& fromId, const std::string& toId) override;
  int switchCameraWithSource(const Camera& from, const Camera& to, webrtc::VideoTrackSourceInterface* source) override;
  int switchToLocalCamera(CameraType type) override;
  CameraType getCurrentCameraType() override { return cameras_.getDefaultCamera().type; }
  int muteLocalCamera(const std::string& deviceId) override;
  int unmuteLocalCamera(const std::string& deviceId) override;

  int setVideoBitrate(const std::string& deviceId, int minBitrateBps, int maxBitrateBps) override;
  int updateCaptureCapability(const std::string& deviceId, const CameraCapability& capability) override;
  CameraCapability getRealCaptureCapability(const std::string& deviceId) override;
  int setMirror(const std::string& deviceId, bool mirror) override;
  int updateCameraData(const std::string& deviceId, int level, const std::string& description) override;
  void setPublishKeepAliveTime(int timeout) override;

  int subscribe(const std::string& deviceId) override;
  int subscribe(const std::string& deviceId, StreamType stream) override;
  int subscribe(const std::string& deviceId, VideoQuality quality) override;
  int subscribe(const std::string& deviceId, qelv::wyl::IEncodedFrameListener* listener, bool decodable) override;
  int registerEncodedFrameListener(const std::string& deviceId, qelv::wyl::IEncodedFrameListener* listener,
                                   bool decode) override;
  int unregisterEncodedFrameListener(const std::string& deviceId) override;
  int changeSubscribedVideoQuality(const std::string& deviceId, VideoQuality quality) override;
  int unsubscribe(const std::string& deviceId) override;
  int getPublishedCameras(std::vector<Camera>& cameras) override;
  bool isCameraPublished(const std::string& deviceId) override;
  int getSubscribedCameras(std::vector<Camera>& cameras) override;
  bool isCameraSubscribed(const std::string& deviceId) override;
  bool isCameraTaskQueued(const std::string& deviceId, const std::string& operation) override;
  bool isCameraTaskActive(const std::string& deviceId, const std::string& operation) override;
  int remotecmdPublishCamera(const Camera& camera) override;
  int remotecmdUnpublishCamera(const std::string& deviceId) override;

  int attachRender(const std::string& deviceId, IVideoRender* render) override;
  int detachRender(const std::string& deviceId) override;
  int detachRender(IVideoRender* render) override;

  int setMixerDataListener(IVideoRender* listener) override;
  int setMixerMainVideo(const std::string& deviceId) override;
  int setMixerVideoSize(int width, int height, const std::string& background) override;
  int addMixerOverlayVideo(const std::string& deviceId, int zorder, float x, float y, float w, float h) override;
  int addMixerOverlayVideoPixel(const std::string& deviceId, int zorder, int x, int y, int w, int h) override;
  int updateMixerOverlayVideo(const std::string& deviceId, int zorder, float x, float y, float w, float h) override;
  int updateMixerOverlayVideoPixel(const std::string& deviceId, int zorder, int x, int y, int w, int h) override;
  int removeMixerOverlayVideo(const std::string& deviceId) override;
  int clearMixerVideos() override;

  // RoomPartLife
  void listOwnDevices(OwnDevices& devices) override;
  void onJoined(bool isReturn) override;
  void onUserListed(const room_pdu::UserInfo& entry) override { remote_.onUserListed(entry); }
  void onUserLeft(const User& user) override { remote_.onUserLeft(user); }
  void UnInit() override;
  void close() override;

 private:
  /// Tells of capabilities with their rotation.
  class AndroidNotifier final : public ModuleWithListener<qelv::wyl::MVideoAndroidListener> {
   public:
    using ModuleWithListener::ModuleWithListener;
    using ModuleWithListener::notify;
    using ModuleWithListener::replaceListener;
    void cancel() { callbacks_.cancelAll(); }
  };

  /// The body of a call about a device, which answers 1008 for an empty id. It needs no connection to the room: what is
  /// to end must end without one, too.
  template <typename Body>
  int aboutDevice(const std::string& deviceId, Body&& body);
  template <typename Body>
  int inWorkingRoom(const std::string& deviceId, Body&& body, const char* caller = __builtin_FUNCTION());
  /// The body of a call with something of the application's, which must be there.
  template <typename Body>
  int inWorkingRoom(const void* fed, Body&& body, const char* caller = __builtin_FUNCTION());
  using RoomModuleInternal::inWorkingRoom;

  /// What a video has to be before it can be mixed with others: see videomixer.cpp.
  enum class Mixed { known, shown, receivedOrOwn, shownAndReceivedOrOwn };
  int mix(const std::string& deviceId, Mixed needed, int zorder = 0, std::array<float, 4> place = {});

  // VideoContext::Application
  void onCameraStatusNotify(qelv::wyl::DeviceStatus status, const std::string& deviceId) override;
  void onCameraDataNotify(int level, const std::string& description, const std::string& deviceId) override;
  void onCapability(const std::string& deviceId, const CameraCapability& capability) override;

  // ConnectionVideoSink
  void onPublishVideoResult(int result, const std::string& userId, const std::string& deviceId) override;
  void onUnpublishVideoResult(int result, const std::string& userId, const std::string& deviceId) override;
  void onSubscriptionVideoResult(int result, const std::string& userId, const std::string& deviceId) override;
  void onUnSubscriptionVideoResult(int result, const std::string& userId, const std::string& deviceId) override;
  void onPublishVideoNotify(const std::string& userId, const std::string& deviceId,
                            const qelv::wyl::PublishVideoOptions& options) override;
  void onUnpublishVideoNotify(const std::string& userId, const std::string& deviceId) override;

  // CameraDeviceImp::Owner
  void NotifyCameraPlugin(const Camera& camera) override { own_.NotifyCameraPlugin(camera); }
  void NotifyCameraPlugout(const Camera& camera) override { own_.NotifyCameraPlugout(camera); }

  void HandleAddCamera(const room_pdu::AddWebcamMsg& body, const User& sender) {
    remote_.HandleAddCamera(body, sender);
  }
  void HandleDeleteCamera(const room_pdu::RemoveWebcamMsg& body, const User& sender) {
    remote_.HandleDeleteCamera(body, sender);
  }
  void HandleUpdateCamera(const room_pdu::UpdateWebcamMsg& body, const User& sender) {
    remote_.HandleUpdateCamera(body, sender);
  }
  void HandleResourceIndiction(const room_pdu::ResourceIndiction& body, const User& sender);
  void HandleModifyResourceReq(const room_pdu::ModifyResourceReq& body);
  void answerModifyRequests();

  using EncodedListener = std::shared_ptr<EncodedFrameProxy>;
  EncodedListener takeEncodedListener(const std::string& deviceId);

  CameraDeviceImp cameras_;
  const VideoContext context_;
  OwnCameras own_;
  RemoteCameras remote_;

  std::map<std::string, EncodedListener> encodedListeners_;  // By camera, through all stays in the room.
  AndroidNotifier androidNotifier_;
  bool hasAndroidListener_ = false;
  std::map<std::string, room_pdu::ModifyResourceReq> modifyRequests_;  // The newest, by camera.
};

}  // namespace rtcimp

#endif  // WYL_VIDEO_VIDEOIMP_H_
