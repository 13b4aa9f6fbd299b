#ifndef WYL_WYLBASE_PEERCONNECTION_STREAMS_SOUNDCONTROL_H_
#define WYL_WYLBASE_PEERCONNECTION_STREAMS_SOUNDCONTROL_H_

#include <cstdint>
#include <string>

#include "wyl/wylbase/peerconnection/streams/mediaid.h"

namespace rtcimp {

/// What of a room's media is silent, and how loud the rest is. For "SDKThread"; everything happens during the call.
class SoundControl {
 public:
  /// Any media: a muted video is black.
  [[nodiscard]] virtual int muteMedia(const MediaId& media, bool mute) = 0;
  /// Also who is heard later.
  virtual void muteAllRemoteAudio(bool mute) = 0;
  virtual void muteUserAudio(const std::string& userId, bool mute) = 0;
  virtual bool ismuteUserAudio(const std::string& userId) const = 0;

  /// The audio sink hears levels twice a second; over later connections of this session, too. 1015 without one.
  [[nodiscard]] virtual int enableAudioMonitor(bool enable) = 0;

  /// The audio sink hears every so many milliseconds how much of a participant's sound has arrived. In place of any
  /// other participant. False for an interval of 0.
  [[nodiscard]] virtual bool mp4ImporterUserAudioStateStart(const std::string& userId, uint32_t interval) = 0;
  /// What has arrived by now does not count the next time, unless he has left.
  virtual void mp4ImporterUserAudioStateStop(bool isLeave) = 0;

  /// Applies the engine options about sound processing to the microphone.
  virtual void enableAudioOptions() = 0;

 protected:
  ~SoundControl() = default;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STREAMS_SOUNDCONTROL_H_
