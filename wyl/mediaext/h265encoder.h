#ifndef WYL_MEDIAEXT_H265ENCODER_H_
#define WYL_MEDIAEXT_H265ENCODER_H_

#include <x265.h>

#include <cstdint>
#include <memory>
#include <vector>

#include "api/video_codecs/video_codec.h"
#include "api/video_codecs/video_encoder.h"
#include "wyl/mediaext/quantisercontrol.h"

namespace rtcimp {

/// Encodes H.265 with libx265, which is loaded when it is needed. On the engine's encoder thread.
class H265Encoder final : public webrtc::VideoEncoder {
 public:
  H265Encoder() = default;

  int InitEncode(const webrtc::VideoCodec* settings, const Settings& about) override;
  int32_t RegisterEncodeCompleteCallback(webrtc::EncodedImageCallback* callback) override;
  int32_t Release() override;
  int32_t Encode(const webrtc::VideoFrame& frame, const std::vector<webrtc::VideoFrameType>* types) override;
  void SetRates(const RateControlParameters& rates) override;
  EncoderInfo GetEncoderInfo() const override;

 private:
  struct Closing {
    void operator()(x265_encoder* codec) const;
    void operator()(x265_param* parameters) const;
  };

  bool open();

  webrtc::VideoCodec settings_;
  int threads_ = 1;
  std::unique_ptr<x265_param, Closing> parameters_;
  std::unique_ptr<x265_encoder, Closing> codec_;
  QuantiserControl control_;
  int64_t pictures_ = 0;
  webrtc::EncodedImageCallback* callback_ = nullptr;
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_H265ENCODER_H_
