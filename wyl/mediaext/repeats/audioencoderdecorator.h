#ifndef WYL_MEDIAEXT_REPEATS_AUDIOENCODERDECORATOR_H_
#define WYL_MEDIAEXT_REPEATS_AUDIOENCODERDECORATOR_H_

#include <memory>
#include <string>
#include <utility>

#include "api/audio_codecs/audio_encoder.h"

namespace rtcimp {

/// An encoder of the media engine that hands everything on to another one. Derive from it to step in between.
class AudioEncoderDecorator : public webrtc::AudioEncoder {
 public:
  explicit AudioEncoderDecorator(std::unique_ptr<webrtc::AudioEncoder> inner) : inner_(std::move(inner)) {}

  int SampleRateHz() const override { return inner_->SampleRateHz(); }
  size_t NumChannels() const override { return inner_->NumChannels(); }
  int RtpTimestampRateHz() const override { return inner_->RtpTimestampRateHz(); }
  size_t Num10MsFramesInNextPacket() const override { return inner_->Num10MsFramesInNextPacket(); }
  size_t Max10MsFramesInAPacket() const override { return inner_->Max10MsFramesInAPacket(); }
  int GetTargetBitrate() const override { return inner_->GetTargetBitrate(); }
  absl::optional<std::pair<webrtc::TimeDelta, webrtc::TimeDelta>> GetFrameLengthRange() const override {
    return inner_->GetFrameLengthRange();
  }

  void Reset() override { inner_->Reset(); }
  bool SetFec(bool enable) override { return inner_->SetFec(enable); }
  bool SetDtx(bool enable) override { return inner_->SetDtx(enable); }
  bool GetDtx() const override { return inner_->GetDtx(); }
  bool SetApplication(Application application) override { return inner_->SetApplication(application); }
  void SetMaxPlaybackRate(int hertz) override { inner_->SetMaxPlaybackRate(hertz); }
  void SetReceiverFrameLengthRange(int minMs, int maxMs) override { inner_->SetReceiverFrameLengthRange(minMs, maxMs); }

  bool EnableAudioNetworkAdaptor(const std::string& configuration, webrtc::RtcEventLog* log) override {
    return inner_->EnableAudioNetworkAdaptor(configuration, log);
  }
  void DisableAudioNetworkAdaptor() override { inner_->DisableAudioNetworkAdaptor(); }
  webrtc::ANAStats GetANAStats() const override { return inner_->GetANAStats(); }

  void OnReceivedUplinkPacketLossFraction(float loss) override { inner_->OnReceivedUplinkPacketLossFraction(loss); }
  void OnReceivedTargetAudioBitrate(int bitrate) override { inner_->OnReceivedTargetAudioBitrate(bitrate); }
  void OnReceivedUplinkBandwidth(int bitrate, absl::optional<int64_t> periodMs) override {
    inner_->OnReceivedUplinkBandwidth(bitrate, periodMs);
  }
  void OnReceivedUplinkAllocation(webrtc::BitrateAllocationUpdate update) override {
    inner_->OnReceivedUplinkAllocation(update);
  }
  void OnReceivedRtt(int ms) override { inner_->OnReceivedRtt(ms); }
  void OnReceivedOverhead(size_t bytes) override { inner_->OnReceivedOverhead(bytes); }

 protected:
  webrtc::AudioEncoder& inner() { return *inner_; }

 private:
  EncodedInfo EncodeImpl(uint32_t timestamp, rtc::ArrayView<const int16_t> sound, rtc::Buffer* out) override {
    return inner_->Encode(timestamp, sound, out);
  }

  const std::unique_ptr<webrtc::AudioEncoder> inner_;
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_REPEATS_AUDIOENCODERDECORATOR_H_
