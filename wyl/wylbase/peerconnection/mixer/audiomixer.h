#ifndef WYL_WYLBASE_PEERCONNECTION_MIXER_AUDIOMIXER_H_
#define WYL_WYLBASE_PEERCONNECTION_MIXER_AUDIOMIXER_H_

#include <memory>

#include "api/audio/audio_mixer.h"
#include "api/media_stream_interface.h"
#include "api/scoped_refptr.h"
#include "rtc_base/event.h"
#include "rtc_base/platform_thread.h"
#include "wyl/wylbase/peerconnection/mixer/inputaudiosource.h"

namespace rtcimp {

/// Makes one sound of any number of voices, on a thread of its own: 10 ms at a time, one channel. While there is no
/// voice, there is no sound either.
class AudioMixer {
 public:
  using Sink = std::shared_ptr<webrtc::AudioTrackSinkInterface>;

  explicit AudioMixer(Sink listener);
  /// The listener is not called after this returns.
  ~AudioMixer();

  /// One more voice, which ends with what is returned.
  std::shared_ptr<InputAudioSource> addVoice() { return std::make_shared<InputAudioSource>(mixer_); }

 private:
  void run();
  void mix(webrtc::AudioFrame& frame);

  const Sink listener_;
  const rtc::scoped_refptr<webrtc::AudioMixer> mixer_;
  rtc::Event end_;
  rtc::PlatformThread thread_;  // Uses all of the above.
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_MIXER_AUDIOMIXER_H_
