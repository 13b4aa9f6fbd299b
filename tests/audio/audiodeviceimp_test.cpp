#include "wyl/audio/audiodeviceimp.h"

#include <gmock/gmock.h>

#include "tests/support/fakedevices.h"
#include "tests/support/fakeroom.h"

namespace rtcimp {
namespace {

/// Each microphone has a volume of its own, and some devices cannot be used.
class Devices : public wyltest::FakeDevices {
 public:
  using FakeDevices::FakeDevices;

  bool SetRecordingMicrophone(const Microphone& microphone) override {
    recordingVolume = 100;
    return !isBroken && FakeDevices::SetRecordingMicrophone(microphone);
  }
  bool SetPlayoutSpeaker(const Speaker& speaker) override {
    return !isBroken && FakeDevices::SetPlayoutSpeaker(speaker);
  }
  bool SetPlayoutVolume(uint32_t percent) override { return !isBroken && FakeDevices::SetPlayoutVolume(percent); }

  bool isBroken = false;
};

class AudioDeviceTest : public testing::Test, private AudioDeviceImp::Owner {
 protected:
  AudioDeviceTest() {
    for (const char* id : {"headset", "camera"}) devices_.plugMicrophone(id);
    for (const char* id : {"headset", "hall"}) devices_.plugSpeaker(id);
    room_.devices = &devices_;
  }
  void onMicrophonesChanged() override {}

  wyltest::FakeRoom room_;
  Devices devices_{room_.getSignalThread()};
  AudioDeviceImp module_{room_, *this};
};

TEST_F(AudioDeviceTest, ChoosesADeviceAndKeepsTheVolume) {
  EXPECT_EQ(module_.setRecordingMicrophone("missing"), WYL_Error_Not_Found);
  EXPECT_EQ(module_.setPlayoutSpeaker("missing"), WYL_Error_Not_Found);
  EXPECT_EQ(module_.setRecordingVolume(50), WYL_Success);
  EXPECT_EQ(module_.setRecordingMicrophone("camera"), WYL_Success);
  EXPECT_EQ(module_.getRecordingMicrophone().id, "camera");
  EXPECT_EQ(module_.getRecordingVolume(), 50u);
  EXPECT_EQ(module_.setPlayoutSpeaker("hall"), WYL_Success);
  EXPECT_EQ(module_.getPlayoutSpeaker().id, "hall");
  EXPECT_EQ(module_.getSpeaker("headset").id, "headset");
  EXPECT_EQ(module_.getMicrophone("hall").id, "");

  devices_.isBroken = true;
  EXPECT_EQ(module_.setRecordingMicrophone("headset"), WYL_Failture);
  EXPECT_EQ(module_.setPlayoutSpeaker("headset"), WYL_Failture);
  EXPECT_EQ(module_.setPlayoutVolume(10), WYL_Failture);
}

TEST_F(AudioDeviceTest, KnowsTheMicrophoneThatTheApplicationFeeds) {
  EXPECT_EQ(module_.getFakeMicrophoneId(), "");
  devices_.plugMicrophone("fake_audio_device");
  EXPECT_EQ(module_.getFakeMicrophoneId(), "fake_audio_device");
}

TEST_F(AudioDeviceTest, TakesVolumesInPercent) {
  for (const auto& [volume, result] : {std::pair(0u, 0), {100u, 0}, {101u, 1008}, {UINT32_MAX, 1008}}) {
    EXPECT_EQ(module_.setRecordingVolume(volume), result) << volume;
    EXPECT_EQ(module_.setPlayoutVolume(volume), result) << volume;
  }
  EXPECT_EQ(module_.getPlayoutVolume(), 100u);
}

TEST_F(AudioDeviceTest, ASliderThatSetsWhatItHearsComesToRest) {
  struct Slider : AudioDeviceImp::IListener {
    explicit Slider(AudioDeviceImp& module) : module(module) {}
    void onMicrophoneVolumeChanged(uint32_t volume) override {
      heard.push_back(volume);
      module.setRecordingVolume(volume);
    }
    AudioDeviceImp& module;
    std::vector<uint32_t> heard;
  } slider(module_);
  module_.setListener(&slider);
  room_.onSdkThread([this] { module_.onJoined(false); });
  room_.getSignalThread()->BlockingCall([this] {
    for (const uint32_t volume : {40, 50, 60}) module_.setRecordingVolume(volume);
  });
  for (int i = 0; i < 10; ++i) room_.onSdkThread([] {});
  module_.setListener(nullptr);
  EXPECT_EQ(slider.heard, std::vector<uint32_t>{60});
}

}  // namespace
}  // namespace rtcimp
