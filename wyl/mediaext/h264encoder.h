#ifndef WYL_MEDIAEXT_H264ENCODER_H_
#define WYL_MEDIAEXT_H264ENCODER_H_

#include <cstdint>
#include <memory>
#include <vector>

#include "api/video_codecs/video_codec.h"
#include "api/video_codecs/video_encoder.h"

struct AVCodecContext;

namespace rtcimp {

/// Encodes H.264 with the library of codecs, in one size; the media engine makes several for several sizes. Needs
/// `LoadCodecLibrary`. On the engine's encoder thread.
class H264Encoder final : public webrtc::VideoEncoder {
 public:
  H264Encoder() = default;

  int InitEncode(const webrtc::VideoCodec* settings, const Settings& about) override;
  int32_t RegisterEncodeCompleteCallback(webrtc::EncodedImageCallback* callback) override;
  int32_t Release() override;
  int32_t Encode(const webrtc::VideoFrame& frame, const std::vector<webrtc::VideoFrameType>* types) override;
  /// Counts from the next picture on, which needs not be a key frame.
  void SetRates(const RateControlParameters& rates) override;
  EncoderInfo GetEncoderInfo() const override;

 private:
  struct Closing {
    void operator()(AVCodecContext* codec) const;
  };

  bool open();
  void applyRate();

  webrtc::VideoCodec settings_;
  int threads_ = 1;
  uint32_t bitrate_ = 0;
  std::unique_ptr<AVCodecContext, Closing> codec_;
  int64_t time_ = 0;  // Of the last picture, in 90 kHz.
  webrtc::EncodedImageCallback* callback_ = nullptr;
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_H264ENCODER_H_
