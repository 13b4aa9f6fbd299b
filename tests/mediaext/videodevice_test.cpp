#include "wyl/mediaext/codecs/videodevice.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "rtc_base/event.h"
#include "tests/support/greyvideo.h"
#include "tests/support/greyviewer.h"
#include "tests/support/processorasdevice.h"
#include "tests/support/program.h"
#include "wyl/mediaext/codecs/devicethread.h"

namespace {

TEST(VideoDeviceTest, SendsHighProfileThatEveryDecoderShows) {
  constexpr int kPictures = 40;
  wyltest::GreyVideo video("H264", wyltest::ProcessorAsDevice());
  wyltest::GreyViewer processor("H264");
  wyltest::GreyViewer device("H264", rtcimp::CreateDeviceDecoderFactory(wyltest::processor));
  std::string film;
  for (int i = 0; i < kPictures; ++i) {
    const webrtc::EncodedImage image = video.next(30 + 5 * i, /*isKeyFrame=*/i == 10);
    film.append(image.data(), image.data() + image.size());
    for (wyltest::GreyViewer* const viewer : {&processor, &device}) ASSERT_TRUE(viewer->watch(image));
  }
  for (const wyltest::GreyViewer* const viewer : {&processor, &device}) {
    ASSERT_EQ(viewer->seen.size(), kPictures);
    for (int i = 0; i < kPictures; ++i) EXPECT_NEAR(viewer->seen[i], 30 + 5 * i, 2);
  }
  EXPECT_EQ(wyltest::outputOf("ffprobe -loglevel error -f h264 -show_entries "
                              "stream=profile,level,has_b_frames -of csv=p=0 -",
                              film),
            "High,0,40\n");
}

/// As if it were a device that puts out its parameter sets only once.
const rtcimp::VideoDevice* silentProcessor() {
  static constexpr rtcimp::VideoDevice::Option kOptions[] = {{"tune", "zerolatency"}, {"flags", "+global_header"}};
  static constexpr rtcimp::VideoDevice kDevice = {"/",     "libx264", "h264", AV_PIX_FMT_NV12, AV_HWDEVICE_TYPE_NONE,
                                                  kOptions};
  return &kDevice;
}

TEST(VideoDeviceTest, OnesCanBeginWithEveryKeyFrame) {
  wyltest::GreyVideo video("H264", rtcimp::CreateDeviceEncoderFactory(silentProcessor));
  for (const int brightness : {50, 100, 150}) {
    wyltest::GreyViewer viewer("H264");
    ASSERT_TRUE(viewer.watch(video.next(brightness, /*isKeyFrame=*/true)));
    EXPECT_THAT(viewer.seen,
                testing::ElementsAre(testing::AllOf(testing::Gt(brightness - 3), testing::Lt(brightness + 3))));
  }
}

TEST(VideoDeviceTest, ADriverThatHangsHoldsNobodyUp) {
  const auto released = std::make_shared<rtc::Event>();  // The driver may still be at it when this test has ended.
  rtcimp::DeviceThread thread;
  const auto answer =
      thread.run([released] { return released->Wait(rtc::Event::kForever); }, webrtc::TimeDelta::Millis(10));
  EXPECT_FALSE(answer);
  EXPECT_FALSE(thread.run([] { return true; }, webrtc::TimeDelta::Seconds(10)));
  released->Set();
}

}  // namespace
