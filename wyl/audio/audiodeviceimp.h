#ifndef WYL_AUDIO_AUDIODEVICEIMP_H_
#define WYL_AUDIO_AUDIODEVICEIMP_H_

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "wyl/devicemanager.h"
#include "wyl/iaudiodevice.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/module/roompart.h"

namespace rtcimp {

/// The microphones and speakers of the room's device manager. What it reports of them reaches the application's
/// listener while the room is joined.
class AudioDeviceImp final : public qelv::wyl::IAudioDevice,
                             public RoomPart<qelv::wyl::IAudioDevice::IListener>,
                             private qelv::wyl::MicrophoneListener,
                             private qelv::wyl::SpeakerListener {
 public:
  using Microphone = qelv::wyl::Microphone;
  using Speaker = qelv::wyl::Speaker;

  class Owner {
   public:
    /// One was plugged in or unplugged. On "SDKThread".
    virtual void onMicrophonesChanged() = 0;

   protected:
    ~Owner() = default;
  };

  AudioDeviceImp(RoomServices& room, Owner& owner) : RoomPart(room), owner_(owner) {}
  ~AudioDeviceImp() override { listenTo(nullptr); }

  int setListener(IListener* listener) override;

  int getMicrophones(std::vector<Microphone>& microphones) override;
  int getSpeakers(std::vector<Speaker>& speakers) override;
  Microphone getMicrophone(const std::string& deviceId) override;
  Speaker getSpeaker(const std::string& deviceId) override;
  Microphone getRecordingMicrophone() override;
  Speaker getPlayoutSpeaker() override;
  std::string getFakeMicrophoneId() override;
  int setRecordingMicrophone(const std::string& deviceId) override;
  int setPlayoutSpeaker(const std::string& deviceId) override;

  int setRecordingVolume(uint32_t volume) override;
  uint32_t getRecordingVolume() override;
  int setPlayoutVolume(uint32_t volume) override;
  uint32_t getPlayoutVolume() override;

  int recordPlayStart() override { return WYL_Failture; }
  int recordPlayStop() override { return WYL_Failture; }
  int playVoice(const std::string& file, bool option, uint32_t value) override;
  int stopVoice() override { return WYL_Failture; }
  bool isPlayingVoice() override { return false; }
  uint32_t getRecordLevel() override { return WYL_Failture; }
  uint32_t getPlayoutLevel() override { return WYL_Failture; }

  // On "SDKThread".
  bool hasMicrophone();
  /// The name under which the room knows whatever microphone is in use.
  Microphone makeRoomMicrophone();

  void listOwnDevices(OwnDevices& devices) override;
  void onJoined(bool /*isReturn*/) override { listenTo(&devices()); }
  void onDevicesReplaced() override;
  void UnInit() override;

 private:
  qelv::wyl::MultiDeviceManager& devices() const;
  void listenTo(qelv::wyl::MultiDeviceManager* devices);

  // Listeners of the device manager, on "SignalThread".
  void OnMicrophonePlugin(const Microphone& microphone) override;
  void OnMicrophonePlugout(const Microphone& microphone) override;
  void OnMicrophoneVolumeChanged(uint32_t percent) override {
    tellVolume(microphoneVolume_, percent, &IListener::onMicrophoneVolumeChanged);
  }
  void OnSpeakerPlugin(const Speaker& speaker) override { notify(&IListener::onSpeakerPlugin, speaker); }
  void OnSpeakerPlugout(const Speaker& speaker) override { notify(&IListener::onSpeakerPlugout, speaker); }
  void OnSpeakerVolumeChanged(uint32_t percent) override {
    tellVolume(speakerVolume_, percent, &IListener::onSpeakerVolumeChanged);
  }

  /// In percent.
  struct Volume {
    std::atomic<int64_t> now{-1}, told{-1};
  };
  void tellVolume(const std::shared_ptr<Volume>& volume, uint32_t percent, void (IListener::*callback)(uint32_t));

  Owner& owner_;
  const std::shared_ptr<Volume> microphoneVolume_ = std::make_shared<Volume>();
  const std::shared_ptr<Volume> speakerVolume_ = std::make_shared<Volume>();
  qelv::wyl::MultiDeviceManager* heard_ = nullptr;  // That it listens to, while the room is joined.
};

}  // namespace rtcimp

#endif  // WYL_AUDIO_AUDIODEVICEIMP_H_
