#ifndef WYL_MEDIAEXT_CODECS_VP8ENCODER_H_
#define WYL_MEDIAEXT_CODECS_VP8ENCODER_H_

#include <cstdint>
#include <optional>
#include <vector>

#include "api/video_codecs/video_codec.h"
#include "media/engine/encoder_simulcast_proxy.h"

namespace rtcimp {

/// The media engine's. By itself, it goes on with what it has learned when a picture in several sizes, or one of these,
/// begins anew: behind a coarse key frame come pictures that are thirty times as large as they may be. So it has to
/// forget that. On the engine's encoder thread.
class Vp8Encoder final : public webrtc::EncoderSimulcastProxy {
 public:
  using EncoderSimulcastProxy::EncoderSimulcastProxy;

  int InitEncode(const webrtc::VideoCodec* codec, const Settings& settings) override;
  void SetRates(const RateControlParameters& rates) override;
  int32_t Encode(const webrtc::VideoFrame& frame, const std::vector<webrtc::VideoFrameType>* types) override;

 private:
  void forget();

  webrtc::VideoCodec codec_;
  std::optional<Settings> settings_;
  RateControlParameters rates_;
  bool knowsNothing_ = true;
  bool hasNewSize_ = false;  // Since the last picture.
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CODECS_VP8ENCODER_H_
