/*
 * Checks the tracks made from cameras, external inputs, screens and the microphone, with synthetic
 * cameras instead of real ones. Viewer is a sink on a video track that waits for pictures of one
 * size, so the tests judge what a track delivers and not just what a call returned. The fixture
 * selects the synthetic camera before each test, and afterwards takes down the SDK and resets its
 * options, so that no test inherits the options of another.
 */
#include "wyl/wylbase/peerconnection/tracks/trackfactory.h"

#include <gmock/gmock.h>

#include <cstdlib>

#include "rtc_base/synchronization/mutex.h"
#include "tests/support/event.h"
#include "wyl/global/globalmanager.h"
#include "wyl/mediaext/capture/syntheticcamera.h"
#include "wyl/resultcode.h"
#include "wyl/wylbase/capture/capturefactory.h"
#include "wyl/wylcommon/options/rtcoption.h"

namespace rtcimp {
namespace {

using qelv::wyl::CameraCapability;

const std::string kCamera = "synthetic-1";

/// Looks at a track until it has shown ten pictures of the wanted size, one after the other.
class Viewer : public rtc::VideoSinkInterface<webrtc::VideoFrame> {
 public:
  Viewer(const MediaTrack& track, int width, int height)
      : track_(static_cast<webrtc::VideoTrackInterface*>(track.track.get())), width_(width), height_(height) {
    // Frames may arrive on another thread from here on, so this comes after all members have their
    // values.
    track_->AddOrUpdateSink(this, {});
  }
  // The track is held by a plain pointer, so a Viewer must go before its track does.
  ~Viewer() override { track_->RemoveSink(this); }

  bool isContent() { return content_.waited(); }
  bool sawOtherSizes() const { return sawOtherSizes_; }

 private:
  void OnFrame(const webrtc::VideoFrame& frame) override {
    const auto number = SyntheticCamera::ReadFrameNumber(frame);
    if (frame.width() != width_ || frame.height() != height_) {
      // Only sets the flag and keeps the count. After a change of quality, a Viewer can therefore
      // be content even if the first frames still have the old size.
      sawOtherSizes_ = true;
    } else if (number && *number > lastNumber_) {
      // Only a higher number than the last counts, so a repeated picture is not counted twice.
      // Frames without a readable number do not count at all.
      lastNumber_ = *number;
      if (++pictures_ == 10) content_.happened();
    }
  }

  webrtc::VideoTrackInterface* const track_;
  const int width_, height_;
  int pictures_ = 0;
  uint32_t lastNumber_ = 0;
  // Read by the test thread while frames may still arrive; the counters above are touched in
  // OnFrame() alone.
  std::atomic<bool> sawOtherSizes_{false};
  wyltest::Event content_;
};

class TrackFactoryTest : public testing::Test {
 protected:
  TrackFactoryTest() { setenv("WYL_CAMERA", "synthetic", 1); }
  ~TrackFactoryTest() override {
    GlobalManager::Destroy();
    RTCOption::Instance()->beginAnew();
  }

  // False both for a device that the factory does not know and for a capturer that stands still.
  static bool isOpen(const std::string& deviceId) {
    const auto capturer = CaptureFactory::Instance()->FindVideoCapture(deviceId);
    return capturer && capturer->IsRunning();
  }
};

TEST_F(TrackFactoryTest, GivesEveryTrackOfACameraItsOwnSize) {
  CameraCapability large{1280, 720, 30}, small{320, 180, 15};
  MediaTrack main = CreateVideoTrackById("main", kCamera, large, false);
  MediaTrack assist = CreateVideoTrackById("assist", kCamera, small, false);
  ASSERT_TRUE(main && assist);
  EXPECT_EQ(main.track->id(), "main");
  EXPECT_EQ(main.maxFrameRate, 30);
  EXPECT_EQ(assist.maxFrameRate, 15);
  {
    Viewer mainViewer(main, 1280, 720), assistViewer(assist, 320, 180);
    EXPECT_TRUE(mainViewer.isContent());
    EXPECT_TRUE(assistViewer.isContent());
    EXPECT_FALSE(mainViewer.sawOtherSizes());
    EXPECT_FALSE(assistViewer.sawOtherSizes());
  }

  // Both tracks share one camera, so the new size of the one must not reach the other.
  EXPECT_EQ(ChangeVideoQuality(main, {640, 360, 30}), WYL_Success);
  EXPECT_TRUE(Viewer(main, 640, 360).isContent());
  EXPECT_TRUE(Viewer(assist, 320, 180).isContent());

  // Assigning an empty MediaTrack lets go of the track. The camera has to run until the last of
  // its tracks is gone.
  main = {};
  EXPECT_TRUE(isOpen(kCamera));
  assist = {};
  EXPECT_FALSE(isOpen(kCamera));
}

TEST_F(TrackFactoryTest, OpensACameraWithWhatSuitsTheWantedPicture) {
  const struct {
    CameraCapability wanted;
    bool turns;
    std::string real;
    uint32_t rotation;
  } cases[] = {
      {{640, 480, 15}, true, "640x480", 0},
      {{480, 640, 15}, true, "640x480", 90},  // The same camera, held upright.
      {{480, 640, 15}, false, "640x480", 0},  // The nearest there is.
      {{3840, 2160, 15}, true, "1280x720", 0},
  };
  // Copies each case, because getRealCapturedCap() writes the rotation into wanted. With turning
  // on, 480x640 is looked for as 640x480 with a rotation of 90; with turning off, the rotation
  // stays 0.
  for (auto [wanted, turns, real, rotation] : cases) {
    RTCOption::Instance()->setOption(qelv::wyl::eo_video_swap_size_by_rotation, &turns);
    const CameraCapability found = getRealCapturedCap(kCamera, wanted);
    EXPECT_EQ(std::to_string(found.width) + "x" + std::to_string(found.height), real);
    EXPECT_EQ(wanted.rotation, rotation);
  }
}

TEST_F(TrackFactoryTest, ShowsAnExternalInputInItsOwnSizeUnlessAnotherIsWanted) {
  const auto input = SyntheticCamera::Create("film");
  input->SetExternal(true);
  // A capability left at its defaults asks for the input's own format.
  CameraCapability any, small{160, 120, 15};
  {
    const MediaTrack track = CreateVideoTrackByExternalInput("film", "film", input, any, false);
    ASSERT_TRUE(track);
    const auto format = input->GetCaptureFormat();
    EXPECT_TRUE(Viewer(track, format->width, format->height).isContent());
  }
  const MediaTrack track = CreateVideoTrackByExternalInput("film", "film", input, small, false);
  ASSERT_TRUE(track);
  EXPECT_TRUE(Viewer(track, 160, 120).isContent());
}

TEST_F(TrackFactoryTest, CapturesAScreenAtTheLeastFrameRateOfScreens) {
  CameraCapability slow{640, 360, 5}, fast{640, 360, 30};
  // No capture is known as "screen" yet, so there is nothing to make a track from.
  EXPECT_FALSE(CreateVideoTrackById("screen", "screen", slow, true));

  const auto screen =
      CaptureFactory::Instance()->CreateVideoCaptureByFakeCapture("screen", SyntheticCamera::Create(""));
  EXPECT_TRUE(CreateVideoTrackById("screen", "screen", slow, true));
  // The capability is also an output: the wanted 5 frames are raised to 15, while the 30 below
  // stay as they are.
  EXPECT_EQ(slow.maxFPS, 15u);
  EXPECT_TRUE(CreateVideoTrackById("screen", "screen", fast, true));
  EXPECT_EQ(fast.maxFPS, 30u);
}

TEST_F(TrackFactoryTest, MakesNoTrackWithoutADevice) {
  CameraCapability wanted{640, 480, 15};
  EXPECT_FALSE(CreateVideoTrackById("label", "", wanted, false));
  EXPECT_FALSE(CreateVideoTrackById("label", "unplugged", wanted, false));
  EXPECT_FALSE(CreateVideoTrackByExternalInput("label", "film", nullptr, wanted, false));
  EXPECT_EQ(ChangeVideoQuality({}, wanted), WYL_Error_Wrong_Status);
}

TEST_F(TrackFactoryTest, ProcessesSoundAsTheEngineOptionsSay) {
  // Tries both values, as one alone might merely be the default. Echo cancellation must stay on in
  // both rounds.
  for (const bool on : {false, true}) {
    RTCOption::Instance()->setOption(qelv::wyl::eo_audio_noiseSuppression_Enable, &on);
    const MediaTrack track = CreateAudioTrack("microphone");
    ASSERT_TRUE(track);
    const auto* source = static_cast<webrtc::AudioTrackInterface*>(track.track.get())->GetSource();
    EXPECT_EQ(source->options().noise_suppression, on);
    EXPECT_EQ(source->options().echo_cancellation, true);
  }
}

}  // namespace
}  // namespace rtcimp
