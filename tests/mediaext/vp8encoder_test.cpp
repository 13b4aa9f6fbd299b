#include <gtest/gtest.h>

#include <array>
#include <cstdlib>
#include <memory>
#include <vector>

#include "api/video/i420_buffer.h"
#include "api/video_codecs/video_encoder.h"
#include "modules/video_coding/utility/simulcast_rate_allocator.h"
#include "tests/support/processoption.h"
#include "wyl/mediaext/codecs/videocodecfactories.h"

namespace {

constexpr int kWidth = 640, kHeight = 360, kPicturesPerSecond = 30;
constexpr int kSmall = 0, kLarge = 1;

/// Somebody nods in front of a bookcase.
rtc::scoped_refptr<webrtc::I420Buffer> picture(int number) {
  const auto picture = webrtc::I420Buffer::Create(kWidth, kHeight);
  webrtc::I420Buffer::SetBlack(picture.get());
  uint32_t noise = 1;
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      noise = noise * 1664525 + 1013904223;
      const bool isHead = std::abs(x - kWidth / 2) < 60 && std::abs(y - kHeight / 2 - number % 30) < 60;
      picture->MutableDataY()[y * kWidth + x] = isHead ? 200 : (noise >> 25) + x / 9 * 37 % 100;
    }
  }
  return picture;
}

class Vp8EncoderTest : public testing::Test, private webrtc::EncodedImageCallback {
 protected:
  Vp8EncoderTest() {
    encoder_->RegisterEncodeCompleteCallback(this);
    const webrtc::VideoEncoder::Capabilities capabilities(/*loss_notification=*/false);
    encoder_->InitEncode(&settings_, {capabilities, /*number_of_cores=*/1, /*max_payload_size=*/1200});
  }

  /// What the sizes weigh in the last second, in kilobits.
  std::array<size_t, 2> encode(int seconds, int kbps, webrtc::VideoFrameType first) {
    const auto total = webrtc::DataRate::KilobitsPerSec(kbps);
    encoder_->SetRates({allocator_.Allocate({total, kPicturesPerSecond}), kPicturesPerSecond});
    for (int i = 0; i < seconds * kPicturesPerSecond; ++i, ++pictures_) {
      if (i % kPicturesPerSecond == 0) bits_ = {};
      const std::vector types(2, i == 0 ? first : webrtc::VideoFrameType::kVideoFrameDelta);
      encoder_->Encode(webrtc::VideoFrame::Builder()
                           .set_video_frame_buffer(picture(pictures_))
                           .set_timestamp_rtp(pictures_ * 90'000 / kPicturesPerSecond)
                           .build(),
                       &types);
    }
    return {bits_[kSmall] / 1000, bits_[kLarge] / 1000};
  }

 private:
  static webrtc::VideoCodec settings() {
    webrtc::VideoCodec settings;
    settings.codecType = webrtc::kVideoCodecVP8;
    settings.width = kWidth;
    settings.height = kHeight;
    settings.maxFramerate = kPicturesPerSecond;
    settings.startBitrate = 2000;
    settings.qpMax = 56;
    *settings.VP8() = webrtc::VideoEncoder::GetDefaultVp8Settings();
    settings.numberOfSimulcastStreams = 2;
    settings.simulcastStream[kSmall] = {kWidth / 2, kHeight / 2, kPicturesPerSecond, 3, 200, 200, 50, 56, true};
    settings.simulcastStream[kLarge] = {kWidth, kHeight, kPicturesPerSecond, 3, 2500, 2500, 300, 56, true};
    return settings;
  }

  Result OnEncodedImage(const webrtc::EncodedImage& image, const webrtc::CodecSpecificInfo* /*about*/) override {
    bits_[image.SpatialIndex().value_or(0)] += 8 * image.size();
    return Result(Result::OK);
  }

  const wyltest::ProcessOption<bool> isAnyLeftOut_{qelv::wyl::eo_auto_drop_frame, false};
  const std::unique_ptr<webrtc::VideoEncoderFactory> factory_ = rtcimp::CreateVideoEncoderFactory();
  const std::unique_ptr<webrtc::VideoEncoder> encoder_ = factory_->CreateVideoEncoder(webrtc::SdpVideoFormat("VP8"));
  const webrtc::VideoCodec settings_ = settings();
  webrtc::SimulcastRateAllocator allocator_{settings_};
  std::array<size_t, 2> bits_{};
  int pictures_ = 0;
};

TEST_F(Vp8EncoderTest, SizesThatBeginAnewTakeLittleMoreThanTheyMayHave) {
  using enum webrtc::VideoFrameType;
  encode(5, 2000, kVideoFrameKey);
  const auto forSomebodyNew = encode(1, 2000, kVideoFrameKey);
  EXPECT_LT(forSomebodyNew[kSmall], 300);
  EXPECT_LT(forSomebodyNew[kLarge], 2200);

  EXPECT_EQ(encode(5, 200, kVideoFrameDelta)[kLarge], 0);
  const auto withNewSize = encode(1, 700, kVideoFrameDelta);
  EXPECT_LT(withNewSize[kSmall], 300);
  EXPECT_LT(withNewSize[kLarge], 1000);
  EXPECT_GT(withNewSize[kLarge], 100);
}

}  // namespace
