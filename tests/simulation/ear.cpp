#include "tests/simulation/ear.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "absl/strings/match.h"
#include "api/audio/audio_frame.h"
#include "api/audio_codecs/audio_decoder_factory.h"
#include "api/make_ref_counted.h"
#include "modules/audio_coding/neteq/default_neteq_factory.h"
#include "modules/rtp_rtcp/source/rtp_packet_received.h"
#include "system_wrappers/include/clock.h"
#include "tests/simulation/speech.h"
#include "tests/support/voice.h"
#include "wyl/mediaext/repeats/redpacket.h"
#include "wyl/mediaext/repeats/soundbuffer.h"

namespace wyltest {
namespace {

/// Hears speech in each packet: in a silence, the jitter buffer would get back to the present at once. Like Opus, a
/// packet brings back the one before it, if that is missing.
class Imagination : public webrtc::AudioDecoder {
 public:
  std::vector<ParseResult> ParsePayload(rtc::Buffer&& /*packet*/, uint32_t rtpTime) override {
    std::vector<ParseResult> words;
    words.emplace_back(rtpTime - kSamples, /*priority=*/1, std::make_unique<Word>(*this));
    words.emplace_back(rtpTime, /*priority=*/0, std::make_unique<Word>(*this));
    return words;
  }
  void Reset() override {}
  int SampleRateHz() const override { return Speech::kSampleRate; }
  size_t Channels() const override { return 1; }

 private:
  static constexpr int kSamples = Speech::kSampleRate / 50;

  struct Word : EncodedAudioFrame {
    explicit Word(Imagination& imagination) : imagination(imagination) {}
    size_t Duration() const override { return kSamples; }
    absl::optional<DecodeResult> Decode(rtc::ArrayView<int16_t> sound) const override {
      imagination.speak(sound);
      return DecodeResult{kSamples, kSpeech};
    }
    Imagination& imagination;
  };

  void speak(rtc::ArrayView<int16_t> sound) {
    static const std::vector<int16_t> kWords = [] {
      std::vector<int16_t> samples(3 * Speech::kSampleRate);
      std::generate(samples.begin(), samples.end(), [voice = Voice()]() mutable { return voice.nextSample(); });
      return samples;
    }();
    std::copy_n(kWords.begin() + next_, kSamples, sound.begin());
    next_ = (next_ + kSamples) % std::ssize(kWords);
  }
  int DecodeInternal(const uint8_t* /*packet*/, size_t /*size*/, int /*sampleRate*/, int16_t* /*sound*/,
                     SpeechType* /*type*/) override {
    return -1;  // Nobody asks for it.
  }

  std::ptrdiff_t next_ = 0;
};

class Imaginations : public webrtc::AudioDecoderFactory {
 public:
  std::vector<webrtc::AudioCodecSpec> GetSupportedDecoders() override { return {}; }
  bool IsSupportedDecoder(const webrtc::SdpAudioFormat& format) override {
    return absl::EqualsIgnoreCase(format.name, "opus");
  }
  std::unique_ptr<webrtc::AudioDecoder> MakeAudioDecoder(const webrtc::SdpAudioFormat& /*format*/,
                                                         absl::optional<webrtc::AudioCodecPairId> /*pair*/) override {
    return std::make_unique<Imagination>();
  }
};

std::unique_ptr<webrtc::NetEq> makeBuffer(bool isKits) {
  webrtc::NetEq::Config config;
  config.enable_fast_accelerate = isKits;
  const std::unique_ptr<webrtc::NetEqFactory> buffers =
      isKits ? rtcimp::CreateSoundBufferFactory() : std::make_unique<webrtc::DefaultNetEqFactory>();
  auto buffer = buffers->CreateNetEq(config, rtc::make_ref_counted<Imaginations>(), webrtc::Clock::GetRealTimeClock());
  buffer->SetCodecs({{Speech::kOpus, {"opus", Speech::kSampleRate, 2}},
                     {rtcimp::kRedPayloadType, {"red", Speech::kSampleRate, 2, {{"", "111/111"}}}}});
  return buffer;
}

}  // namespace

Ear::Ear(bool isKits) : buffer_(makeBuffer(isKits)), isKits_(isKits) {}
Ear::~Ear() = default;

void Ear::take(const Packet& voice, webrtc::Timestamp now) {
  webrtc::RtpPacketReceived rtp;
  if (!rtp.Parse(voice.rtp)) return;
  if (isKits_) {
    wait_.onPacket(voice.rtp, now.ms());
    buffer_->SetBaseMinimumDelayMs(wait_.ms());
  }
  webrtc::RTPHeader header;
  rtp.GetHeader(&header);
  buffer_->InsertPacket(header, rtp.payload());
}

void Ear::listen(webrtc::Timestamp now) {
  webrtc::AudioFrame sound;
  bool isMuted = false;
  buffer_->GetAudio(&sound, &isMuted);
  const auto played = buffer_->GetPlayoutTimestamp();
  if (!played) return;
  constexpr double kSamplesPerMs = Speech::kSampleRate / 1000.;
  delaysMs_ += static_cast<int32_t>(Speech::rtpTime(now) - *played) / kSamplesPerMs;
  ++delays_;
}

Ear::Impression Ear::takeImpression() {
  const webrtc::NetEqLifetimeStatistics all = buffer_->GetLifetimeStatistics();
  const auto heard =
      static_cast<double>(all.total_samples_received - std::exchange(heard_, all.total_samples_received));
  const auto missing = static_cast<double>(all.concealed_samples - std::exchange(missing_, all.concealed_samples));
  return {.delayMs = std::exchange(delaysMs_, 0) / std::max(std::exchange(delays_, 0), 1.),
          .percentMissing = 100 * missing / std::max(heard, 1.)};
}

}  // namespace wyltest
