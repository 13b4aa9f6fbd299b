#ifndef WYL_WYLBASE_PEERCONNECTION_SESSION_SOUND_H_
#define WYL_WYLBASE_PEERCONNECTION_SESSION_SOUND_H_

#include <string>
#include <utility>

#include "wyl/wylbase/peerconnection/session/sessioncontext.h"
#include "wyl/wylbase/peerconnection/statistics/audiolevelmonitor.h"
#include "wyl/wylbase/peerconnection/streams/soundcontrol.h"

namespace rtcimp {

/// Mutes what is sent and received, and measures it.
class Sound final : public SoundControl {
 public:
  explicit Sound(const SessionContext& session);

  int muteMedia(const MediaId& media, bool mute) override;
  void muteAllRemoteAudio(bool mute) override { session_.resources.MuteAllRemoteAudio(mute); }
  void muteUserAudio(const std::string& userId, bool mute) override {
    session_.resources.SetUserAudioMute(userId, mute);
  }
  bool ismuteUserAudio(const std::string& userId) const override { return session_.resources.IsUserAudioMute(userId); }

  int enableAudioMonitor(bool enable) override;
  void enableAudioOptions() override;
  bool mp4ImporterUserAudioStateStart(const std::string& userId, uint32_t interval) override {
    return session_.stats.startStaticTTS(userId, interval);
  }
  void mp4ImporterUserAudioStateStop(bool isLeave) override { session_.stats.stopStaticTTS(isLeave); }

  // For the session.

  /// Sound levels are read from this connection. Null has to be set before it is closed.
  void setConnection(rtc::scoped_refptr<webrtc::PeerConnectionInterface> connection) {
    monitor_.setConnection(std::move(connection));
  }
  void clear() {
    monitor_.audioMonitor(false);
    session_.stats.stopStaticTTS(/*reset=*/true);
  }

 private:
  const SessionContext session_;
  AudioLevelMonitor monitor_;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_SESSION_SOUND_H_
