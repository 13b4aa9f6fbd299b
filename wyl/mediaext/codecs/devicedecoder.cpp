#include "wyl/mediaext/codecs/devicedecoder.h"

#include <utility>

#include "modules/video_coding/include/video_error_codes.h"
#include "wyl/mediaext/codecs/devicedecoding.h"

namespace rtcimp {
namespace {

using webrtc::TimeDelta;

constexpr TimeDelta kLongestOpening = TimeDelta::Millis(500), kLongestPicture = TimeDelta::Millis(250);

}  // namespace

bool DeviceDecoder::Configure(const Settings& /*settings*/) {
  Release();
  auto opened = thread_.run(
      [&device = device_] { return std::shared_ptr<DeviceDecoding>(DeviceDecoding::Open(device)); }, kLongestOpening);
  if (opened) decoding_ = std::move(*opened);
  return decoding_ != nullptr;
}

int32_t DeviceDecoder::Release() {
  if (decoding_) thread_.run([old = std::exchange(decoding_, nullptr)] { return true; }, kLongestOpening);
  return WEBRTC_VIDEO_CODEC_OK;
}

int32_t DeviceDecoder::RegisterDecodeCompleteCallback(webrtc::DecodedImageCallback* callback) {
  callback_ = callback;
  return WEBRTC_VIDEO_CODEC_OK;
}

int32_t DeviceDecoder::Decode(const webrtc::EncodedImage& image, bool /*missingFrames*/, int64_t /*renderTimeMs*/) {
  if (!decoding_ || !callback_) return WEBRTC_VIDEO_CODEC_UNINITIALIZED;
  auto pictures = thread_.run([decoding = decoding_, image] { return decoding->decode(image); }, kLongestPicture);
  if (!pictures || !*pictures) return WEBRTC_VIDEO_CODEC_ERROR;
  for (webrtc::VideoFrame& picture : **pictures) callback_->Decoded(picture);
  return WEBRTC_VIDEO_CODEC_OK;
}

webrtc::VideoDecoder::DecoderInfo DeviceDecoder::GetDecoderInfo() const {
  return {.implementation_name = device_.decoder, .is_hardware_accelerated = true};
}

}  // namespace rtcimp
