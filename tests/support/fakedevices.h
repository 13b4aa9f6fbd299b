#ifndef TESTS_SUPPORT_FAKEDEVICES_H_
#define TESTS_SUPPORT_FAKEDEVICES_H_

#include <algorithm>
#include <string>
#include <vector>

#include "wyl/devicemanager.h"
#include "wyl/thread/listeners.h"

namespace wyltest {

/// Devices that the test plugs and unplugs: `room.devices = &devices`. The first ones are in use, until others are
/// chosen or they are gone. Listeners are called on the given thread. On one thread at a time.
class FakeDevices : public qelv::wyl::MultiDeviceManager {
 public:
  using Camera = qelv::wyl::Camera;
  using Microphone = qelv::wyl::Microphone;
  using Speaker = qelv::wyl::Speaker;

  explicit FakeDevices(rtc::Thread* signalThread)
      : cameraListeners_(signalThread), microphoneListeners_(signalThread), speakerListeners_(signalThread) {}

  /// A device with that id; its `realid` is "real " and the id.
  template <typename Record>
  static Record device(const std::string& id) {
    Record record;
    record.id = record.name = id;
    record.realid = "real " + id;
    record.status = qelv::wyl::DeviceStatus::ready;
    return record;
  }

  void plugCamera(const std::string& id) {
    cameras.push_back(device<Camera>(id));
    cameraListeners_.notify(&qelv::wyl::CameraListener::OnCameraPlugin, cameras.back());
  }
  void unplugCamera(const std::string& id) {
    cameraListeners_.notify(&qelv::wyl::CameraListener::OnCameraPlugout, taken(cameras, id));
  }
  void plugMicrophone(const std::string& id) {
    microphones.push_back(device<Microphone>(id));
    microphoneListeners_.notify(&qelv::wyl::MicrophoneListener::OnMicrophonePlugin, microphones.back());
  }
  void unplugMicrophone(const std::string& id) {
    microphoneListeners_.notify(&qelv::wyl::MicrophoneListener::OnMicrophonePlugout, taken(microphones, id));
  }
  void plugSpeaker(const std::string& id) {
    speakers.push_back(device<Speaker>(id));
    speakerListeners_.notify(&qelv::wyl::SpeakerListener::OnSpeakerPlugin, speakers.back());
  }
  void unplugSpeaker(const std::string& id) {
    speakerListeners_.notify(&qelv::wyl::SpeakerListener::OnSpeakerPlugout, taken(speakers, id));
  }

  std::vector<Camera> cameras;
  std::vector<qelv::wyl::CameraCapability> capabilities = {{1280, 720, 30}, {640, 480, 30}};  ///< Of every camera.
  std::vector<Microphone> microphones;
  std::vector<Speaker> speakers;
  std::vector<qelv::wyl::ScreenWindow> screens;
  uint32_t recordingVolume = 100, playoutVolume = 100;

  // MultiDeviceManager

  void registerCameraListener(qelv::wyl::CameraListener* listener) override { cameraListeners_.add(listener); }
  void registerMicrophoneListener(qelv::wyl::MicrophoneListener* listener) override {
    microphoneListeners_.add(listener);
  }
  void registerSpeakerListener(qelv::wyl::SpeakerListener* listener) override { speakerListeners_.add(listener); }
  void unregisterCameraListener(qelv::wyl::CameraListener* listener) override { cameraListeners_.remove(listener); }
  void unregisterMicrophoneListener(qelv::wyl::MicrophoneListener* listener) override {
    microphoneListeners_.remove(listener);
  }
  void unregisterSpeakerListener(qelv::wyl::SpeakerListener* listener) override { speakerListeners_.remove(listener); }

  bool GetCameras(std::vector<Camera>& list) override { return add(cameras, list); }
  bool GetMicphones(std::vector<Microphone>& list) override { return add(microphones, list); }
  bool GetSpeakers(std::vector<Speaker>& list) override { return add(speakers, list); }
  bool GetScreenWnds(std::vector<qelv::wyl::ScreenWindow>& list) override { return add(screens, list); }
  std::vector<qelv::wyl::CameraCapability> GetCapabilities(const std::string& cameraId) override {
    return contains(cameras, cameraId) ? capabilities : std::vector<qelv::wyl::CameraCapability>();
  }
  bool GetFakeMicphone(Microphone& microphone) override {
    microphone = device<Microphone>("fake microphone " + std::to_string(++fakeMicrophones_));
    microphone.name = "fake_audio_device";
    return true;
  }

  bool GetRecordingMicrophone(Microphone& microphone) override { return getFirst(microphones, microphone); }
  bool SetRecordingMicrophone(const Microphone& microphone) override { return putFirst(microphones, microphone.id); }
  bool GetPlayoutSpeaker(Speaker& speaker) override { return getFirst(speakers, speaker); }
  bool SetPlayoutSpeaker(const Speaker& speaker) override { return putFirst(speakers, speaker.id); }

  bool SetRecordingVolume(uint32_t percent) override {
    microphoneListeners_.notify(&qelv::wyl::MicrophoneListener::OnMicrophoneVolumeChanged, percent);
    return recordingVolume = percent, true;
  }
  uint32_t GetRecordingVolume() override { return recordingVolume; }
  bool SetPlayoutVolume(uint32_t percent) override { return playoutVolume = percent, true; }
  uint32_t GetPlayoutVolume() override { return playoutVolume; }

 private:
  template <typename Record>
  static auto find(std::vector<Record>& records, const std::string& id) {
    return std::ranges::find(records, id, &Record::id);
  }
  template <typename Record>
  static bool contains(std::vector<Record>& records, const std::string& id) {
    return find(records, id) != records.end();
  }
  template <typename Record>
  static Record taken(std::vector<Record>& records, const std::string& id) {
    const auto found = find(records, id);
    Record record = *found;
    record.status = qelv::wyl::DeviceStatus::none;
    records.erase(found);
    return record;
  }
  template <typename Record>
  static bool add(const std::vector<Record>& records, std::vector<Record>& list) {
    list.insert(list.end(), records.begin(), records.end());
    return !records.empty();
  }
  template <typename Record>
  static bool getFirst(const std::vector<Record>& records, Record& record) {
    if (!records.empty()) record = records.front();
    return !records.empty();
  }
  template <typename Record>
  static bool putFirst(std::vector<Record>& records, const std::string& id) {
    const auto found = find(records, id);
    if (found == records.end()) return false;
    std::rotate(records.begin(), found, found + 1);
    return true;
  }

  rtcimp::Listeners<qelv::wyl::CameraListener> cameraListeners_;
  rtcimp::Listeners<qelv::wyl::MicrophoneListener> microphoneListeners_;
  rtcimp::Listeners<qelv::wyl::SpeakerListener> speakerListeners_;
  int fakeMicrophones_ = 0;
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_FAKEDEVICES_H_
