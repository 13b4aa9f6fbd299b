/*
 * Produces a voice stream that has realistic packet sizes and timing but no sound in it. Each call
 * to speak() hands 10 ms of silence to the encoder, which gives out a payload of zeros at every
 * second call, sized by the current target bitrate. That payload becomes an RTP packet, and with
 * repeats switched on, a wrapper round the same encoder stands between the two.
 */
#include "tests/simulation/mouth.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "modules/rtp_rtcp/source/rtp_packet.h"
#include "tests/simulation/speech.h"
#include "wyl/mediaext/repeats/repeatingencoder.h"

namespace wyltest {
namespace {

class MuteOpus : public webrtc::AudioEncoder {
 public:
  int SampleRateHz() const override { return Speech::kSampleRate; }
  size_t NumChannels() const override { return 1; }
  size_t Num10MsFramesInNextPacket() const override { return 2; }
  size_t Max10MsFramesInAPacket() const override { return 2; }
  int GetTargetBitrate() const override { return bitrate_; }
  void Reset() override {}
  void OnReceivedUplinkAllocation(webrtc::BitrateAllocationUpdate /*update*/) override {}
  void OnReceivedTargetAudioBitrate(int bitrate) override { bitrate_ = bitrate; }
  absl::optional<std::pair<webrtc::TimeDelta, webrtc::TimeDelta>> GetFrameLengthRange() const override {
    return absl::nullopt;
  }

 private:
  EncodedInfo EncodeImpl(uint32_t timestamp, rtc::ArrayView<const int16_t> /*sound*/, rtc::Buffer* out) override {
    EncodedInfo info;
    // The flag starts true, so the first call flips it to false and notes the time; the second
    // completes the 20 ms packet, stamped with the noted time.
    isWhole_ = !isWhole_;
    if (!isWhole_) {
      begin_ = timestamp;
      return info;
    }
    constexpr int kPacketsASecond = 50;
    info.encoded_timestamp = begin_;
    // At 32,000 bit/s this is 32,000 / 8 / 50 = 80 bytes.
    info.encoded_bytes = bitrate_ / 8 / kPacketsASecond;
    info.payload_type = Speech::kOpus;
    out->AppendData(std::vector<uint8_t>(info.encoded_bytes).data(), info.encoded_bytes);
    return info;
  }

  int bitrate_ = 32'000;
  uint32_t begin_ = 0;
  bool isWhole_ = true;
};

}  // namespace

Mouth::Mouth(bool mayRepeat)
    : encoder_(mayRepeat ? std::make_unique<rtcimp::RepeatingEncoder>(std::make_unique<MuteOpus>())
                         : std::unique_ptr<webrtc::AudioEncoder>(std::make_unique<MuteOpus>())) {}
Mouth::~Mouth() = default;

std::optional<Packet> Mouth::speak(webrtc::Timestamp now) {
  static const std::array<int16_t, Speech::kSampleRate / 100> kSound = {};
  rtc::Buffer payload;
  const auto info = encoder_->Encode(Speech::rtpTime(now), kSound, &payload);
  if (payload.empty()) return std::nullopt;
  webrtc::RtpPacket rtp;
  rtp.SetPayloadType(info.payload_type);
  // Only calls with a payload take a number, so a gap at the receiver means a packet that did not
  // come, not a silent half.
  rtp.SetSequenceNumber(++number_);
  rtp.SetTimestamp(info.encoded_timestamp);
  std::copy(payload.begin(), payload.end(), rtp.AllocatePayload(payload.size()));
  // Counted in the size only; the RTP buffer has no such bytes.
  constexpr auto kExtensions = webrtc::DataSize::Bytes(16);
  return Packet{.kind = Packet::voice, .size = webrtc::DataSize::Bytes(rtp.size()) + kExtensions, .rtp = rtp.Buffer()};
}

}  // namespace wyltest
