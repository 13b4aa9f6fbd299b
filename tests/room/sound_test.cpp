#include <gmock/gmock.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <functional>
#include <random>
#include <string>
#include <vector>

#include "common_audio/wav_file.h"
#include "tests/service/standinservice.h"
#include "tests/support/arrivals.h"
#include "tests/support/enginelogin.h"
#include "tests/support/folder.h"
#include "tests/support/participant.h"
#include "tests/support/soundserver.h"
#include "wyl/engineoption.h"
#include "wyl/iaudiodatalistener.h"
#include "wyl/iaudiodevice.h"
#include "wyl/iaudioexport.h"
#include "wyl/imaudio.h"
#include "wyl/iwylengine.h"
#include "wyl/resultcode.h"

namespace {

using qelv::wyl::AudioInfo;
using qelv::wyl::DeviceStatus;
using qelv::wyl::IMAudio;
using qelv::wyl::IWYLEngine;

template <typename Record>
std::string idOf(const std::string& name, const std::vector<Record>& devices) {
  const auto found = std::ranges::find(devices, name, &Record::name);
  return found != devices.end() ? found->id : "";
}

/// Somebody in a room who writes down what becomes of microphones, as "anna published", and who is loud: "anna loud" or
/// "anna silent".
class Speaker : private IMAudio::IListener {
 public:
  explicit Speaker(const std::string& userId) : participant_("lobby", userId) {
    audio().setListener(this);
    joins();
  }

  /// The engine goes first: its rooms would call the speakers.
  ~Speaker() override { IWYLEngine::Instance()->release(); }

  void joins() {
    EXPECT_EQ(participant_.join(), WYL_Success);
    participant_.hears("onConnectionStatus 5");
  }
  void leaves() { EXPECT_EQ(participant_.room->leave(0), WYL_Success); }
  void comesBack() {
    for (const char* status : {"1", "2", "5"}) participant_.hears(std::string("onConnectionStatus ") + status);
  }

  IMAudio& audio() { return *IMAudio::getAudio(participant_.room); }
  std::function<void(const std::string& userId)> whenPublished = [](const std::string&) {};
  qelv::wyl::IAudioExport& audioExport() { return *qelv::wyl::IAudioExport::getAudioExport(participant_.room); }

  /// From now on.
  void hears(const std::string& what) {
    heard_.next([&](const std::string& heard) { return heard == what; }, what);
  }
  void hearsNow(const std::string& what) {
    heard_.takeAll();
    hears(what);
  }

 private:
  void onMicrophoneStatusNotify(DeviceStatus status, const std::string& userId) override {
    if (status == DeviceStatus::published) whenPublished(userId);
    heard_.add(userId + " " + toString(status));
  }
  void onOpenMicrophoneResult(int result) override { heard_.add("open " + std::to_string(result)); }
  void onCloseMicrophoneResult(int result) override { heard_.add("close " + std::to_string(result)); }
  void onAudioLevelMonitorNotify(const AudioInfo& info) override {
    for (const auto& [userId, level] : info.activeStreams) heard_.add(userId + (level > 0 ? " loud" : " silent"));
  }

  wyltest::Arrivals<std::string> heard_;
  wyltest::Participant participant_;
};

/// Gets sound as samples, and writes down whether there is any: "anna loud" or "anna silent".
class PcmListener : public qelv::wyl::IAudioDataListener, public qelv::wyl::IAudioExport::IListener {
 public:
  void hears(const std::string& what) {
    heard_.takeAll();
    heard_.next([&](const std::string& heard) { return heard == what; }, what);
  }
  std::function<void()> whenCalled = [] {};

 private:
  void onAudioData(const std::string& userId, uint64_t /*pts*/, int sampleRate, int /*channels*/, const uint8_t* data,
                   unsigned len) override {
    EXPECT_EQ(sampleRate, 16000);
    const auto* const first = reinterpret_cast<const int16_t*>(data);
    const bool isLoud = std::any_of(first, first + len / 2, [](int16_t sample) { return std::abs(sample) > 1000; });
    heard_.add(userId + (isLoud ? " loud" : " silent"));
    whenCalled();
  }
  void onAudioStreamOut(const std::string& userId, uint64_t timestamp, int sampleRate, int channels,
                        const uint8_t* data, uint32_t len) override {
    EXPECT_EQ(timestamp % 1'000'000, 0U);  // Nanoseconds, of whole milliseconds.
    onAudioData(userId, timestamp, sampleRate, channels, data, len);
  }

  wyltest::Arrivals<std::string> heard_;
};

class SoundTest : public testing::Test {
 protected:
  void login() {
    login_.to(service_);
    for (const auto processing : {qelv::wyl::eo_audio_noiseSuppression_Enable, qelv::wyl::eo_audio_aec_Enable}) {
      EXPECT_EQ(IWYLEngine::Instance()->setOption(processing, "false"),
                WYL_Success);  // They would take the tests' sound away.
    }
  }

  wyltest::StandInService service_;

 private:
  wyltest::EngineLogin login_;
};

/// A microphone that never pauses, and a speaker that writes down what it plays.
class WrittenSoundTest : public SoundTest {
 protected:
  WrittenSoundTest() {
    std::minstd_rand random;
    std::vector<int16_t> noise(48000);
    for (int16_t& sample : noise) sample = static_cast<int16_t>(random() % 20000 - 10000);
    webrtc::WavWriter(folder_.path("microphone.wav"), 48000, 1).WriteSamples(noise.data(), noise.size());
    setenv("WYL_MICROPHONE", folder_.path("microphone.wav").c_str(), /*replace=*/1);
    setenv("WYL_SPEAKER", folder_.path("speaker.wav").c_str(), /*replace=*/1);
    login();
  }
  ~WrittenSoundTest() override {
    unsetenv("WYL_MICROPHONE");
    unsetenv("WYL_SPEAKER");
  }

  /// How often something was heard after a silence of at least 200 ms. A new stream of a muted microphone begins with a
  /// click: the engine fades out what it does not send.
  int countUtterances() const {
    webrtc::WavReader reader(folder_.path("speaker.wav"));
    std::vector<int16_t> samples(reader.num_samples());
    samples.resize(reader.ReadSamples(samples.size(), samples.data()));
    const auto samplesIn = [&](int ms) { return reader.sample_rate() * reader.num_channels() * ms / 1000; };
    int utterances = 0;
    size_t silent = samplesIn(200), loud = 0;
    for (const int16_t sample : samples) {
      const bool isLoud = std::abs(sample) > 1000;
      silent = isLoud ? 0 : silent + 1;
      if (silent > samplesIn(200)) loud = 0;
      if (isLoud && ++loud == samplesIn(20)) ++utterances;
    }
    return utterances;
  }

  const wyltest::Folder folder_;
};

TEST_F(WrittenSoundTest, OnesVoiceArrivesWhileTheMicrophoneIsOpenAndNotMuted) {
  {
    Speaker anna("anna"), ben("ben");
    EXPECT_EQ(ben.audio().monitorAudioLevel(), WYL_Success);
    EXPECT_EQ(anna.audio().openMicrophone(), WYL_Success);
    anna.hears("open 0");
    ben.hears("anna published");
    ben.hears("anna loud");

    EXPECT_EQ(anna.audio().muteMicrophone(), WYL_Success);
    ben.hears("anna muted");
    ben.hearsNow("anna silent");
    EXPECT_EQ(anna.audio().closeMicrophone(), WYL_Success);
    anna.hears("close 0");
    ben.hears("anna ready");

    EXPECT_EQ(anna.audio().openMicrophone(), WYL_Success);
    ben.hears("anna published");
    for (int i = 0; i < 3; ++i) ben.hearsNow("anna loud");  // The file is complete up to the last second.
  }
  EXPECT_EQ(countUtterances(), 2);
}

TEST_F(WrittenSoundTest, AMutedMicrophoneStaysMutedWhenTheRoomIsJoinedAnew) {
  {
    Speaker anna("anna"), ben("ben");
    EXPECT_EQ(ben.audio().monitorAudioLevel(), WYL_Success);
    EXPECT_EQ(anna.audio().openMicrophone(), WYL_Success);
    ben.hears("anna loud");
    EXPECT_EQ(anna.audio().muteMicrophone(), WYL_Success);
    ben.hears("anna muted");
    ben.hearsNow("anna silent");

    service_.room().forget();  // It has to be told everything again.
    anna.comesBack();
    ben.comesBack();
    ben.hearsNow("anna silent");
    EXPECT_EQ(ben.audio().getRemoteMicrophoneStatus("anna"), DeviceStatus::muted);
    EXPECT_EQ(anna.audio().unmuteMicrophone(), WYL_Success);
    ben.hears("anna published");
    for (int i = 0; i < 3; ++i) ben.hearsNow("anna loud");
  }
  EXPECT_EQ(countUtterances(), 2);
}

TEST_F(WrittenSoundTest, AMicrophoneThatWasClosedWhileItWasMutedIsOpenForEverybodyWhenItIsOpenedAgain) {
  Speaker anna("anna"), ben("ben");
  EXPECT_EQ(anna.audio().openMicrophone(), WYL_Success);
  ben.hears("anna published");
  EXPECT_EQ(anna.audio().muteMicrophone(), WYL_Success);
  ben.hears("anna muted");
  EXPECT_EQ(anna.audio().closeMicrophone(), WYL_Success);
  ben.hears("anna ready");
  EXPECT_EQ(anna.audio().openMicrophone(), WYL_Success);
  ben.hears("anna published");
  Speaker cleo("cleo");
  cleo.hears("anna published");

  EXPECT_EQ(anna.audio().muteMicrophone(), WYL_Success);
  ben.hears("anna muted");
  service_.room().disappear();
  EXPECT_EQ(anna.audio().closeMicrophone(), WYL_Success);
  service_.room().forget();
  service_.room().comeBack();
  anna.comesBack();
  ben.comesBack();
  EXPECT_EQ(anna.audio().openMicrophone(), WYL_Success);
  ben.hears("anna published");
}

TEST_F(WrittenSoundTest, WhoHasJoinedAnewWhileOthersHadLostTheRoomIsHeardByTheNewMicrophone) {
  Speaker anna("anna"), ben("ben");
  EXPECT_EQ(anna.audio().openMicrophone(), WYL_Success);
  ben.hears("anna published");
  service_.room().disappear();
  anna.leaves();
  service_.room().forget();
  service_.room().comeBack();
  anna.joins();
  ben.hears("anna ready");
  EXPECT_EQ(anna.audio().openMicrophone(), WYL_Success);
  ben.hears("anna published");
  EXPECT_TRUE(ben.audio().isAudioSubscribed("anna"));
}

TEST_F(WrittenSoundTest, AnOpenMicrophoneCountsAsOpenAfterTheServiceHasForgottenEverybody) {
  Speaker anna("anna"), ben("ben");
  EXPECT_EQ(ben.audio().monitorAudioLevel(), WYL_Success);
  EXPECT_EQ(anna.audio().openMicrophone(), WYL_Success);
  ben.hears("anna loud");
  service_.room().forget();
  anna.comesBack();
  ben.comesBack();
  ben.hearsNow("anna loud");
  EXPECT_EQ(ben.audio().getRemoteMicrophoneStatus("anna"), DeviceStatus::published);
}

TEST_F(WrittenSoundTest, VoicesReachTheApplicationAsSamplesThroughAllThatHappens) {
  PcmListener voice, own, everybody, exported;
  std::atomic<bool> isEnough = false;
  Speaker anna("anna"), ben("ben");
  voice.whenCalled = [&] {
    if (isEnough) ben.audio().unregisterPCMDataListener("anna");
  };
  EXPECT_EQ(ben.audio().registerPCMDataListener("anna", &voice, 16000, 1), WYL_Error_Wrong_Status);
  EXPECT_EQ(anna.audio().openMicrophone(), WYL_Success);
  ben.hears("anna published");
  EXPECT_EQ(ben.audio().registerPCMDataListener("anna", &voice, 16000, 1), WYL_Success);
  EXPECT_EQ(ben.audio().setMixerDataListener(&everybody, 16000, 1), WYL_Success);
  EXPECT_EQ(ben.audioExport().setListener(&exported), 0);
  EXPECT_EQ(ben.audioExport().selectUser4Export("anna", 16000, 1), WYL_Success);
  anna.hears("open 0");
  EXPECT_EQ(anna.audio().registerPCMDataListener("anna", &own, 16000, 2), WYL_Success);
  for (PcmListener* const one : {&voice, &own, &exported}) one->hears("anna loud");
  everybody.hears("userId2allUser loud");

  EXPECT_EQ(anna.audio().muteMicrophone(), WYL_Success);
  for (PcmListener* const one : {&voice, &own}) one->hears("anna silent");
  EXPECT_EQ(anna.audio().closeMicrophone(), WYL_Success);
  ben.hears("anna ready");
  EXPECT_EQ(anna.audio().openMicrophone(), WYL_Success);
  ben.hears("anna published");
  for (PcmListener* const one : {&voice, &own, &exported}) one->hears("anna loud");

  service_.room().forget();
  anna.comesBack();
  ben.comesBack();
  for (PcmListener* const one : {&voice, &own, &exported}) one->hears("anna loud");
  everybody.hears("userId2allUser loud");

  isEnough = true;
  voice.hears("anna loud");
  EXPECT_EQ(ben.audio().setMixerDataListener(nullptr), WYL_Success);
  EXPECT_EQ(ben.audio().setMixerDataListener(nullptr), WYL_Error_Wrong_Status);
  EXPECT_EQ(ben.audioExport().stopExport(), WYL_Success);
}

TEST_F(WrittenSoundTest, WhoListensAnewWheneverAMicrophoneOpensHearsItAfterALoss) {
  PcmListener voice;
  Speaker anna("anna"), ben("ben");
  ben.whenPublished = [&](const std::string& userId) {
    ben.audio().unregisterPCMDataListener(userId);
    ben.audio().registerPCMDataListener(userId, &voice, 16000, 1);
  };
  EXPECT_EQ(anna.audio().openMicrophone(), WYL_Success);
  voice.hears("anna loud");
  service_.room().forget();
  anna.comesBack();
  ben.comesBack();
  voice.hears("anna loud");
}

TEST_F(SoundTest, AnotherMicrophoneGoesOnInPlaceOfAnUnpluggedOne) {
  wyltest::SoundServer server;
  login();
  Speaker anna("anna"), ben("ben");
  qelv::wyl::IAudioDevice& devices = *anna.audio().getAudioDevice();
  std::vector<qelv::wyl::Microphone> microphones;
  std::vector<qelv::wyl::Speaker> speakers;
  devices.getMicrophones(microphones);
  devices.getSpeakers(speakers);
  EXPECT_EQ(devices.setRecordingMicrophone(idOf("Tone", microphones)), WYL_Success);
  EXPECT_EQ(devices.setPlayoutSpeaker(idOf("Second", speakers)), WYL_Success);  // The default microphone hears "First".
  EXPECT_EQ(ben.audio().monitorAudioLevel(), WYL_Success);
  EXPECT_EQ(anna.audio().openMicrophone(), WYL_Success);
  ben.hears("anna loud");

  ASSERT_TRUE(server.unplugTone());
  ben.hearsNow("anna silent");  // She is heard, by a microphone in a quiet place.
  EXPECT_EQ(anna.audio().getMicrophoneStatus(), DeviceStatus::published);
  ASSERT_TRUE(server.plugTone());
  ben.hearsNow("anna loud");
}

}  // namespace
