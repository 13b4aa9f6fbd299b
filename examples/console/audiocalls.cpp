#include "roomcalls.h"
#include "wyl/iaudiodevice.h"
#include "wyl/imaudio.h"

using namespace qelv::wyl;
using Arguments = Console::Arguments;

void RoomCalls::addAudioCalls() {
  const auto ofAudio = [this](const char* usage, const char* help, auto call) {
    add(usage, help, &IMAudio::getAudio, call);
  };
  ofAudio("openMicrophone", "lets everybody hear the microphone",
          [](IMAudio& m, const Arguments&) { return m.openMicrophone(); });
  ofAudio("closeMicrophone", "ends that", [](IMAudio& m, const Arguments&) { return m.closeMicrophone(); });
  ofAudio("muteMicrophone", "silences it", [](IMAudio& m, const Arguments&) { return m.muteMicrophone(); });
  ofAudio("unmuteMicrophone", "ends that", [](IMAudio& m, const Arguments&) { return m.unmuteMicrophone(); });
  ofAudio("ismuteMicrophone", "whether it is silenced",
          [](IMAudio& m, const Arguments&) { return m.ismuteMicrophone(); });
  ofAudio("getMicrophoneStatus", "1 ready, 2 heard, 3 muted",
          [](IMAudio& m, const Arguments&) { return m.getMicrophoneStatus(); });
  ofAudio("muteSpeaker", "silences everybody else", [](IMAudio& m, const Arguments&) { return m.muteSpeaker(); });
  ofAudio("unmuteSpeaker", "ends that", [](IMAudio& m, const Arguments&) { return m.unmuteSpeaker(); });
  ofAudio("ismuteSpeaker", "whether they are silenced", [](IMAudio& m, const Arguments&) { return m.ismuteSpeaker(); });
  ofAudio("muteAudio USER", "silences one participant",
          [](IMAudio& m, const Arguments& a) { return m.muteAudio(a[0]); });
  ofAudio("unmuteAudio USER", "ends that", [](IMAudio& m, const Arguments& a) { return m.unmuteAudio(a[0]); });
  ofAudio("ismuteAudio USER", "whether that one is silenced",
          [](IMAudio& m, const Arguments& a) { return m.ismuteAudio(a[0]); });
  ofAudio("getRemoteMicrophoneStatus USER", "that of a participant",
          [](IMAudio& m, const Arguments& a) { return m.getRemoteMicrophoneStatus(a[0]); });
  ofAudio("remotecmdOpenMicrophone USER", "asks a participant to be heard",
          [](IMAudio& m, const Arguments& a) { return m.remotecmdOpenMicrophone(a[0]); });
  ofAudio("remotecmdCloseMicrophone USER", "asks to end that",
          [](IMAudio& m, const Arguments& a) { return m.remotecmdCloseMicrophone(a[0]); });
  ofAudio("remotecmdMuteMicrophone USER", "asks a participant for silence",
          [](IMAudio& m, const Arguments& a) { return m.remotecmdMuteMicrophone(a[0]); });
  ofAudio("remotecmdUnmuteMicrophone USER", "asks to end that",
          [](IMAudio& m, const Arguments& a) { return m.remotecmdUnmuteMicrophone(a[0]); });
  ofAudio("monitorAudioLevel", "tells how loud everybody is",
          [](IMAudio& m, const Arguments&) { return m.monitorAudioLevel(); });
  ofAudio("unmonitorAudioLevel", "ends that", [](IMAudio& m, const Arguments&) { return m.unmonitorAudioLevel(); });
  ofAudio("ismonitorAudioLevel", "whether it does",
          [](IMAudio& m, const Arguments&) { return m.ismonitorAudioLevel(); });
  ofAudio("subscribeMicrophone USER", "hears a participant, in rooms where that does not go by itself",
          [](IMAudio& m, const Arguments& a) { return m.subscribe(a[0]); });
  ofAudio("unsubscribeMicrophone USER", "ends that",
          [](IMAudio& m, const Arguments& a) { return m.unsubscribe(a[0]); });
  ofAudio("getPubAudioUsers", "who is sent from here",
          [](IMAudio& m, const Arguments&) { return list(m, &IMAudio::getPubAudioUsers, "users"); });
  ofAudio("getSubAudioUsers", "who is heard here",
          [](IMAudio& m, const Arguments&) { return list(m, &IMAudio::getSubAudioUsers, "users"); });
  ofAudio("isAudioPublished USER", "whether the user's microphone is open",
          [](IMAudio& m, const Arguments& a) { return m.isAudioPublished(a[0]); });
  ofAudio("isAudioSubscribed USER", "whether it is heard here",
          [](IMAudio& m, const Arguments& a) { return m.isAudioSubscribed(a[0]); });
  ofAudio("setMicrophoneKeepAliveTime MS", "how long the service keeps it open without us",
          [](IMAudio& m, const Arguments& a) {
            m.setPublishKeepAliveTime(number(a[0]));
            return 0;
          });
}

void RoomCalls::addAudioDeviceCalls() {
  const auto ofDevice = [this](const char* usage, const char* help, auto call) {
    add(usage, help, &IMAudio::getAudio,
        [call](IMAudio& audio, const Arguments& a) { return call(*audio.getAudioDevice(), a); });
  };
  ofDevice("getMicrophones", "the microphones, the one in use first",
           [](IAudioDevice& d, const Arguments&) { return list(d, &IAudioDevice::getMicrophones, "microphones"); });
  ofDevice("getSpeakers", "the speakers, the one in use first",
           [](IAudioDevice& d, const Arguments&) { return list(d, &IAudioDevice::getSpeakers, "speakers"); });
  ofDevice("getMicrophone DEVICE", "all about a microphone",
           [](IAudioDevice& d, const Arguments& a) { return d.getMicrophone(a[0]); });
  ofDevice("getSpeaker DEVICE", "all about a speaker",
           [](IAudioDevice& d, const Arguments& a) { return d.getSpeaker(a[0]); });
  ofDevice("getRecordingMicrophone", "the microphone in use",
           [](IAudioDevice& d, const Arguments&) { return d.getRecordingMicrophone(); });
  ofDevice("getPlayoutSpeaker", "the speaker in use",
           [](IAudioDevice& d, const Arguments&) { return d.getPlayoutSpeaker(); });
  ofDevice("getFakeMicrophoneId", "the microphone that stands for the application's sound",
           [](IAudioDevice& d, const Arguments&) { return d.getFakeMicrophoneId(); });
  ofDevice("setRecordingMicrophone DEVICE", "uses another microphone",
           [](IAudioDevice& d, const Arguments& a) { return d.setRecordingMicrophone(a[0]); });
  ofDevice("setPlayoutSpeaker DEVICE", "uses another speaker",
           [](IAudioDevice& d, const Arguments& a) { return d.setPlayoutSpeaker(a[0]); });
  ofDevice("setRecordingVolume PERCENT", "of the microphone",
           [](IAudioDevice& d, const Arguments& a) { return d.setRecordingVolume(number(a[0])); });
  ofDevice("getRecordingVolume", "of the microphone, in percent",
           [](IAudioDevice& d, const Arguments&) { return d.getRecordingVolume(); });
  ofDevice("setPlayoutVolume PERCENT", "of the speaker",
           [](IAudioDevice& d, const Arguments& a) { return d.setPlayoutVolume(number(a[0])); });
  ofDevice("getPlayoutVolume", "of the speaker, in percent",
           [](IAudioDevice& d, const Arguments&) { return d.getPlayoutVolume(); });
}
