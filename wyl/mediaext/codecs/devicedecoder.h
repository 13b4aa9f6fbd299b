#ifndef WYL_MEDIAEXT_CODECS_DEVICEDECODER_H_
#define WYL_MEDIAEXT_CODECS_DEVICEDECODER_H_

#include <cstdint>
#include <memory>

#include "api/video_codecs/video_decoder.h"
#include "wyl/mediaext/codecs/devicethread.h"
#include "wyl/mediaext/codecs/videodevice.h"

namespace rtcimp {

class DeviceDecoding;

/// Decodes H.264 with a video device. It fails when the device does not answer in time. On the engine's decoder thread.
class DeviceDecoder final : public webrtc::VideoDecoder {
 public:
  explicit DeviceDecoder(const VideoDevice& device) : device_(device) {}
  ~DeviceDecoder() override { DeviceDecoder::Release(); }

  bool Configure(const Settings& settings) override;
  int32_t Decode(const webrtc::EncodedImage& image, bool missingFrames, int64_t renderTimeMs) override;
  int32_t RegisterDecodeCompleteCallback(webrtc::DecodedImageCallback* callback) override;
  int32_t Release() override;
  DecoderInfo GetDecoderInfo() const override;
  const char* ImplementationName() const override { return device_.decoder; }

 private:
  const VideoDevice& device_;
  DeviceThread thread_;
  std::shared_ptr<DeviceDecoding> decoding_;  // Used and freed on the thread.
  webrtc::DecodedImageCallback* callback_ = nullptr;
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CODECS_DEVICEDECODER_H_
