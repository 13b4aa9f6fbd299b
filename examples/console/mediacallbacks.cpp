/*
 * Prints what the engine reports about a room's sound, videos and devices, a JSON line for each
 * callback. `listenTo` registers the one object in four places: the room's audio and video, and
 * the device interface of each. Records such as cameras are printed through `addFields`, and plain
 * results through `resultOf`. Only `onPublishCameraNotify` also acts: while everybody is watched,
 * it opens a view for the new camera and subscribes to it.
 */
#include "mediacallbacks.h"

#include "records.h"

using namespace qelv::wyl;

namespace {

// The type of the record picks the `addFields` overload, so microphones, speakers and cameras can
// share this. The line is printed when `line` goes out of scope.
template <typename Record>
void print(const char* callback, const Record& record) {
  JsonLine line("callback", callback);
  addFields(line, record);
}

// `whose` is the key under which the id is printed, "userId" for microphones and "deviceId" for
// videos.
void printResult(const char* callback, int result, const char* whose, const std::string& id) {
  JsonLine("callback", callback).addMembersOf(resultOf(result)).add(whose, id);
}

}  // namespace

void MediaCallbacks::listenTo(IRoom* room) {
  IMAudio* const audio = IMAudio::getAudio(room);
  audio->setListener(this);
  // The devices have a listener of their own, apart from that of the room's sound; without this,
  // their callbacks would not arrive here.
  audio->getAudioDevice()->setListener(this);
  // Stored before the listener is set, because `onPublishCameraNotify` uses it and could be called
  // as soon as the engine knows this object.
  video_ = IMVideo::getVideo(room);
  video_->setListener(this);
  video_->getCameraDevice()->setListener(this);
}

// Sound

void MediaCallbacks::onMicrophoneStatusNotify(DeviceStatus status, const std::string& userId) {
  // The status is printed as its number; the cast picks the int overload of `add`.
  JsonLine("callback", "onMicrophoneStatusNotify").add("status", static_cast<int>(status)).add("userId", userId);
}

void MediaCallbacks::onAudioLevelMonitorNotify(const AudioInfo& levels) {
  // The streams become a list of objects inside the line, which is [] when there are none.
  JsonLine("callback", "onAudioLevelMonitorNotify")
      .add("inputLevel", levels.inputLevel)
      .add("outputLevel", levels.outputLevel)
      .add("activeStreams", objectsOf(levels.activeStreams));
}

void MediaCallbacks::onOpenMicrophoneResult(int result) {
  // The callback brings no id, so the line holds the result alone, unlike those for subscribed
  // microphones, which name the user.
  JsonLine("callback", "onOpenMicrophoneResult").addMembersOf(resultOf(result));
}

void MediaCallbacks::onCloseMicrophoneResult(int result) {
  JsonLine("callback", "onCloseMicrophoneResult").addMembersOf(resultOf(result));
}

void MediaCallbacks::onSubscribeMicrophoneResult(int result, const std::string& userId) {
  printResult("onSubscribeMicrophoneResult", result, "userId", userId);
}

void MediaCallbacks::onUnsubscribeMicrophoneResult(int result, const std::string& userId) {
  printResult("onUnsubscribeMicrophoneResult", result, "userId", userId);
}

void MediaCallbacks::onMediaPlayNotify(const std::string& roomId, const std::string& playId, const std::string& userId,
                                       MediaPlayEvents event) {
  JsonLine("callback", "onMediaPlayNotify")
      .add("roomId", roomId)
      .add("playId", playId)
      .add("userId", userId)
      .add("event", static_cast<int>(event));
}

void MediaCallbacks::onMicrophonePlugin(const Microphone& microphone) { print("onMicrophonePlugin", microphone); }
void MediaCallbacks::onMicrophonePlugout(const Microphone& microphone) { print("onMicrophonePlugout", microphone); }
void MediaCallbacks::onSpeakerPlugin(const Speaker& speaker) { print("onSpeakerPlugin", speaker); }
void MediaCallbacks::onSpeakerPlugout(const Speaker& speaker) { print("onSpeakerPlugout", speaker); }

void MediaCallbacks::onMicrophoneVolumeChanged(uint32_t volume) {
  JsonLine("callback", "onMicrophoneVolumeChanged").add("volume", volume);
}

void MediaCallbacks::onSpeakerVolumeChanged(uint32_t volume) {
  JsonLine("callback", "onSpeakerVolumeChanged").add("volume", volume);
}

// Videos

void MediaCallbacks::onCameraStatusNotify(DeviceStatus status, const std::string& deviceId) {
  JsonLine("callback", "onCameraStatusNotify").add("status", static_cast<int>(status)).add("deviceId", deviceId);
}

void MediaCallbacks::onCameraDataNotify(int level, const std::string& description, const std::string& deviceId) {
  JsonLine("callback", "onCameraDataNotify")
      .add("level", level)
      .add("description", description)
      .add("deviceId", deviceId);
}

void MediaCallbacks::onPublishCameraNotify(const Camera& camera) {
  // Printed first, so that the camera's line stands before those that subscribing brings about.
  print("onPublishCameraNotify", camera);
  if (!watchesEverybody_) return;
  // The view is attached before subscribing, so that the first pictures already have somewhere to
  // go.
  video_->attachRender(camera.id, views_.open(camera.id));
  video_->subscribe(camera.id);
}

void MediaCallbacks::onUnpublishCameraNotify(const Camera& camera) { print("onUnpublishCameraNotify", camera); }

void MediaCallbacks::onSubscribeResult(int result, const std::string& deviceId) {
  // Also shows the outcome of subscriptions made by `onPublishCameraNotify`, which does not print
  // what `subscribe` returns.
  printResult("onSubscribeResult", result, "deviceId", deviceId);
}

void MediaCallbacks::onUnsubscribeResult(int result, const std::string& deviceId) {
  printResult("onUnsubscribeResult", result, "deviceId", deviceId);
}

void MediaCallbacks::onPublishLocalResult(int result, const std::string& deviceId) {
  printResult("onPublishLocalResult", result, "deviceId", deviceId);
}

void MediaCallbacks::onUnpublishLocalResult(int result, const std::string& deviceId) {
  printResult("onUnpublishLocalResult", result, "deviceId", deviceId);
}

void MediaCallbacks::onCameraCapabilityNotify(const std::string& deviceId, uint32_t width, uint32_t height,
                                              uint32_t fps) {
  // Width, height and rate are printed as separate numbers, not as one text, so that a reader need
  // not take them apart.
  JsonLine("callback", "onCameraCapabilityNotify")
      .add("deviceId", deviceId)
      .add("width", width)
      .add("height", height)
      .add("fps", fps);
}

void MediaCallbacks::onCameraPlugin(const Camera& camera) { print("onCameraPlugin", camera); }
void MediaCallbacks::onCameraPlugout(const Camera& camera) { print("onCameraPlugout", camera); }
