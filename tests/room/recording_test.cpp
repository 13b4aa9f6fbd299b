#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "tests/service/standinservice.h"
#include "tests/support/arrivals.h"
#include "tests/support/enginelogin.h"
#include "tests/support/participant.h"
#include "tests/support/pretendeddevices.h"
#include "wyl/devicemanager.h"
#include "wyl/icameradevice.h"
#include "wyl/imaudio.h"
#include "wyl/imlocalrecord.h"
#include "wyl/iwylengine.h"
#include "wyl/resultcode.h"

namespace {

using qelv::wyl::Camera;
using qelv::wyl::IMAudio;
using qelv::wyl::IMLocalRecord;
using qelv::wyl::IWYLEngine;

/// Writes down what there is to record.
class Recording final : public IMLocalRecord::StreamOut {
 public:
  struct Picture {
    int width;
    bool isKeyFrame;
    uint32_t timestamp;
  };

  void forgetPictures() { pictures_.takeAll(); }
  Picture sees(int width) {
    return pictures_.next([=](const Picture& picture) { return picture.width == width; }, "picture");
  }
  std::vector<Picture> pictures() const {
    return pictures_.all([](const Picture&) { return true; });
  }
  void hearsSomebody() {
    sounds_.takeAll();
    sounds_.next([](const Sound& sound) { return sound.isLoud; }, "sound");
  }
  /// Of all that it has heard, by the clock and by the samples.
  double millisecondsByClock() const {
    const std::vector<Sound> all = heard();
    return static_cast<double>(all.back().pts - all.front().pts) / 1'000'000;
  }
  double millisecondsBySamples() const { return static_cast<double>(heard().size()) * 10; }

  std::function<void(const std::string& recorderId)> whenCalled = [](const std::string&) {};

 private:
  struct Sound {
    uint64_t pts;
    bool isLoud;
  };

  void onVideoFrame(const std::string& /*recorderId*/, uint32_t timestamp, int width, int /*height*/, bool isKeyFrame,
                    const uint8_t* /*data*/, int length) override {
    EXPECT_GT(length, 0);
    pictures_.add({width, isKeyFrame, timestamp});
  }
  void onAudioFrame(const std::string& recorderId, uint64_t pts, int sampleRate, int channels, const uint8_t* data,
                    unsigned length) override {
    EXPECT_EQ(sampleRate, 16000);
    EXPECT_EQ(channels, 1);
    EXPECT_EQ(length, 320u);
    const auto* const first = reinterpret_cast<const int16_t*>(data);
    sounds_.add({pts, std::any_of(first, first + length / 2, [](int16_t sample) { return std::abs(sample) > 1000; })});
    whenCalled(recorderId);
  }

  std::vector<Sound> heard() const {
    return sounds_.all([](const Sound&) { return true; });
  }

  wyltest::Arrivals<Picture> pictures_;
  wyltest::Arrivals<Sound> sounds_;
};

/// Anna, who has two cameras and a microphone, and Ben, who records her.
class RecordingTest : public testing::Test {
 protected:
  RecordingTest() {
    setenv("WYL_SPEAKER", "/dev/null", /*replace=*/1);  // Nobody has to hear it, nor a sound server to be there.
    login_.to(service_);
    anna_ = join("anna");
    ben_ = join("ben");
    anna_->video().getCameraDevice()->getLocalCameras(cameras_);
  }
  ~RecordingTest() override { IWYLEngine::Instance()->release(); }

  static std::unique_ptr<wyltest::Participant> join(const std::string& userId) {
    auto person = std::make_unique<wyltest::Participant>("lobby", userId);
    person->room->setMultiDeviceManager(qelv::wyl::MultiDeviceManager::Create());
    EXPECT_EQ(person->join(), WYL_Success);
    person->hears("onConnectionStatus 5");
    return person;
  }

  void publish(Camera camera, uint32_t width, uint32_t height) {
    camera.publishedQualities.setStreamOptions(qelv::wyl::StreamType::main, {width, height, 15},
                                               qelv::wyl::VideoCodec::vp8);
    ASSERT_EQ(anna_->video().publishLocalCamera(camera), WYL_Success);
    ben_->hears("onPublishCameraNotify " + camera.id);
    ASSERT_EQ(ben_->video().subscribe(camera.id), WYL_Success);
  }

  const wyltest::PretendedDevices devices_;
  wyltest::StandInService service_;
  wyltest::EngineLogin login_;
  std::unique_ptr<wyltest::Participant> anna_, ben_, carla_;
  std::vector<Camera> cameras_;
};

TEST_F(RecordingTest, GoesOnThroughAllThatHappens) {
  IMAudio& voice = *IMAudio::getAudio(anna_->room);
  IMLocalRecord& record = *IMLocalRecord::getLocalRecord(ben_->room);
  Recording recording;
  std::string id;
  ASSERT_EQ(record.createRecorder(&recording, id, /*continueDecode=*/true), WYL_Success);
  EXPECT_EQ(record.selectAudio4Recorder(id, "anna"), WYL_Success);
  EXPECT_EQ(record.selectAudio4Recorder(id, "ben"), WYL_Success);
  publish(cameras_[0], 320, 240);
  EXPECT_EQ(record.selectVideo4Recorder(id, cameras_[0].id), WYL_Success);
  EXPECT_EQ(voice.openMicrophone(), WYL_Success);
  EXPECT_EQ(IMAudio::getAudio(ben_->room)->openMicrophone(), WYL_Success);
  EXPECT_TRUE(recording.sees(320).isKeyFrame);
  recording.hearsSomebody();

  EXPECT_EQ(IMAudio::getAudio(ben_->room)->closeMicrophone(), WYL_Success);
  EXPECT_EQ(voice.closeMicrophone(), WYL_Success);
  EXPECT_EQ(voice.openMicrophone(), WYL_Success);
  recording.hearsSomebody();

  service_.room().forget();
  for (wyltest::Participant* const person : {anna_.get(), ben_.get()}) {
    for (const char* const status : {"1", "2", "5"}) person->hears(std::string("onConnectionStatus ") + status);
  }
  recording.hearsSomebody();
  recording.forgetPictures();
  recording.sees(320);
  EXPECT_LT(recording.millisecondsBySamples(), recording.millisecondsByClock() + 200);  // Nothing comes twice.

  publish(cameras_[1], 640, 480);
  EXPECT_EQ(record.selectVideo4Recorder(id, cameras_[1].id), WYL_Success);
  EXPECT_TRUE(recording.sees(640).isKeyFrame);

  EXPECT_EQ(ben_->room->leave(0), WYL_Success);
  EXPECT_EQ(ben_->join(), WYL_Success);
  ben_->hears("onConnectionStatus 5");
  recording.hearsSomebody();
  EXPECT_EQ(record.stopRecorder(id), WYL_Success);

  const std::vector<Recording::Picture> pictures = recording.pictures();
  constexpr uint32_t kMinute = 60 * 90'000;
  for (size_t i = 1; i < pictures.size(); ++i) {
    EXPECT_LT(pictures[i].timestamp - pictures[i - 1].timestamp, kMinute) << "time goes on";
  }
}

TEST_F(RecordingTest, TakesTheLargestOfTheSizesInWhichAnOwnCameraIsSent) {
  ASSERT_EQ(IWYLEngine::Instance()->setOption(qelv::wyl::eo_video_enable_simulcast, "true"), WYL_Success);
  carla_ = join("carla");
  Camera camera = carla_->video().getCameraDevice()->getDefaultCamera();
  camera.publishedQualities.setStreamOptions(qelv::wyl::StreamType::main, {640, 360, 15}, qelv::wyl::VideoCodec::vp8);
  ASSERT_EQ(carla_->video().publishLocalCamera(camera), WYL_Success);
  carla_->hears("onPublishLocalResult 0 " + camera.id);
  Recording recording;
  std::string id;
  IMLocalRecord& record = *IMLocalRecord::getLocalRecord(carla_->room);
  ASSERT_EQ(record.createRecorder(&recording, id, /*continueDecode=*/true), WYL_Success);
  EXPECT_EQ(record.selectVideo4Recorder(id, camera.id), WYL_Success);
  for (int i = 0; i < 30; ++i) recording.sees(640);
  // A busy machine sends smaller pictures at times, but each moment is there once, unless another size begins with it.
  const std::vector<Recording::Picture> pictures = recording.pictures();
  for (size_t i = 1; i < pictures.size(); ++i) {
    EXPECT_TRUE(pictures[i].isKeyFrame || pictures[i].timestamp != pictures[i - 1].timestamp) << i;
  }
  EXPECT_EQ(record.stopRecorder(id), WYL_Success);
}

TEST_F(RecordingTest, EveryRecordingOfAnOwnCameraBeginsSoon) {
  IMLocalRecord& record = *IMLocalRecord::getLocalRecord(anna_->room);
  publish(cameras_[0], 320, 240);
  Recording recordings[3];
  for (Recording& recording : recordings) {
    std::string id;
    ASSERT_EQ(record.createRecorder(&recording, id, /*continueDecode=*/true), WYL_Success);
    EXPECT_EQ(record.selectVideo4Recorder(id, cameras_[0].id), WYL_Success);
    EXPECT_TRUE(recording.sees(320).isKeyFrame);
  }
  EXPECT_EQ(record.stopRecorderAll(), WYL_Success);
}

TEST_F(RecordingTest, EndsWhenItIsToldTo) {
  IMLocalRecord& record = *IMLocalRecord::getLocalRecord(anna_->room);
  Recording first, second;
  std::string id = "first", generated;
  EXPECT_EQ(record.createRecorder(nullptr, id, true), WYL_Error_Invalid_Arg);
  EXPECT_EQ(record.createRecorder("file.mkv", id, true), WYL_Error_Not_Implemented);
  EXPECT_EQ(record.selectAllAudio4Recorder(id), WYL_Error_Not_Found);
  ASSERT_EQ(record.createRecorder(&first, id, true), WYL_Success);
  ASSERT_EQ(record.createRecorder(&second, generated, true), WYL_Success);
  EXPECT_EQ(generated.size(), 36u);
  EXPECT_EQ(record.selectVideo4Recorder(id, "nobody's"), WYL_Error_Invalid_Arg);
  EXPECT_EQ(record.selectAllAudio4Recorder(id), WYL_Success);
  EXPECT_EQ(record.selectAllAudioWithoutMe4Recorder(generated), WYL_Success);

  std::atomic<int> calls = 0;
  first.whenCalled = [&](const std::string& recorderId) {
    ++calls;
    EXPECT_EQ(record.stopRecorder(recorderId), WYL_Success);
  };
  EXPECT_EQ(IMAudio::getAudio(ben_->room)->openMicrophone(), WYL_Success);
  second.hearsSomebody();
  first.whenCalled = [](const std::string&) {};
  EXPECT_EQ(calls, 1);
  EXPECT_EQ(record.stopRecorder(id), WYL_Error_Not_Found);
  EXPECT_EQ(record.stopRecorderAll(), WYL_Success);
}

}  // namespace
