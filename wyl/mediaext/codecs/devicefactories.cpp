#include "wyl/mediaext/codecs/devicefactories.h"

#include "api/video_codecs/video_decoder.h"
#include "api/video_codecs/video_encoder.h"
#include "wyl/mediaext/codecs/devicedecoder.h"
#include "wyl/mediaext/codecs/deviceencoder.h"

namespace rtcimp {
namespace {

using webrtc::SdpVideoFormat;

template <typename Factory, typename Codec, typename DeviceCodec>
class DeviceFactory : public Factory {
 public:
  explicit DeviceFactory(ChooseVideoDevice device) : device_(device) {}

  std::vector<SdpVideoFormat> GetSupportedFormats() const override {
    return device_() ? std::vector{SdpVideoFormat("H264")} : std::vector<SdpVideoFormat>();
  }

 protected:
  std::unique_ptr<Codec> create(const SdpVideoFormat& format) const {
    const VideoDevice* const device = format.name == "H264" ? device_() : nullptr;
    return device ? std::make_unique<DeviceCodec>(*device) : nullptr;
  }

 private:
  const ChooseVideoDevice device_;
};

class EncoderFactory final : public DeviceFactory<webrtc::VideoEncoderFactory, webrtc::VideoEncoder, DeviceEncoder> {
 public:
  using DeviceFactory::DeviceFactory;
  std::unique_ptr<webrtc::VideoEncoder> CreateVideoEncoder(const SdpVideoFormat& format) override {
    return create(format);
  }
};

class DecoderFactory final : public DeviceFactory<webrtc::VideoDecoderFactory, webrtc::VideoDecoder, DeviceDecoder> {
 public:
  using DeviceFactory::DeviceFactory;
  std::unique_ptr<webrtc::VideoDecoder> CreateVideoDecoder(const SdpVideoFormat& format) override {
    return create(format);
  }
};

}  // namespace

std::unique_ptr<webrtc::VideoEncoderFactory> CreateDeviceEncoderFactory(ChooseVideoDevice device) {
  return std::make_unique<EncoderFactory>(device);
}

std::unique_ptr<webrtc::VideoDecoderFactory> CreateDeviceDecoderFactory(ChooseVideoDevice device) {
  return std::make_unique<DecoderFactory>(device);
}

}  // namespace rtcimp
