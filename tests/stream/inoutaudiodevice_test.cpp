#include "wyl/stream/sound/inoutaudiodevice.h"

#include <gtest/gtest.h>

#include <atomic>
#include <memory>

#include "api/make_ref_counted.h"
#include "rtc_base/event.h"
#include "tests/support/event.h"

namespace {

/// Needs 15 ms for 10 ms of sound.
class SlowInput : public rtcimp::InputAudioInterface {
 public:
  std::atomic<int> reads = 0;
  wyltest::Event isFarBehind;

 private:
  void GetAudioFormat(int* /*sampleRate*/, int* /*channels*/, int* /*periodMs*/) override {}
  int ReadRecordedData(int /*sampleRate*/, int /*channels*/, void* /*buffer*/, int /*length*/) override {
    rtc::Event().Wait(webrtc::TimeDelta::Millis(15));
    if (++reads == 10) isFarBehind.happened();
    return 1;
  }
};

class Engine : public webrtc::AudioTransport {
  int32_t RecordedDataIsAvailable(const void*, size_t, size_t, size_t, uint32_t, uint32_t, int32_t, uint32_t, bool,
                                  uint32_t&) override {
    return 0;
  }
  int32_t NeedMorePlayData(size_t, size_t, size_t, uint32_t, void*, size_t&, int64_t*, int64_t*) override { return 0; }
  void PullRenderData(int, int, size_t, size_t, void*, int64_t*, int64_t*) override {}
};

TEST(InoutAudioDeviceTest, NobodyWaitsForASlowApplication) {
  Engine engine;
  const auto input = std::make_shared<SlowInput>();
  const auto device = rtc::make_ref_counted<rtcimp::InoutAudioDevice>(input, nullptr);
  device->RegisterAudioCallback(&engine);
  ASSERT_EQ(device->StartRecording(), 0);
  ASSERT_TRUE(input->isFarBehind.waited());

  const int before = input->reads;
  device->StopRecording();
  EXPECT_LE(input->reads, before + 2);
}

}  // namespace
