/*
 * Passes what the kit reports on to the window as Qt signals, and does at once what needs no
 * window: setting the camera's size, subscribing to cameras, attaching renders. The room's
 * listener merges two connections into one answer, whether the call can be reached. The video
 * listener subscribes to each camera that is announced, shows the first one that succeeds, and
 * moves on to another when that one goes.
 */
#include "listers.h"

#include <QDebug>
#include <vector>

using qelv::wyl::Camera;
using qelv::wyl::CameraCapability;
using qelv::wyl::ConnectionStatus;
using qelv::wyl::IWYLEngine;

namespace {

/// One line of the debug log for the outcome of something.
void logOutcome(const char* what, int result) { qDebug() << what << (result == WYL_Success ? "success" : "fail"); }

/// Others choose the ids of their cameras: a terminal obeys what is in them.
void logCamera(const char* what, const std::string& deviceId) {
  // Works on a copy and puts a question mark for each unprintable character: an id with an escape
  // character before "[2J" is logged as "?[2J". noquote() below prints the text as it is, so this
  // has to happen first.
  QString id = QString::fromStdString(deviceId);
  for (QChar& character : id) {
    if (!character.isPrint()) character = u'?';
  }
  qDebug().noquote() << what << "id =" << id;
}

}  // namespace

void engineLister::onInitResult(int result) {
  logOutcome("onInitResult", result);
  if (result == WYL_Success) {
    const CameraCapability size = {.width = 1280, .height = 720, .maxFPS = 20};
    IWYLEngine::Instance()->setOption(qelv::wyl::eo_camera_capability_default, &size);
  }
  emit initialised(result);
}

void RoomLister::onJoinResult(int result) {
  logOutcome("onJoinResult", result);
  emit joined(result);
}

/// Who removes somebody may give any number as the reason.
void RoomLister::onLeaveIndication(int reason, const std::string& /*fromUserId*/) {
  emit ended(IWYLEngine::getErrorMessage(reason).empty() ? WYL_Error_Room_KickoffBySomeone : reason);
}

void RoomLister::onConnectionStatus(ConnectionStatus status) {
  // Each pair of states changes one flag and leaves the other alone. If the media start to connect
  // again while the room is connected, reached(false) goes out, and dataconnected brings
  // reached(true).
  switch (status) {
    case ConnectionStatus::connecting:
    case ConnectionStatus::connected:
      isRoomReached_ = status == ConnectionStatus::connected;
      break;
    case ConnectionStatus::dataconnecting:
    case ConnectionStatus::dataconnected:
      areMediaReached_ = status == ConnectionStatus::dataconnected;
      break;
    case ConnectionStatus::connectFailed:
      emit ended(WYL_Error_Network_Failure);
      return;
    // Other states say nothing about being reached, so no signal goes out.
    default:
      return;
  }
  emit reached(isRoomReached_ && areMediaReached_);
}

void VideoLister::onPublishCameraNotify(const Camera& camera) {
  logCamera("onPublishCameraNotify", camera.id);
  // Showing waits for onSubscribeResult().
  video_.subscribe(camera.id);
}

void VideoLister::onUnpublishCameraNotify(const Camera& camera) {
  logCamera("onUnpublishCameraNotify", camera.id);
  // The own camera is in the other render, which onUnpublishLocalResult() clears.
  if (video_.isSelfDevice(camera.id)) return;
  video_.unsubscribe(camera.id);
  if (camera.id != shown_) return;

  video_.detachRender(remote_);
  // Left empty if nobody else has a camera, so that the next successful subscription is shown.
  shown_.clear();
  std::vector<Camera> others;
  video_.getSubscribedCameras(others);
  for (const Camera& other : others) {
    // The list may still hold the camera that has just gone.
    if (other.id != camera.id) return show(other.id);
  }
}

void VideoLister::onSubscribeResult(int result, const std::string& deviceId) {
  logCamera("onSubscribeResult", deviceId);
  // The first camera stays until it goes. The last check is for one that was withdrawn before its
  // subscription succeeded.
  if (result == WYL_Success && shown_.empty() && video_.isCameraPublished(deviceId)) show(deviceId);
}

void VideoLister::onUnsubscribeResult(int /*result*/, const std::string& deviceId) {
  logCamera("onUnsubscribeResult", deviceId);
}

void VideoLister::onPublishLocalResult(int result, const std::string& deviceId) {
  logOutcome("onPublishLocalResult", result);
  if (result == WYL_Success) video_.attachRender(deviceId, local_);
  emit published(result);
}

void VideoLister::onUnpublishLocalResult(int result, const std::string& /*deviceId*/) {
  logOutcome("onUnpublishLocalResult", result);
  // After a failure the camera is still published, so its picture stays.
  if (result == WYL_Success) video_.detachRender(local_);
  emit unpublished(result);
}

void VideoLister::show(const std::string& deviceId) {
  shown_ = deviceId;
  video_.attachRender(deviceId, remote_);
}
