#ifndef WYL_IAUDIODEVICE_H_
#define WYL_IAUDIODEVICE_H_

#include <cstdint>
#include <string>
#include <vector>

#include "wyl/device.h"
#include "wyl/export.h"

namespace qelv::wyl {

/// The microphones and speakers that a room uses: which there are, which one is in use, and how loud it is. Reached by
/// `IMAudio::getAudioDevice`. Its methods may be called from any thread and from within callbacks, also while the room
/// is not joined.
///
/// Nothing has to be chosen: the system's default devices are in use at first, and when a device is unplugged, another
/// one takes its place without an interruption for those who listen.
class WYL_API IAudioDevice {
 public:
  /// Called while the room is joined, on "SignalThread", one call at a time. May call the kit; must not block.
  class IListener {
   public:
    virtual ~IListener() = default;
    virtual void onMicrophonePlugin(const Microphone& /*microphone*/) {}
    virtual void onMicrophonePlugout(const Microphone& /*microphone*/) {}
    virtual void onSpeakerPlugin(const Speaker& /*speaker*/) {}
    virtual void onSpeakerPlugout(const Speaker& /*speaker*/) {}

    // In percent.
    virtual void onMicrophoneVolumeChanged(uint32_t /*volume*/) {}
    virtual void onSpeakerVolumeChanged(uint32_t /*volume*/) {}
  };

  /// Replaces the listener; nullptr removes it. Waits for a callback that is running, unless called from within one:
  /// the old listener is not called after this returns.
  virtual int setListener(IListener* listener) = 0;

  /// Adds them to the list, the one in use first.
  virtual int getMicrophones(std::vector<Microphone>& microphones) = 0;
  virtual int getSpeakers(std::vector<Speaker>& speakers) = 0;

  /// An empty record when there is none.
  virtual Microphone getMicrophone(const std::string& deviceId) = 0;
  virtual Speaker getSpeaker(const std::string& deviceId) = 0;
  virtual Microphone getRecordingMicrophone() = 0;
  virtual Speaker getPlayoutSpeaker() = 0;

  /// The microphone that stands for the application's own sound on a machine without any; empty when there is none.
  virtual std::string getFakeMicrophoneId() = 0;

  /// Takes effect at once, also during a call. The volume stays. `WYL_Error_Not_Found` for an unknown device,
  /// `WYL_Failture` when it cannot be used: then the old one stays in use.
  virtual int setRecordingMicrophone(const std::string& deviceId) = 0;
  virtual int setPlayoutSpeaker(const std::string& deviceId) = 0;

  /// Of the device in use, in percent.
  virtual int setRecordingVolume(uint32_t volume) = 0;
  virtual uint32_t getRecordingVolume() = 0;
  virtual int setPlayoutVolume(uint32_t volume) = 0;
  virtual uint32_t getPlayoutVolume() = 0;

  // Tests of the devices, which no device manager offers yet: these answer `WYL_Failture`, and false.
  virtual int recordPlayStart() = 0;
  virtual int recordPlayStop() = 0;
  virtual int playVoice(const std::string& file, bool option, uint32_t value) = 0;
  virtual int stopVoice() = 0;
  virtual bool isPlayingVoice() = 0;
  virtual uint32_t getRecordLevel() = 0;
  virtual uint32_t getPlayoutLevel() = 0;

 protected:
  virtual ~IAudioDevice() = default;
};

}  // namespace qelv::wyl

#endif  // WYL_IAUDIODEVICE_H_
