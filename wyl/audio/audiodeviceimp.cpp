/*
 * Lets the application list and choose microphones and speakers and set their volumes, and tells
 * it of changes. Work on the devices belongs to the work thread: the getters and setters go there,
 * wait for the answer, and call each other from within, so `onWorkThread` has to work when nested.
 * The device manager can be replaced, so `devices()` asks for it anew each time, and `listenTo`
 * moves the registration from the former one to the next. A microphone that comes or goes is
 * reported to the listener and to the owner.
 */
#include "wyl/audio/audiodeviceimp.h"

#include <algorithm>

#include "wyl/devicemanager/devicemanagerimp.h"
#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/module/inputcheck.h"

namespace rtcimp {

using qelv::wyl::Microphone;
using qelv::wyl::MultiDeviceManager;
using qelv::wyl::Speaker;

namespace {

constexpr int32_t kLoudest = 100;

int toResult(bool isDone) { return isDone ? WYL_Success : WYL_Failture; }

}  // namespace

int AudioDeviceImp::setListener(IListener* listener) {
  replaceListener(listener);
  return WYL_Success;
}

MultiDeviceManager& AudioDeviceImp::devices() const { return devicesOf(room_.getMultiDeviceManager()); }

int AudioDeviceImp::getMicrophones(std::vector<Microphone>& microphones) {
  onWorkThread([&] { devices().GetMicphones(microphones); });
  return WYL_Success;
}

int AudioDeviceImp::getSpeakers(std::vector<Speaker>& speakers) {
  onWorkThread([&] { devices().GetSpeakers(speakers); });
  return WYL_Success;
}

// Answers one with an empty id when there is none, which `setRecordingMicrophone` takes for not
// found; `getSpeaker` does the same.
Microphone AudioDeviceImp::getMicrophone(const std::string& deviceId) {
  return onWorkThread([&] {
    std::vector<Microphone> microphones;
    getMicrophones(microphones);
    const Microphone* const found =
        findDevice(microphones, deviceId, room_.getMultiDeviceManager(), DeviceKind::microphone);
    return found ? *found : Microphone();
  });
}

Speaker AudioDeviceImp::getSpeaker(const std::string& deviceId) {
  return onWorkThread([&] {
    std::vector<Speaker> speakers;
    getSpeakers(speakers);
    const Speaker* const found = findDevice(speakers, deviceId, room_.getMultiDeviceManager(), DeviceKind::speaker);
    return found ? *found : Speaker();
  });
}

Microphone AudioDeviceImp::getRecordingMicrophone() {
  return onWorkThread([this] {
    Microphone microphone;
    // On failure a fresh one is answered, whatever the call may have left in `microphone`.
    return devices().GetRecordingMicrophone(microphone) ? microphone : Microphone();
  });
}

Speaker AudioDeviceImp::getPlayoutSpeaker() {
  return onWorkThread([this] {
    Speaker speaker;
    return devices().GetPlayoutSpeaker(speaker) ? speaker : Speaker();
  });
}

// The made microphone serves for its name alone: the answer is the id of the first listed one that
// bears it, or empty when none does.
std::string AudioDeviceImp::getFakeMicrophoneId() {
  return onWorkThread([this] {
    const std::string name = makeRoomMicrophone().name;  // Both are called the same.
    std::vector<Microphone> microphones;
    getMicrophones(microphones);
    const auto found = std::ranges::find(microphones, name, &Microphone::name);
    return found != microphones.end() ? found->id : "";
  });
}

int AudioDeviceImp::setRecordingMicrophone(const std::string& deviceId) {
  return onWorkThread([&]() -> int {
    const Microphone wanted = getMicrophone(deviceId);
    if (wanted.id.empty()) return WYL_Error_Not_Found;
    // The volume is read before the switch, while it is still that of the former microphone, and
    // then set on the new one, so that it stays the same for the user. If none was chosen before,
    // the new one keeps its own. The switch counts as done even if the volume cannot be set.
    const bool hasVolume = !getRecordingMicrophone().id.empty();
    const uint32_t volume = devices().GetRecordingVolume();
    if (!devices().SetRecordingMicrophone(wanted)) return WYL_Failture;
    if (hasVolume) devices().SetRecordingVolume(volume);
    return WYL_Success;
  });
}

int AudioDeviceImp::setPlayoutSpeaker(const std::string& deviceId) {
  return onWorkThread([&]() -> int {
    const Speaker wanted = getSpeaker(deviceId);
    if (wanted.id.empty()) return WYL_Error_Not_Found;
    return toResult(devices().SetPlayoutSpeaker(wanted));
  });
}

int AudioDeviceImp::setRecordingVolume(uint32_t volume) {
  // A value too large for `int32_t` turns negative and so fails the lower limit: 4294967295
  // becomes -1.
  WYL_RETURN_IF_FAILED(InputValueRange(static_cast<int32_t>(volume), 0, kLoudest));
  return onWorkThread([&] { return toResult(devices().SetRecordingVolume(volume)); });
}

uint32_t AudioDeviceImp::getRecordingVolume() {
  return onWorkThread([this] { return devices().GetRecordingVolume(); });
}

int AudioDeviceImp::setPlayoutVolume(uint32_t volume) {
  WYL_RETURN_IF_FAILED(InputValueRange(static_cast<int32_t>(volume), 0, kLoudest));
  return onWorkThread([&] { return toResult(devices().SetPlayoutVolume(volume)); });
}

uint32_t AudioDeviceImp::getPlayoutVolume() {
  return onWorkThread([this] { return devices().GetPlayoutVolume(); });
}

int AudioDeviceImp::playVoice(const std::string& file, bool /*option*/, uint32_t /*value*/) {
  const int result = InputStringArgValid(file);
  return result != 0 ? result : WYL_Failture;
}

bool AudioDeviceImp::hasMicrophone() {
  std::vector<Microphone> microphones;
  getMicrophones(microphones);
  return !microphones.empty();
}

Microphone AudioDeviceImp::makeRoomMicrophone() {
  Microphone microphone;
  // Does not change threads itself, so the caller must be on the work thread, as
  // `getFakeMicrophoneId` is.
  devices().GetFakeMicphone(microphone);
  return microphone;
}

void AudioDeviceImp::listOwnDevices(OwnDevices& devices) {
  // Fetched into a list of its own and then appended, so that what `devices` holds already stays.
  std::vector<Microphone> microphones;
  getMicrophones(microphones);
  devices.microphones.insert(devices.microphones.end(), microphones.begin(), microphones.end());
  std::vector<Speaker> speakers;
  getSpeakers(speakers);
  devices.speakers.insert(devices.speakers.end(), speakers.begin(), speakers.end());
}

void AudioDeviceImp::listenTo(MultiDeviceManager* devices) {
  // Null ends the listening. The former manager must still exist here, as it is called to
  // unregister; the same one again changes nothing, so nothing is registered twice.
  if (devices == heard_) return;
  if (heard_) {
    heard_->unregisterMicrophoneListener(this);
    heard_->unregisterSpeakerListener(this);
  }
  heard_ = devices;
  if (!heard_) return;
  heard_->registerMicrophoneListener(this);
  heard_->registerSpeakerListener(this);
}

void AudioDeviceImp::onDevicesReplaced() {
  // Nobody listens before the first `listenTo` or after `UnInit`, and a replacement must not start
  // it.
  if (!heard_) return;
  listenTo(&devices());
  owner_.onMicrophonesChanged();
}

void AudioDeviceImp::UnInit() {
  // Comes first, so that no device reports to this object while the base class shuts down.
  listenTo(nullptr);
  RoomPart::UnInit();
}

/// Of several changes, the application hears the last, and once. A slider that sets the volume it hears of would go
/// round for ever.
void AudioDeviceImp::tellVolume(const std::shared_ptr<Volume>& volume, uint32_t percent,
                                void (IListener::*callback)(uint32_t)) {
  // Stored at once but read when the posted call runs. If 30, 40 and 50 are stored before the
  // first call runs, that one reports 50; the other two find 50 in `told` and stay silent. The
  // calls share `volume`, so it lives as long as the last of them.
  volume->now = percent;
  notify([volume = volume, callback](IListener& listener) {
    const int64_t now = volume->now;
    if (volume->told.exchange(now) != now) (listener.*callback)(static_cast<uint32_t>(now));
  });
}

void AudioDeviceImp::OnMicrophonePlugin(const Microphone& microphone) {
  notify(&IListener::onMicrophonePlugin, microphone);
  // Posted, so that the owner hears of it on the work thread, whichever thread the event came on.
  tasks_.post(getWorkThread(), [this] { owner_.onMicrophonesChanged(); });
}

void AudioDeviceImp::OnMicrophonePlugout(const Microphone& microphone) {
  notify(&IListener::onMicrophonePlugout, microphone);
  tasks_.post(getWorkThread(), [this] { owner_.onMicrophonesChanged(); });
}

}  // namespace rtcimp
