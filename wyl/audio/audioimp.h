#ifndef WYL_AUDIO_AUDIOIMP_H_
#define WYL_AUDIO_AUDIOIMP_H_

#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "wyl/audio/audiodatalistenerproxy.h"
#include "wyl/audio/audiodeviceimp.h"
#include "wyl/audio/datacb2listener.h"
#include "wyl/audio/remotemicrophones.h"
#include "wyl/imaudio.h"
#include "wyl/wylbase/peerconnection/streams/streams.h"
#include "wyl/wylcommon/module/roommoduleinternal.h"

namespace rtcimp {

/// The sound of a room: the own microphone, as the room knows it, and those of the others.
class AudioImp final : public RoomModuleInternal<qelv::wyl::IMAudio>,
                       private ConnectionAudioSink,
                       private AudioDeviceImp::Owner {
 public:
  using DeviceStatus = qelv::wyl::DeviceStatus;

  explicit AudioImp(RoomServices& room);

  int openMicrophone() override;
  int closeMicrophone() override;
  int muteMicrophone() override { return setMicrophoneMuted(true); }
  int unmuteMicrophone() override { return setMicrophoneMuted(false); }
  bool ismuteMicrophone() override;
  DeviceStatus getMicrophoneStatus() override;

  int muteSpeaker() override { return setSpeakerMuted(true); }
  int unmuteSpeaker() override { return setSpeakerMuted(false); }
  bool ismuteSpeaker() override;
  int muteAudio(const std::string& userId) override { return setUserMuted(userId, true); }
  int unmuteAudio(const std::string& userId) override { return setUserMuted(userId, false); }
  bool ismuteAudio(const std::string& userId) override;

  DeviceStatus getRemoteMicrophoneStatus(const std::string& userId) override;
  int remotecmdOpenMicrophone(const std::string& userId) override { return command(userId, room_pdu::pub); }
  int remotecmdCloseMicrophone(const std::string& userId) override { return command(userId, room_pdu::unpub); }
  int remotecmdMuteMicrophone(const std::string& userId) override { return command(userId, room_pdu::mute); }
  int remotecmdUnmuteMicrophone(const std::string& userId) override { return command(userId, room_pdu::unmute); }

  qelv::wyl::IAudioDevice* getAudioDevice() override { return &devices_; }

  int monitorAudioLevel() override { return setMonitoring(true); }
  int unmonitorAudioLevel() override { return setMonitoring(false); }
  bool ismonitorAudioLevel() override;

  int subscribe(const std::string& userId) override;
  int unsubscribe(const std::string& userId) override;
  int getPubAudioUsers(std::vector<std::string>& userIds) override;
  int getSubAudioUsers(std::vector<std::string>& userIds) override;
  bool isAudioPublished(const std::string& userId) override;
  bool isAudioSubscribed(const std::string& userId) override;

  int registerPCMDataListener(const std::string& userId, qelv::wyl::IAudioDataListener* listener, unsigned sampleRate,
                              unsigned channels) override;
  int unregisterPCMDataListener(const std::string& userId) override;
  int setMixerDataListener(qelv::wyl::IAudioDataListener* listener, unsigned sampleRate, unsigned channels) override;

  void setPublishKeepAliveTime(int timeout) override;

  /// The microphone that others know a user by; no device id when he has none.
  MediaId mediaOf(const std::string& userId) const;

  void onJoined(bool isReturn) override;
  void onUserListed(const room_pdu::UserInfo& entry) override;
  void onUserLeft(const qelv::wyl::User& user) override;
  void onVoiceActivated() override { monitorAudioLevel(); }
  void UnInit() override;
  void close() override;

 private:
  using DataListener = std::shared_ptr<AudioDataListenerProxy>;
  struct MixListener {
    std::unique_ptr<DataCb2Listener> pieces;
    DataListener listener;
  };

  using Requests = std::multiset<std::string>;  // User ids.

  int setMicrophoneMuted(bool isMuted);
  int setSpeakerMuted(bool isMuted);
  int setUserMuted(const std::string& userId, bool isMuted);
  int setMonitoring(bool on);

  DataListener makeDataListener(const std::string& userId, qelv::wyl::IAudioDataListener* listener, unsigned sampleRate,
                                bool isStereo) const;
  DataListener takeVoiceListener(const std::string& userId);
  MixListener replaceMixListener(MixListener next);

  // The own microphone.
  MediaId ownMedia() const;
  int whyNoMicrophone() const;
  int publish();
  int mute(bool isMuted);
  DeviceStatus ownStatus() const;
  void tellOwnStatus() { tellStatus(room_.getSelfUser().userId, ownStatus()); }
  void announceMicrophone();
  void tellRoomOwnStatus();
  void tellAllOwnStatus() {
    tellOwnStatus();
    tellRoomOwnStatus();
  }
  void onMicrophonesChanged() override;

  // Those of the others.
  int command(const std::string& userId, room_pdu::ResourceOpt what);
  int obey(room_pdu::ResourceOpt command);
  void addMicrophone(const std::string& userId, const qelv::wyl::Microphone& microphone);
  void hear(const std::string& userId, const std::string& deviceId);
  void onHearing(int result, const std::string& userId, const std::string& deviceId);
  void onOpened(const std::string& userId, const std::string& deviceId);
  void onClosed(const std::string& userId, const std::string& deviceId);
  void tellStatus(const std::string& userId, DeviceStatus status);

  void HandleAddMicphone(const room_pdu::AddSpeakerMsg& body, const qelv::wyl::User& sender);
  void HandleRemoveMicphone(const room_pdu::RemoveSpeakerMsg& body, const qelv::wyl::User& sender);
  void HandleUpdateSpeakerMsg(const room_pdu::UpdateSpeakerMsg& body, const qelv::wyl::User& sender);
  void HandleResourceIndiction(const room_pdu::ResourceIndiction& body, const qelv::wyl::User& sender);
  void HandleMediaPlayNotify(const room_pdu::MediaPlayEventNotify& body);
  void mp4ImporterUserAudioStateStart(const std::string& userId);
  void mp4ImporterUserAudioStateStop(const std::string& userId, bool isLeave);

  // ConnectionAudioSink
  void onPublishAudio(int result, const std::string& userId, const std::string& deviceId) override;
  void onUnpublishAudio(int result, const std::string& userId, const std::string& deviceId) override;
  void onSubscriptionAudio(int result, const std::string& userId, const std::string& deviceId) override;
  void onUnSubscriptionAudio(int result, const std::string& userId, const std::string& deviceId) override;
  void onRemoteMicrophonePublished(const std::string& userId, const std::string& deviceId) override;
  void onRemoteMicrophoneUnpublished(const std::string& userId, const std::string& deviceId) override;
  void onAudioLevelMonitorNotify(const std::vector<std::pair<MediaId, int>>& levels) override;
  void OnTTSPlayStats(uint32_t milliseconds) override {
    notify(&IListener::onMp4ImporterUserAudioStateNotify, milliseconds);
  }

  // What the application wants, through all stays in the room.
  bool isSpeakerMuted_ = false;
  bool isMonitoring_ = false;
  int32_t keepAliveTime_;
  std::map<std::string, DataListener> voiceListeners_;  // By user id.
  MixListener mixListener_;

  // Of this stay. On "SDKThread".
  qelv::wyl::Microphone microphone_;  // One id, whichever device records. Empty before the first is there.
  bool hasMicrophone_ = false;        // And the room knows of it.
  bool isMuted_ = false;
  RemoteMicrophones others_;
  std::map<std::string, DeviceStatus> told_;               // What the application knows, by user id.
  Requests subscriptions_, unsubscriptions_;               // Whose results the application waits for.
  std::set<std::pair<std::string, std::string>> unheard_;  // Users and microphones that are about to be tried again.
  std::string activeSpeaker_;
  std::string importer_;  // The user as whom the service plays a media file.

  AudioDeviceImp devices_;
};

}  // namespace rtcimp

#endif  // WYL_AUDIO_AUDIOIMP_H_
