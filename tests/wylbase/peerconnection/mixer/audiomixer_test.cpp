#include "wyl/wylbase/peerconnection/mixer/audiomixer.h"

#include <gtest/gtest.h>

#include "modules/audio_mixer/audio_mixer_impl.h"
#include "tests/support/arrivals.h"
#include "tests/support/loggedlines.h"

namespace rtcimp {
namespace {

/// 10 ms, each sample of this height.
void say(webrtc::AudioTrackSinkInterface& voice, int16_t height, int sampleRate = 48000, size_t channels = 1) {
  const std::vector<int16_t> samples(sampleRate / 100 * channels, height);
  voice.OnData(samples.data(), 16, sampleRate, channels, samples.size() / channels);
}

class InputAudioSourceTest : public testing::Test {
 protected:
  /// The last sample of the next 10 ms; the engine fades voices in. -1 when nobody had any.
  int hear() {
    mixer_->Mix(1, &frame_);
    return frame_.elapsed_time_ms_ < 0 ? -1 : frame_.data()[frame_.samples_per_channel() - 1];
  }

  const rtc::scoped_refptr<webrtc::AudioMixer> mixer_ = webrtc::AudioMixerImpl::Create();
  webrtc::AudioFrame frame_;
};

TEST_F(InputAudioSourceTest, AVoiceThatHasRunDryKeepsAHundredMillisecondsBack) {
  const wyltest::LoggedLines warnings(rtc::LS_WARNING);
  InputAudioSource voice(mixer_);
  for (int i = 0; i < 10; ++i) say(voice, 1000);
  EXPECT_EQ(hear(), -1);
  say(voice, 1000);
  for (int i = 0; i < 11; ++i) EXPECT_NEAR(hear(), 1000, 20);
  EXPECT_EQ(hear(), -1);
  say(voice, 1000);
  EXPECT_EQ(hear(), -1);
  EXPECT_TRUE(warnings.with("").empty());
}

TEST_F(InputAudioSourceTest, AVoiceThatIsFarTooLateLosesItsOldestSound) {
  InputAudioSource voice(mixer_);
  for (int16_t i = 1; i <= 40; ++i) say(voice, static_cast<int16_t>(100 * i));
  EXPECT_NEAR(hear(), 3700, 20);
}

TEST_F(InputAudioSourceTest, VoicesOfAllKindsAreMixed) {
  InputAudioSource mono(mixer_), stereo(mixer_), narrow(mixer_);
  for (int i = 0; i < 15; ++i) {
    say(mono, 1000);
    say(stereo, 2000, 44100, 2);
    say(narrow, 4000, 8000);
  }
  for (int i = 0; i < 5; ++i) hear();  // Resamplers begin with silence.
  EXPECT_NEAR(hear(), 7000, 100);
}

/// Writes down how loud it was.
class Ear : public webrtc::AudioTrackSinkInterface {
 public:
  void hears(int height) {
    heard_.next([=](int heard) { return heard > 0.95 * height; }, std::to_string(height));
  }

 private:
  void OnData(const void* samples, int, int, size_t, size_t) override {
    heard_.add(*static_cast<const int16_t*>(samples));
  }

  wyltest::Arrivals<int> heard_;
};

TEST(AudioMixerTest, MixesMoreVoicesThanTheEngineUsuallyDoes) {
  const auto ear = std::make_shared<Ear>();
  AudioMixer mixer(ear);
  std::vector<std::shared_ptr<InputAudioSource>> voices;
  for (int i = 0; i < 5; ++i) voices.push_back(mixer.addVoice());
  for (int i = 0; i < 39; ++i) {
    for (const auto& voice : voices) say(*voice, 1000);
  }
  ear->hears(5000);
}

}  // namespace
}  // namespace rtcimp
