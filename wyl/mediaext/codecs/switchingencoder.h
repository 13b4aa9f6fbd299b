#ifndef WYL_MEDIAEXT_CODECS_SWITCHINGENCODER_H_
#define WYL_MEDIAEXT_CODECS_SWITCHINGENCODER_H_

#include <memory>
#include <vector>

#include "api/video_codecs/video_codec.h"
#include "api/video_codecs/video_encoder.h"

namespace rtcimp {

/// Two encoders for one stream: the hardware's, and one in software, which takes its place as soon as it fails, and
/// stays. No picture gets lost: the one that the hardware failed with is the other's first key frame. On the engine's
/// encoder thread.
class SwitchingEncoder final : public webrtc::VideoEncoder {
 public:
  SwitchingEncoder(std::unique_ptr<webrtc::VideoEncoder> hardware, std::unique_ptr<webrtc::VideoEncoder> software);

  int InitEncode(const webrtc::VideoCodec* settings, const Settings& about) override;
  int32_t RegisterEncodeCompleteCallback(webrtc::EncodedImageCallback* callback) override;
  int32_t Release() override { return current().Release(); }
  int32_t Encode(const webrtc::VideoFrame& frame, const std::vector<webrtc::VideoFrameType>* types) override;
  void SetRates(const RateControlParameters& rates) override;
  EncoderInfo GetEncoderInfo() const override { return current().GetEncoderInfo(); }

 private:
  webrtc::VideoEncoder& current() const { return hardware_ ? *hardware_ : *software_; }
  int switchToSoftware();

  std::unique_ptr<webrtc::VideoEncoder> hardware_;  // Null when it has failed.
  const std::unique_ptr<webrtc::VideoEncoder> software_;
  webrtc::EncodedImageCallback* callback_ = nullptr;

  // What it has to know.
  webrtc::VideoCodec settings_;
  absl::optional<Settings> about_;
  absl::optional<RateControlParameters> rates_;
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CODECS_SWITCHINGENCODER_H_
