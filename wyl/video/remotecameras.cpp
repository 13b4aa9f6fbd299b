#include "wyl/video/remotecameras.h"

#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/video/cameramessages.h"

namespace rtcimp {

using qelv::wyl::Camera;
using qelv::wyl::DeviceStatus;
using qelv::wyl::PublishVideoOptions;
using qelv::wyl::StreamType;
using qelv::wyl::VideoQuality;

namespace {

/// As the room server counts qualities.
int toSubscribeLevel(VideoQuality quality) {
  return quality == VideoQuality::high ? 4 : quality == VideoQuality::normal ? 3 : 2;
}

bool has(const PublishVideoOptions& options, StreamType stream) {
  return !options.getStreamCapability(stream).isEmpty();
}

MediaId videoOf(const std::string& userId, const std::string& deviceId) {
  return {.userId = userId, .deviceId = deviceId, .type = MediaType::video};
}

}  // namespace

const Camera* RemoteCameras::findRemoteCamera(const std::string& deviceId) const {
  const Camera* const camera = parts_.cameras.findCamera(deviceId);
  if (camera && !parts_.mediaOf(deviceId).isself) return camera;
  WYL_LOG_OF(this, ERROR) << (camera ? "it's my camera. deviceId =" : "Not found  camera by deviceId =") << deviceId;
  return nullptr;
}

int RemoteCameras::subscribe(const std::string& deviceId) {
  const Camera* const camera = findRemoteCamera(deviceId);
  return camera ? subscribe(deviceId, GetDefaultSubscibeStream(*camera), VideoQuality::high) : WYL_Error_Not_Found;
}

int RemoteCameras::subscribe(const std::string& deviceId, StreamType stream, VideoQuality quality) {
  const Camera* const camera = findRemoteCamera(deviceId);
  if (!camera) return WYL_Error_Not_Found;
  if (!has(camera->publishedQualities, stream)) stream = GetDefaultSubscibeStream(*camera);
  WYL_LOG_OF(this, INFO) << "stats time sub begin... deviceId=" << deviceId << ",stream=" << static_cast<int>(stream)
                         << ",quality=" << static_cast<int>(quality);
  return parts_.room.streams().subscriptions().subscribeMediaStream(parts_.mediaOf(deviceId), stream,
                                                                    toSubscribeLevel(quality));
}

StreamType RemoteCameras::GetDefaultSubscibeStream(const Camera& camera) const {
  const auto quality = parts_.room.option<int32_t>(qelv::wyl::eo_video_subscribe_quality_default);
  return camera.publishedQualities.getPrioritySubscribeStream(static_cast<VideoQuality>(quality), /*must=*/false);
}

int RemoteCameras::changeQuality(const std::string& deviceId, VideoQuality quality) {
  const MediaId media = parts_.mediaOf(deviceId);
  if (media.isself) return WYL_Success;
  return parts_.room.streams().subscriptions().changeSubscribedVideoQuality(media, toSubscribeLevel(quality));
}

int RemoteCameras::unsubscribe(const std::string& deviceId) {
  const int result = parts_.room.streams().subscriptions().unsubscribeMedia(parts_.mediaOf(deviceId));
  if (result == WYL_Success) unsubscribing_.insert(deviceId);
  return result;
}

std::vector<Camera> RemoteCameras::getSubscribedCameras() const {
  std::vector<Camera> subscribed;
  for (const MediaId& media : parts_.room.streams().subscriptions().getRemoteSubscribedIds(MediaType::video)) {
    if (const Camera* const camera = parts_.cameras.findCamera(media.deviceId)) subscribed.push_back(*camera);
  }
  return subscribed;
}

int RemoteCameras::command(const std::string& deviceId, room_pdu::ResourceOpt what) const {
  if (!parts_.cameras.findCamera(deviceId)) return WYL_Error_Not_Found;
  const uint32_t owner = parts_.room.findUser(parts_.mediaOf(deviceId).userId).nodeId;
  room_pdu::ResourceIndiction message;
  message.set_resource_id(deviceId);
  message.set_opt(what);
  message.set_owner_id(static_cast<int32_t>(owner));
  message.set_operator_id(static_cast<int32_t>(parts_.room.getSelfUser().nodeId));
  return parts_.room.SendData(room_pdu::VIDEO_INDICTION, owner, message);
}

void RemoteCameras::onSubscriptionResult(int result, const std::string& userId, const std::string& deviceId) {
  if (result == WYL_Success && !hasUser(userId)) {
    WYL_LOG_OF(this, INFO) << "the user has left. deviceId = " << deviceId << ", userId = " << userId;
    (void)parts_.room.streams().subscriptions().unsubscribeMedia(videoOf(userId, deviceId));
    result = WYL_Error_Wrong_Status;
  }
  parts_.application.onSubscribeResult(result, deviceId);
}

void RemoteCameras::onUnSubscriptionResult(int result, const std::string& userId, const std::string& deviceId) {
  const auto call = unsubscribing_.find(deviceId);
  const bool isAwaited = call != unsubscribing_.end();
  if (isAwaited) unsubscribing_.erase(call);
  if (isAwaited || hasUser(userId)) parts_.application.onUnsubscribeResult(result, deviceId);
}

void RemoteCameras::onPublishNotify(const std::string& userId, const std::string& deviceId,
                                    const PublishVideoOptions& options) {
  if (!parts_.cameras.findCamera(deviceId)) {
    Camera unannounced;
    unannounced.id = deviceId;
    unannounced.name = parts_.room.findUser(userId).userName + "_camera";
    parts_.cameras.AddUserCamera(userId, unannounced);
  }
  Camera& camera = *parts_.cameras.findCamera(deviceId);
  camera.status = DeviceStatus::published;
  camera.publishedQualities = options;
  parts_.application.onPublishCameraNotify(camera);
  parts_.application.onCameraStatusNotify(camera.status, deviceId);
  parts_.UpdateUserCameraStatus(userId);
}

void RemoteCameras::onUnpublishNotify(const std::string& userId, const std::string& deviceId) {
  if (Camera* const camera = parts_.cameras.findCamera(deviceId)) {
    camera->status = DeviceStatus::ready;
    camera->publishedQualities = {};
  }
  Camera camera = parts_.cameras.recall(deviceId);
  camera.publishedQualities = {};
  parts_.application.onUnpublishCameraNotify(camera);
  parts_.application.onCameraStatusNotify(camera.status, deviceId);
  parts_.UpdateUserCameraStatus(userId);
}

DeviceStatus RemoteCameras::statusOf(const std::string& userId, const std::string& deviceId) const {
  const bool isPublished = parts_.room.streams().publications().isPublished(videoOf(userId, deviceId));
  return isPublished ? DeviceStatus::published : DeviceStatus::ready;
}

void RemoteCameras::onUserListed(const room_pdu::UserInfo& entry) {
  for (const room_pdu::Webcam& webcam : entry.webcams()) {
    Camera camera = cameraFrom(webcam);
    camera.status = statusOf(entry.user_id(), camera.id);
    parts_.cameras.AddUserCamera(entry.user_id(), camera);
  }
}

void RemoteCameras::onUserLeft(const User& user) {
  Subscriptions& subscriptions = parts_.room.streams().subscriptions();
  for (Camera& camera : parts_.cameras.camerasOf(user.userId)) {
    const MediaId media = videoOf(user.userId, camera.id);
    const bool isWatched = subscriptions.isSubscribed(media);
    const bool wasPublished = camera.status == DeviceStatus::published;
    subscriptions.setRemoteUnpubed(media);
    if (isWatched) (void)subscriptions.unsubscribeMedia(media);
    parts_.room.streams().renders().DetachRender(media);
    camera.status = DeviceStatus::none;
    if (wasPublished) parts_.application.onUnpublishCameraNotify(camera);
    parts_.application.onCameraStatusNotify(camera.status, camera.id);
  }
  subscriptions.ClearRecoverStreamResource(user.userId);
  parts_.cameras.DeleteUserCamera(user.userId);
}

void RemoteCameras::HandleAddCamera(const room_pdu::AddWebcamMsg& body, const User& sender) {
  Camera camera = cameraFrom(body.webcam());
  const std::string userId = parts_.room.ownerOf(camera.id, body.node_id(), sender);
  if (userId.empty()) return;
  camera.status = statusOf(userId, camera.id);
  parts_.cameras.AddUserCamera(userId, camera);
  if (camera.status != DeviceStatus::published) {
    parts_.application.onCameraStatusNotify(camera.status, camera.id);
  }
  parts_.UpdateUserCameraStatus(userId);
}

void RemoteCameras::HandleDeleteCamera(const room_pdu::RemoveWebcamMsg& body, const User& sender) {
  const std::string& deviceId = body.resource_id();
  const std::string userId = parts_.room.ownerOf(deviceId, body.node_id(), sender);
  if (userId.empty()) return;
  parts_.cameras.DeleteUserCamera(userId, deviceId);
  // The end of its publication is told apart from this.
  if (statusOf(userId, deviceId) == DeviceStatus::published) return;
  parts_.application.onCameraStatusNotify(DeviceStatus::none, deviceId);
  parts_.UpdateUserCameraStatus(userId);
}

void RemoteCameras::HandleUpdateCamera(const room_pdu::UpdateWebcamMsg& body, const User& sender) {
  const room_pdu::Webcam& webcam = body.webcam();
  if (parts_.room.ownerOf(webcam.id(), body.node_id(), sender).empty()) return;
  if (Camera* const camera = parts_.cameras.findCamera(webcam.id())) {
    camera->level = webcam.level();
    camera->description = webcam.description();
  }
  parts_.application.onCameraDataNotify(webcam.level(), webcam.description(), webcam.id());
}

}  // namespace rtcimp
