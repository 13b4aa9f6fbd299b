#ifndef WYL_VIDEO_OWNCAMERAS_H_
#define WYL_VIDEO_OWNCAMERAS_H_

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "wyl/fakevideocapturer.h"
#include "wyl/pdu/room_cmd_2.1.0.pb.h"
#include "wyl/video/publishquality.h"
#include "wyl/video/videocontext.h"

namespace rtcimp {

class VideoCapturerProxy;

/// The cameras of this machine in a room: looked at, published, exchanged. On "SDKThread".
class OwnCameras {
 public:
  using Camera = qelv::wyl::Camera;
  using CameraType = qelv::wyl::CameraType;

  explicit OwnCameras(const VideoContext& video) : video_(video) {}

  // What `IMVideo` says.
  int preview(const Camera& camera, qelv::wyl::IVideoRender* render);
  int preview(CameraType type, qelv::wyl::IVideoRender* render);
  int preview(const Camera& camera, const qelv::wyl::FakeVideoCapturer* capturer, qelv::wyl::IVideoRender* render);
  int preview(const Camera& camera, webrtc::VideoTrackSourceInterface* source, qelv::wyl::IVideoRender* render);
  int unpreview(const std::string& deviceId);
  int publish(const Camera& camera);
  int publish(CameraType type);
  int publish(const Camera& camera, const qelv::wyl::FakeVideoCapturer* capturer);
  int publish(const Camera& camera, webrtc::VideoTrackSourceInterface* source);
  /// On a device with two sides, the one in use ends, whichever is named: they may have been exchanged.
  int unpublish(const std::string& deviceId);
  int switchTo(const std::string& fromId, const std::string& toId);
  int switchTo(CameraType type);
  int switchTo(const Camera& from, const Camera& to, webrtc::VideoTrackSourceInterface* source);
  int mute(const std::string& deviceId, bool mute);
  int setBitrate(const std::string& deviceId, int min, int max);
  int updateData(const std::string& deviceId, int level, const std::string& description);
  void setPublishKeepAliveTime(int timeout);

  /// The default camera; empty when there is none.
  Camera getDefaultCamera();

  /// Tells the room which cameras there are.
  void announce();
  void reload();
  void NotifyCameraPlugin(const Camera& camera);
  void NotifyCameraPlugout(const Camera& camera);

  /// Another participant wants something of an own camera.
  void HandleResourceIndiction(const room_pdu::ResourceIndiction& body);

  /// The media server wants another size of a published camera. Nothing: it gets no answer.
  std::optional<int> HandleModifyResourceReq(const room_pdu::ModifyResourceReq& body);

 private:
  /// There is one camera for each side of the device, and never more than one of them in use.
  bool isFrontBack() const { return video_.room.option<bool>(qelv::wyl::eo_default_camera_by_type); }
  void SwitchDefaultCameraIfNeeded(const std::string& deviceId);

  int preview(const Camera& camera, qelv::wyl::IVideoRender* render, const VideoInput& input);
  int publish(const Camera& camera, const VideoInput& input);
  int switchTo(const std::string& fromId, const std::string& toId, const VideoInput& input);
  /// Completes a camera that the application brings itself, enters it, and tells the room of a new one. The capturer is
  /// null when its pictures come from a source.
  int UpdateFakeCameraDevice(Camera& camera, const std::shared_ptr<VideoCapturerProxy>& capturer);
  /// What the application feeds as that camera; nothing for a device.
  VideoInput fedTo(const std::string& deviceId) const;

  MediaId mediaOf(const Camera& camera) const;
  bool isPublished(const MediaId& media) const;
  qelv::wyl::PublishVideoOptions fit(qelv::wyl::PublishVideoOptions options, const Camera& camera) const;
  /// After a switch, the room knows the pictures of one camera by the id of another. This gives the one that is filmed
  /// with.
  std::string behind(const std::string& roomsId) const;
  void UpdateCameraDevice(Camera& camera, int level, const std::string& description);
  void tellData(Camera camera) const;
  void tellSwitch(CameraType type) const;

  const VideoContext& video_;
  std::map<std::string, std::weak_ptr<VideoCapturerProxy>> fed_;  // By device id.
  int keepStreamTimeout_ = 0;
};

}  // namespace rtcimp

#endif  // WYL_VIDEO_OWNCAMERAS_H_
