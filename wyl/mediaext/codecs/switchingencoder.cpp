#include "wyl/mediaext/codecs/switchingencoder.h"

#include <utility>

#include "modules/video_coding/include/video_error_codes.h"
#include "wyl/log/log.h"

namespace rtcimp {

SwitchingEncoder::SwitchingEncoder(std::unique_ptr<webrtc::VideoEncoder> hardware,
                                   std::unique_ptr<webrtc::VideoEncoder> software)
    : hardware_(std::move(hardware)), software_(std::move(software)) {}

int SwitchingEncoder::InitEncode(const webrtc::VideoCodec* settings, const Settings& about) {
  if (!hardware_) return software_->InitEncode(settings, about);
  const int result = hardware_->InitEncode(settings, about);
  if (result == WEBRTC_VIDEO_CODEC_ERR_PARAMETER || result == WEBRTC_VIDEO_CODEC_ERR_SIMULCAST_PARAMETERS_NOT_SUPPORTED)
    return result;
  settings_ = *settings;
  about_ = about;
  return result == WEBRTC_VIDEO_CODEC_OK ? result : switchToSoftware();
}

int SwitchingEncoder::switchToSoftware() {
  WYL_LOG_OF(this, WARNING) << hardware_->GetEncoderInfo().implementation_name << " fails; software takes over";
  hardware_ = nullptr;
  software_->RegisterEncodeCompleteCallback(callback_);
  const int result = software_->InitEncode(&settings_, *about_);
  if (result == WEBRTC_VIDEO_CODEC_OK && rates_) software_->SetRates(*rates_);
  return result;
}

int32_t SwitchingEncoder::RegisterEncodeCompleteCallback(webrtc::EncodedImageCallback* callback) {
  callback_ = callback;
  return current().RegisterEncodeCompleteCallback(callback);
}

void SwitchingEncoder::SetRates(const RateControlParameters& rates) {
  rates_ = rates;
  current().SetRates(rates);
}

int32_t SwitchingEncoder::Encode(const webrtc::VideoFrame& frame, const std::vector<webrtc::VideoFrameType>* types) {
  if (!hardware_) return software_->Encode(frame, types);
  const int32_t result = hardware_->Encode(frame, types);
  if (result != WEBRTC_VIDEO_CODEC_ERROR) return result;
  const int opened = switchToSoftware();
  return opened == WEBRTC_VIDEO_CODEC_OK ? software_->Encode(frame, types) : opened;
}

}  // namespace rtcimp
