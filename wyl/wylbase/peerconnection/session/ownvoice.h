#ifndef WYL_WYLBASE_PEERCONNECTION_SESSION_OWNVOICE_H_
#define WYL_WYLBASE_PEERCONNECTION_SESSION_OWNVOICE_H_

#include <atomic>
#include <cstdint>
#include <vector>

#include "wyl/stream/streamfactoryadatper.h"

namespace rtcimp {

/// The process's microphone as one room hears it: as silence while it is muted there.
class OwnVoice final : private webrtc::AudioTrackSinkInterface {
 public:
  /// Lets it through to `sink`, as long as this object lives.
  explicit OwnVoice(webrtc::AudioTrackSinkInterface* sink) : sink_(sink) { microphone_->AddSink(this); }
  ~OwnVoice() override { microphone_->RemoveSink(this); }

  void setMuted(bool isMuted) { isMuted_ = isMuted; }

 private:
  void OnData(const void* samples, int bitsPerSample, int sampleRate, size_t channels,
              size_t samplesPerChannel) override {
    if (isMuted_) {
      silence_.assign(channels * samplesPerChannel, 0);
      samples = silence_.data();
    }
    sink_->OnData(samples, bitsPerSample, sampleRate, channels, samplesPerChannel);
  }

  const std::shared_ptr<MicrophoneTap> microphone_ = StreamFactoryAdatper::Microphone();
  webrtc::AudioTrackSinkInterface* const sink_;
  std::atomic<bool> isMuted_{true};
  std::vector<int16_t> silence_;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_SESSION_OWNVOICE_H_
