#include "wyl/mediaext/codecs/videodevice.h"

#include <gtest/gtest.h>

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

TEST(VideoDeviceTest, ADriverThatHangsHoldsNobodyUp) {
  rtc::Event released;
  rtcimp::DeviceThread thread;
  const auto answer = thread.run([&] { return released.Wait(rtc::Event::kForever); }, webrtc::TimeDelta::Millis(10));
  EXPECT_FALSE(answer);
  EXPECT_FALSE(thread.run([] { return true; }, webrtc::TimeDelta::Seconds(10)));
  released.Set();
}

}  // namespace
