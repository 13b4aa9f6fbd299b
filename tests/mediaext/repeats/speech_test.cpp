#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <map>
#include <utility>

#include "api/audio/audio_frame.h"
#include "api/audio_codecs/audio_decoder_factory_template.h"
#include "api/audio_codecs/audio_encoder_factory_template.h"
#include "api/audio_codecs/opus/audio_decoder_opus.h"
#include "api/audio_codecs/opus/audio_encoder_opus.h"
#include "modules/audio_coding/neteq/default_neteq_factory.h"
#include "modules/rtp_rtcp/source/rtp_packet_received.h"
#include "rtc_base/time_utils.h"
#include "system_wrappers/include/clock.h"
#include "tests/support/losses.h"
#include "tests/support/voice.h"
#include "wyl/mediaext/repeats/repeatingencoder.h"
#include "wyl/mediaext/repeats/repeatwait.h"

namespace {

using wyltest::Losses;

constexpr int kCycleMs = 10;
constexpr int kSamples = 480;
constexpr int kOpus = 111, kRepeats = 63;

/// The time of both ends, which goes on when the test says so.
class TestTime : public rtc::ClockInterface {
 public:
  TestTime() { rtc::SetClockForTesting(this); }
  ~TestTime() override { rtc::SetClockForTesting(nullptr); }

  int64_t TimeNanos() const override { return engines_.TimeInMicroseconds() * rtc::kNumNanosecsPerMicrosec; }
  void goOn() { engines_.AdvanceTimeMilliseconds(kCycleMs); }
  webrtc::Clock* engines() { return &engines_; }

 private:
  mutable webrtc::SimulatedClock engines_{webrtc::Timestamp::Seconds(1000)};
};

/// Somebody speaks for a while, and somebody hears it from the other end of a link.
class Speech {
 public:
  explicit Speech(bool isHearerModern = true) {
    encoder_->OnReceivedTargetAudioBitrate(32'000);
    std::map<int, webrtc::SdpAudioFormat> formats{{kOpus, kFormat}};
    if (isHearerModern) formats.insert({kRepeats, {"red", 48000, 2, {{"", "111/111"}}}});
    hearer_->SetCodecs(formats);
  }

  void flow(int seconds, Losses losses) {
    const webrtc::NetEqLifetimeStatistics before = hearer_->GetLifetimeStatistics();
    const size_t bytesBefore = bytes_;
    for (int i = 0; i < 1000 / kCycleMs * seconds; ++i) {
      time_.goOn();
      speak(losses);
      if (i % 100 == 0) report();
      hear();
    }
    const webrtc::NetEqLifetimeStatistics after = hearer_->GetLifetimeStatistics();
    percentConcealed = 100. * static_cast<double>(after.concealed_samples - before.concealed_samples) /
                       static_cast<double>(after.total_samples_received - before.total_samples_received);
    kbps = static_cast<double>(bytes_ - bytesBefore) * 8 / 1000 / seconds;
  }

  double percentConcealed = 0;  // These three are of the last while.
  double kbps = 0;              // Without the headers of IP and UDP.
  int waitMs() const { return wait_.ms(); }

 private:
  static constexpr size_t kOverhead = 34;  // Of RTP with its extensions, and of SRTP.
  inline static const webrtc::SdpAudioFormat kFormat{
      "opus", 48000, 2, {{"useinbandfec", "1"}, {rtcimp::kRepeatsParameter, "1"}}};

  void speak(Losses& losses) {
    std::array<int16_t, kSamples> sound;
    for (int16_t& sample : sound) sample = voice_.nextSample();
    rtc::Buffer payload;
    const auto info = encoder_->Encode(rtpTime_ += kSamples, sound, &payload);
    if (payload.empty()) return;
    bytes_ += payload.size() + kOverhead;
    ++sent_;
    ++number_;
    if (losses.takesNext()) {
      ++lost_;
      return;
    }
    webrtc::RtpPacketReceived packet;
    packet.SetPayloadType(static_cast<uint8_t>(info.payload_type));
    packet.SetSequenceNumber(number_);
    packet.SetTimestamp(info.encoded_timestamp);
    std::copy(payload.begin(), payload.end(), packet.AllocatePayload(payload.size()));
    wait_.onPacket({packet.data(), packet.size()}, rtc::TimeMillis());
    webrtc::RTPHeader header;
    packet.GetHeader(&header);
    if (hearer_->GetDecoderFormat(info.payload_type) || info.payload_type == kRepeats) {
      hearer_->InsertPacket(header, packet.payload());
    }
  }

  void report() {
    if (sent_ > 0) encoder_->OnReceivedUplinkPacketLossFraction(static_cast<float>(lost_) / static_cast<float>(sent_));
    sent_ = lost_ = 0;
  }

  void hear() {
    hearer_->SetBaseMinimumDelayMs(wait_.ms());
    webrtc::AudioFrame frame;
    bool isMuted;
    hearer_->GetAudio(&frame, &isMuted);
  }

  TestTime time_;
  wyltest::Voice voice_;
  const std::unique_ptr<webrtc::AudioEncoder> encoder_ =
      rtcimp::CreateRepeatingEncoderFactory(webrtc::CreateAudioEncoderFactory<webrtc::AudioEncoderOpus>())
          ->MakeAudioEncoder(kOpus, kFormat, {});
  const std::unique_ptr<webrtc::NetEq> hearer_ = webrtc::DefaultNetEqFactory().CreateNetEq(
      {}, webrtc::CreateAudioDecoderFactory<webrtc::AudioDecoderOpus>(), time_.engines());
  rtcimp::RepeatWait wait_;

  uint32_t rtpTime_ = 0;
  uint16_t number_ = 0;
  int sent_ = 0, lost_ = 0;
  size_t bytes_ = 0;
};

TEST(SpeechTest, LossesAreNotHeard) {
  const std::pair<double, int> cases[] = {{0.05, 1}, {0.2, 1}, {0.2, 3}};
  for (const auto& [share, burst] : cases) {
    SCOPED_TRACE(testing::Message() << share << " in bursts of " << burst);
    Speech speech;
    speech.flow(5, Losses(share, burst));  // Until the speaker knows.
    speech.flow(20, Losses(share, burst));
    EXPECT_LT(speech.percentConcealed, 0.5);
    EXPECT_LT(speech.kbps, 100);
  }
}

TEST(SpeechTest, NothingIsAddedWithoutLosses) {
  Speech speech;
  speech.flow(5, Losses(0));
  const double usual = speech.kbps;
  EXPECT_EQ(speech.waitMs(), 0);

  speech.flow(5, Losses(0.2));
  EXPECT_GT(speech.kbps, 1.5 * usual);
  EXPECT_GT(speech.waitMs(), 0);

  speech.flow(20, Losses(0));
  speech.flow(5, Losses(0));
  EXPECT_NEAR(speech.kbps, usual, 0.1 * usual);
  EXPECT_EQ(speech.waitMs(), 0);
}

/// Opus repairs single losses itself, but not at any bitrate.
TEST(SpeechTest, WhoDoesNotKnowRepeatsHearsWhatOpusRepairs) {
  Speech speech(/*isHearerModern=*/false);
  speech.flow(5, Losses(0.2));
  speech.flow(20, Losses(0.2));
  EXPECT_LT(speech.percentConcealed, 8);
}

}  // namespace
