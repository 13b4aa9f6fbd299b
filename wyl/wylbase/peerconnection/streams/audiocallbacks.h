#ifndef WYL_WYLBASE_PEERCONNECTION_STREAMS_AUDIOCALLBACKS_H_
#define WYL_WYLBASE_PEERCONNECTION_STREAMS_AUDIOCALLBACKS_H_

#include <functional>
#include <memory>
#include <string>

#include "api/media_stream_interface.h"

namespace rtcimp {

/// Who gets a room's sound as samples. For "SDKThread".
///
/// A sink stays through all connections and stays in the room, until it is taken away. It is called on threads of the
/// media engine and the mixer, with 10 ms of 16-bit samples, and must not keep them waiting.
class AudioCallbacks {
 public:
  using Sink = std::shared_ptr<webrtc::AudioTrackSinkInterface>;

  /// The voice of one participant; of the own one what is sent. 1015 while the microphone is closed.
  [[nodiscard]] virtual int RegisterAudioCallback(const std::string& userId, const Sink& sink) = 0;
  virtual void UnregisterAudioCallback(const Sink& sink) = 0;

  /// Whether a voice takes part in a mix. Is asked whenever one comes.
  using Choice = std::function<bool(const std::string& userId, bool isOwn)>;
  static bool everybody(const std::string& /*userId*/, bool /*isOwn*/) { return true; }

  /// The chosen voices together; while there are none, no sound. For a sink that has a mix, the choice changes.
  virtual void startMixerAudioFrameCallback(const Sink& sink, const Choice& choice) = 0;
  virtual void stopMixerAudioFrameCallback(const Sink& sink) = 0;

 protected:
  ~AudioCallbacks() = default;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STREAMS_AUDIOCALLBACKS_H_
