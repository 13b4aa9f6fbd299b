#ifndef WYL_DEVICEMANAGER_H_
#define WYL_DEVICEMANAGER_H_

#include <cstdint>
#include <string>
#include <vector>

#include "wyl/audiointerface.h"
#include "wyl/device.h"
#include "wyl/export.h"
#include "wyl/resultcode.h"

namespace qelv::wyl {

/// Who wants to hear of devices that come, go and change. Called on "SignalThread", one call at a time. May call the
/// kit; must not block.
class CameraListener {
 public:
  virtual ~CameraListener() = default;
  virtual void OnCameraPlugin(const Camera& /*camera*/) {}
  virtual void OnCameraPlugout(const Camera& /*camera*/) {}
};

class MicrophoneListener {
 public:
  virtual ~MicrophoneListener() = default;
  virtual void OnMicrophonePlugin(const Microphone& /*microphone*/) {}
  virtual void OnMicrophonePlugout(const Microphone& /*microphone*/) {}

  /// Another one records from now on, also when it takes the place of one that was unplugged.
  virtual void OnRecordingMicrophoneChanged(const Microphone& /*microphone*/) {}
  virtual void OnMicrophoneVolumeChanged(uint32_t /*percent*/) {}
};

class SpeakerListener {
 public:
  virtual ~SpeakerListener() = default;
  virtual void OnSpeakerPlugin(const Speaker& /*speaker*/) {}
  virtual void OnSpeakerPlugout(const Speaker& /*speaker*/) {}
  virtual void OnPlayoutSpeakerChanged(const Speaker& /*speaker*/) {}
  virtual void OnSpeakerVolumeChanged(uint32_t /*percent*/) {}
};

/// What all device managers have in common. From any thread and from within callbacks.
class WYL_API DeviceNotifier {
 public:
  /// A listener that is registered twice is called once. It belongs to the caller.
  virtual void registerCameraListener(CameraListener* listener) = 0;
  virtual void registerMicrophoneListener(MicrophoneListener* listener) = 0;
  virtual void registerSpeakerListener(SpeakerListener* listener) = 0;

  /// Waits for a callback of this listener that is running, unless called from within it: the listener is not called
  /// after this returns.
  virtual void unregisterCameraListener(CameraListener* listener) = 0;
  virtual void unregisterMicrophoneListener(MicrophoneListener* listener) = 0;
  virtual void unregisterSpeakerListener(SpeakerListener* listener) = 0;

  // Tests of the devices. Not available yet: these answer `WYL_Failture`, and false.
  virtual int getRecordLevel() { return WYL_Failture; }
  virtual int getPlayoutLevel() { return WYL_Failture; }
  virtual bool recordPlayStart() { return false; }
  virtual bool recordPlayStop() { return false; }
  virtual bool playVoice(const std::string& /*file*/, bool /*option*/, uint32_t /*value*/) { return false; }
  virtual bool isPlayingVoice() { return false; }
  virtual bool stopVoice() { return false; }

 protected:
  virtual ~DeviceNotifier() = default;
};

/// The cameras, microphones, speakers, screens and windows of this machine, as rooms know them.
///
/// Every device has an `id` that no device of another participant has, and keeps it as long as the manager lives, also
/// when it is unplugged and comes back. Only when somebody else joins a room, cameras, microphones and speakers get
/// other ids, since those begin with the user's. The kit knows the former ones all the same. A `realid` is the system's
/// own.
///
/// The first microphone and the first speaker of a list are those in use. One named "default: ..." stands for whatever
/// the system prefers, now and later; any other stands for itself.
///
/// The functions may be called from any thread. Lists are added to what the caller's vector holds.
class WYL_API GlobalDeviceManager : public DeviceNotifier {
 public:
  /// The process's manager. It belongs to the kit, and `IWYLEngine::uninit` ends it.
  static GlobalDeviceManager* Instance();

  // Each is false when there is none.

  static bool GetCameras(std::vector<Camera>& cameras);
  static bool GetMicphones(std::vector<Microphone>& microphones);
  static bool GetSpeakers(std::vector<Speaker>& speakers);

  /// The screens and windows that can be shared.
  static bool GetScreenWnds(std::vector<ScreenWindow>& screens);

  /// What a camera can capture; empty for an unknown one.
  static std::vector<CameraCapability> GetCapabilities(const std::string& cameraId);

  /// The name under which a room knows whatever microphone is in use, with a new id at each call.
  static bool GetFakeMicphone(Microphone& microphone);

  /// The devices in use; false when there is none. A new choice takes effect at once, also during a call. When the new
  /// device cannot be used, the answer is false and the old one stays in use.
  static bool GetRecordingMicrophone(Microphone& microphone);
  static bool SetRecordingMicrophone(const Microphone& microphone);
  static bool GetPlayoutSpeaker(Speaker& speaker);
  static bool SetPlayoutSpeaker(const Speaker& speaker);

  /// Of the devices in use, in percent.
  static bool SetRecordingVolume(uint32_t percent);
  static uint32_t GetRecordingVolume();
  static bool SetPlayoutVolume(uint32_t percent);
  static uint32_t GetPlayoutVolume();

  /// The application takes the place of the microphone, of the speaker, or of both: for the whole process, and also
  /// during a call. Null leaves that direction to the devices. They belong to the application, and are not called any
  /// more once others have taken their place. Always true.
  static bool SetAudioInterface(AudioInInterface* in, AudioOutInterface* out);
};

/// The same devices with ids of their own, for `IRoom::setMultiDeviceManager`: a process that is in one room as several
/// users needs a manager for each of them.
///
/// Unlike the functions of `GlobalDeviceManager`, what is set here is told to the listeners of all managers.
class WYL_API MultiDeviceManager : public DeviceNotifier {
 public:
  /// `IWYLEngine::uninit` ends it, as `Destroy` does.
  static MultiDeviceManager* Create();

  /// The manager must not be used any more, also not by a room.
  static void Destroy(MultiDeviceManager* manager);

  virtual bool GetCameras(std::vector<Camera>& cameras) = 0;
  virtual bool GetMicphones(std::vector<Microphone>& microphones) = 0;
  virtual bool GetSpeakers(std::vector<Speaker>& speakers) = 0;
  virtual bool GetScreenWnds(std::vector<ScreenWindow>& screens) = 0;
  virtual std::vector<CameraCapability> GetCapabilities(const std::string& cameraId) = 0;
  virtual bool GetFakeMicphone(Microphone& microphone) = 0;

  virtual bool GetRecordingMicrophone(Microphone& microphone) = 0;
  virtual bool SetRecordingMicrophone(const Microphone& microphone) = 0;
  virtual bool GetPlayoutSpeaker(Speaker& speaker) = 0;
  virtual bool SetPlayoutSpeaker(const Speaker& speaker) = 0;

  virtual bool SetRecordingVolume(uint32_t percent) = 0;
  virtual uint32_t GetRecordingVolume() = 0;
  virtual bool SetPlayoutVolume(uint32_t percent) = 0;
  virtual uint32_t GetPlayoutVolume() = 0;

  /// The same as that of `GlobalDeviceManager`: the process has one sound.
  static bool SetAudioInterface(AudioInInterface* in, AudioOutInterface* out) {
    return GlobalDeviceManager::SetAudioInterface(in, out);
  }
};

}  // namespace qelv::wyl

#endif  // WYL_DEVICEMANAGER_H_
