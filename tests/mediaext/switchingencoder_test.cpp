#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "api/video_codecs/video_encoder.h"
#include "modules/video_coding/include/video_error_codes.h"
#include "tests/support/greyvideo.h"
#include "tests/support/greyviewer.h"
#include "tests/support/processorasdevice.h"
#include "wyl/mediaext/codecs/devicefactories.h"

namespace {

constexpr int kFailsAt = 20, kPictures = 40;

/// A device that encodes some pictures, and then no more.
class FailingEncoder final : public webrtc::VideoEncoder {
 public:
  explicit FailingEncoder(std::unique_ptr<webrtc::VideoEncoder> real) : real_(std::move(real)) {}

  int InitEncode(const webrtc::VideoCodec* settings, const Settings& about) override {
    return real_->InitEncode(settings, about);
  }
  int32_t RegisterEncodeCompleteCallback(webrtc::EncodedImageCallback* callback) override {
    return real_->RegisterEncodeCompleteCallback(callback);
  }
  int32_t Release() override { return real_->Release(); }
  void SetRates(const RateControlParameters& rates) override { real_->SetRates(rates); }
  int32_t Encode(const webrtc::VideoFrame& frame, const std::vector<webrtc::VideoFrameType>* types) override {
    return pictures_++ < kFailsAt ? real_->Encode(frame, types) : WEBRTC_VIDEO_CODEC_ERROR;
  }

 private:
  const std::unique_ptr<webrtc::VideoEncoder> real_;
  int pictures_ = 0;
};

class FailingHardware : public webrtc::VideoEncoderFactory {
  std::vector<webrtc::SdpVideoFormat> GetSupportedFormats() const override { return real_->GetSupportedFormats(); }
  std::unique_ptr<webrtc::VideoEncoder> CreateVideoEncoder(const webrtc::SdpVideoFormat& format) override {
    return std::make_unique<FailingEncoder>(real_->CreateVideoEncoder(format));
  }

  const std::unique_ptr<webrtc::VideoEncoderFactory> real_ = wyltest::ProcessorAsDevice();
};

/// No machine opens this one.
std::unique_ptr<webrtc::VideoEncoderFactory> createMissingHardware() {
  static constexpr rtcimp::VideoDevice kMissing = {"/", "h264_of_no_kind", "h264", AV_PIX_FMT_NV12,
                                                   AV_HWDEVICE_TYPE_NONE};
  return rtcimp::CreateDeviceEncoderFactory([] { return &kMissing; });
}

std::unique_ptr<webrtc::VideoEncoderFactory> createFailingHardware() { return std::make_unique<FailingHardware>(); }

TEST(SwitchingEncoderTest, EveryPictureIsSeenWhenTheHardwareFails) {
  const struct {
    const char* name;
    std::unique_ptr<webrtc::VideoEncoderFactory> (*hardware)();
    int failsAt;
  } kCases[] = {{"when it is opened", createMissingHardware, 0}, {"in a call", createFailingHardware, kFailsAt}};
  for (const auto& [name, hardware, failsAt] : kCases) {
    SCOPED_TRACE(name);
    wyltest::GreyVideo video("H264", hardware());
    wyltest::GreyViewer viewer("H264");
    for (int i = 0; i < kPictures; ++i) {
      const webrtc::EncodedImage image = video.next(30 + 5 * i);
      if (i == failsAt) EXPECT_EQ(image._frameType, webrtc::VideoFrameType::kVideoFrameKey);
      ASSERT_TRUE(viewer.watch(image));
    }
    ASSERT_EQ(viewer.seen.size(), kPictures);
    for (int i = 0; i < kPictures; ++i) EXPECT_NEAR(viewer.seen[i], 30 + 5 * i, 2);
  }
}

}  // namespace
