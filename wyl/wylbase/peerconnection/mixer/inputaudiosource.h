#ifndef WYL_WYLBASE_PEERCONNECTION_MIXER_INPUTAUDIOSOURCE_H_
#define WYL_WYLBASE_PEERCONNECTION_MIXER_INPUTAUDIOSOURCE_H_

#include <cstdint>
#include <deque>
#include <vector>

#include "api/audio/audio_mixer.h"
#include "api/media_stream_interface.h"
#include "api/scoped_refptr.h"
#include "common_audio/resampler/include/push_resampler.h"
#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"

namespace rtcimp {

/// One voice on its way into a mix: takes it at the pace of its sound device or connection, and gives it away at the
/// pace of the mixer. To make up for the difference it keeps 100 ms back whenever it has run dry.
class InputAudioSource final : public webrtc::AudioTrackSinkInterface, private webrtc::AudioMixer::Source {
 public:
  /// Takes part in the mix as long as it lives.
  explicit InputAudioSource(rtc::scoped_refptr<webrtc::AudioMixer> mixer);
  ~InputAudioSource() override;

  /// From the threads of the media engine: 10 ms of 16-bit samples.
  void OnData(const void* samples, int bitsPerSample, int sampleRate, size_t channels,
              size_t samplesPerChannel) override;

 private:
  struct Piece {
    int sampleRate;
    size_t channels;
    std::vector<int16_t> samples;
  };

  // webrtc::AudioMixer::Source, on the mixer's thread.
  AudioFrameInfo GetAudioFrameWithInfo(int sampleRate, webrtc::AudioFrame* frame) override;
  int Ssrc() const override { return 0; }
  int PreferredSampleRate() const override;

  const rtc::scoped_refptr<webrtc::AudioMixer> mixer_;
  webrtc::PushResampler<int16_t> resampler_;

  mutable webrtc::Mutex lock_;
  std::deque<Piece> waiting_ RTC_GUARDED_BY(lock_);
  bool isFilling_ RTC_GUARDED_BY(lock_) = true;
  int sampleRate_ RTC_GUARDED_BY(lock_) = 48000;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_MIXER_INPUTAUDIOSOURCE_H_
