#include "wyl/wylbase/capture/capturefactory.h"

#include <gtest/gtest.h>

#include <atomic>
#include <future>

#include "tests/mediaext/handcamera.h"
#include "tests/support/clock.h"
#include "tests/support/event.h"
#include "wyl/global/globalmanager.h"

namespace {

using rtcimp::CaptureDevice;
using rtcimp::VideoCapturer;
using wyltest::HandCamera;

std::shared_ptr<HandCamera> running(bool isExternal) {
  auto camera = std::make_shared<HandCamera>();
  camera->SetExternal(isExternal);
  camera->Start({640, 480, 0, 0});
  return camera;
}

class CaptureFactoryTest : public testing::Test {
 protected:
  ~CaptureFactoryTest() override { rtcimp::GlobalManager::Destroy(); }

  std::vector<CaptureDevice> devices() {
    const auto device = [this](const std::string& uniqueId) -> CaptureDevice {
      return {uniqueId, "camera", [] { return std::vector<qelv::wyl::CameraCapability>(); },
              [this] {
                ++opened_;
                isOpening_.happened();
                mayOpen_.waited();
                return running(/*isExternal=*/false);
              }};
    };
    return {device("usb-1"), device("usb-2")};
  }

  std::atomic<int> opened_{0};
  wyltest::Event isOpening_, mayOpen_;
  rtcimp::CaptureFactory factory_{[this] { return devices(); }};
};

TEST_F(CaptureFactoryTest, WhoeverAsksForACameraGetsTheSameCapturer) {
  auto first = std::async(std::launch::async, [&] { return factory_.GetVideoCapture("usb-2"); });
  ASSERT_TRUE(isOpening_.waited());
  auto second = std::async(std::launch::async, [&] { return factory_.GetVideoCapture("usb-2"); });
  EXPECT_EQ(second.wait_for(std::chrono::milliseconds(20)), std::future_status::timeout);
  mayOpen_.happened();

  const auto capturer = first.get();
  EXPECT_NE(capturer, nullptr);
  EXPECT_EQ(second.get(), capturer);
  EXPECT_EQ(factory_.FindVideoCapture("usb-2"), capturer);
  EXPECT_EQ(factory_.GetVideoCapture("camera"), capturer) << "the last of that name";
  EXPECT_EQ(opened_, 1);
}

TEST_F(CaptureFactoryTest, ACameraLivesAsLongAsSomebodyHoldsIt) {
  mayOpen_.happened();
  auto capturer = factory_.GetVideoCapture("usb-1");
  factory_.StopCapture("usb-1");
  wyltest::Clock::skip(1000);
  EXPECT_TRUE(capturer->IsRunning());
  EXPECT_EQ(factory_.FindVideoCapture("usb-1"), capturer);

  capturer = nullptr;
  EXPECT_EQ(factory_.FindVideoCapture("usb-1"), nullptr);
  EXPECT_NE(factory_.GetVideoCapture("usb-1"), nullptr);
  EXPECT_EQ(opened_, 2);
}

TEST_F(CaptureFactoryTest, AnExternalInputStopsWhenOnlyItsOwnerIsLeft) {
  const auto owner = running(/*isExternal=*/true);
  std::shared_ptr<VideoCapturer> user = factory_.CreateVideoCaptureByFakeCapture("screen", owner);
  wyltest::Clock::skip(1000);
  EXPECT_TRUE(owner->IsRunning());

  user = nullptr;
  wyltest::Clock::skip(1000);
  EXPECT_FALSE(owner->IsRunning());
  EXPECT_EQ(factory_.FindVideoCapture("screen"), nullptr);
}

TEST_F(CaptureFactoryTest, AnExternalInputStopsOnRequestAndWhenItIsReplaced) {
  const auto first = running(/*isExternal=*/true), second = running(/*isExternal=*/true);
  factory_.CreateVideoCaptureByFakeCapture("screen", first);
  for (int use = 0; use < 2; ++use) factory_.CreateVideoCaptureByFakeCapture("screen", second);
  EXPECT_FALSE(first->IsRunning());
  EXPECT_TRUE(second->IsRunning());

  factory_.StopCapture("screen");
  EXPECT_FALSE(second->IsRunning());
  EXPECT_EQ(factory_.FindVideoCapture("screen"), nullptr);
}

TEST_F(CaptureFactoryTest, OpensNothingThatIsNotThere) {
  EXPECT_EQ(factory_.GetVideoCapture(""), nullptr);
  EXPECT_EQ(factory_.GetVideoCapture("usb"), nullptr);
  EXPECT_EQ(opened_, 0);
}

TEST_F(CaptureFactoryTest, KeepsItsRateWhenTheNewOneMakesNoSense) {
  EXPECT_EQ(factory_.GetCaptureFps(), 15);
  for (const int32_t fps : {31, 32, 0}) factory_.SetCaptureFps(fps);
  EXPECT_EQ(factory_.GetCaptureFps(), 31);
}

}  // namespace
