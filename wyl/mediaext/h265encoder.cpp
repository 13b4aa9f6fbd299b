#include "wyl/mediaext/h265encoder.h"

#include <dlfcn.h>

#include <algorithm>
#include <string>

#include "modules/video_coding/include/video_error_codes.h"
#include "wyl/log/log.h"
#include "wyl/mediaext/sentpicture.h"

namespace rtcimp {
namespace {

using webrtc::VideoFrameType;

#define TEXT_OF(name) #name
#define NAME_OF(name) TEXT_OF(name)

/// Null when this machine does not have the library.
const x265_api* library() {
  static const x265_api* const api = [] {
    const std::string file = "libx265.so." + std::to_string(X265_BUILD);
    void* const loaded = dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL);
    const auto get = loaded ? reinterpret_cast<decltype(&x265_api_get)>(dlsym(loaded, NAME_OF(x265_api_get))) : nullptr;
    if (!get) WYL_LOG(ERROR) << "no H.265 can be sent: " << dlerror();
    return get ? get(/*bitDepth=*/8) : nullptr;
  }();
  return api;
}

bool isUsable(const webrtc::VideoCodec& settings) {
  return settings.codecType == webrtc::kVideoCodecH265 && settings.maxFramerate > 0 && settings.width > 0 &&
         settings.height > 0;
}

}  // namespace

void H265Encoder::Closing::operator()(x265_encoder* codec) const { library()->encoder_close(codec); }
void H265Encoder::Closing::operator()(x265_param* parameters) const { library()->param_free(parameters); }

int H265Encoder::InitEncode(const webrtc::VideoCodec* settings, const Settings& about) {
  if (!settings || !isUsable(*settings)) return WEBRTC_VIDEO_CODEC_ERR_PARAMETER;
  if (settings->numberOfSimulcastStreams > 1) return WEBRTC_VIDEO_CODEC_ERR_SIMULCAST_PARAMETERS_NOT_SUPPORTED;
  if (!library()) return WEBRTC_VIDEO_CODEC_ERROR;
  settings_ = *settings;
  threads_ = std::clamp(about.number_of_cores / 2, 1, 4);
  control_.setRates(settings->startBitrate * 1000.0, settings->maxFramerate);
  return open() ? WEBRTC_VIDEO_CODEC_OK : WEBRTC_VIDEO_CODEC_ERROR;
}

bool H265Encoder::open() {
  codec_ = nullptr;
  parameters_.reset(library()->param_alloc());
  x265_param& parameters = *parameters_;
  library()->param_default_preset(&parameters, "ultrafast", "zerolatency");
  // Threads of a pool run with less priority than everything else: for small machines, the encoder's own is better.
  library()->param_parse(&parameters, "pools", threads_ == 1 ? "none" : std::to_string(threads_).c_str());
  parameters.sourceWidth = settings_.width;
  parameters.sourceHeight = settings_.height;
  parameters.fpsNum = settings_.maxFramerate;
  parameters.fpsDenom = 1;
  parameters.frameNumThreads = 1;
  parameters.keyframeMax = -1;  // On request.
  parameters.bRepeatHeaders = 1;
  parameters.bEmitInfoSEI = 0;
  parameters.rc.rateControlMode = X265_RC_CQP;
  parameters.logLevel = X265_LOG_NONE;
  codec_.reset(library()->encoder_open(&parameters));
  if (!codec_) WYL_LOG_OF(this, ERROR) << "no H.265 in " << settings_.width << "x" << settings_.height;
  control_.begin(settings_.width, settings_.height);
  pictures_ = 0;
  return codec_ != nullptr;
}

int32_t H265Encoder::RegisterEncodeCompleteCallback(webrtc::EncodedImageCallback* callback) {
  callback_ = callback;
  return WEBRTC_VIDEO_CODEC_OK;
}

int32_t H265Encoder::Release() {
  codec_ = nullptr;
  parameters_ = nullptr;
  return WEBRTC_VIDEO_CODEC_OK;
}

void H265Encoder::SetRates(const RateControlParameters& rates) {
  if (rates.bitrate.get_sum_bps() != 0) control_.setRates(rates.bitrate.get_sum_bps(), rates.framerate_fps);
}

int32_t H265Encoder::Encode(const webrtc::VideoFrame& frame, const std::vector<VideoFrameType>* types) {
  if (!codec_ || !callback_) return WEBRTC_VIDEO_CODEC_UNINITIALIZED;
  if (frame.width() != settings_.width || frame.height() != settings_.height) {
    settings_.width = static_cast<uint16_t>(frame.width());
    settings_.height = static_cast<uint16_t>(frame.height());
    if (!open()) return WEBRTC_VIDEO_CODEC_ERROR;
  }

  const auto pixels = frame.video_frame_buffer()->ToI420();
  const bool isKeyFrame =
      pictures_ == 0 || (types && !types->empty() && types->front() == VideoFrameType::kVideoFrameKey);
  const int quantiser = control_.next(isKeyFrame);
  x265_picture picture;
  library()->picture_init(parameters_.get(), &picture);
  const uint8_t* const planes[] = {pixels->DataY(), pixels->DataU(), pixels->DataV()};
  const int strides[] = {pixels->StrideY(), pixels->StrideU(), pixels->StrideV()};
  for (size_t i = 0; i < std::size(planes); ++i) {
    picture.planes[i] = const_cast<uint8_t*>(planes[i]);
    picture.stride[i] = strides[i];
  }
  picture.bitDepth = 8;
  picture.pts = pictures_++;
  picture.sliceType = isKeyFrame ? X265_TYPE_IDR : X265_TYPE_P;
  picture.forceqp = quantiser + 1;

  x265_nal* units = nullptr;  // One behind the other in memory.
  uint32_t count = 0;
  if (library()->encoder_encode(codec_.get(), &units, &count, &picture, nullptr) <= 0 || count == 0) {
    WYL_LOG_OF(this, ERROR) << "no picture";
    return WEBRTC_VIDEO_CODEC_ERROR;
  }
  size_t size = 0;
  for (uint32_t i = 0; i < count; ++i) size += units[i].sizeBytes;
  control_.onPicture(size, quantiser, isKeyFrame);
  sendPicture(frame,
              {.codec = webrtc::kVideoCodecH265,
               .data = webrtc::EncodedImageBuffer::Create(units[0].payload, size),
               .isKeyFrame = isKeyFrame,
               .qp = quantiser},
              *callback_);
  return WEBRTC_VIDEO_CODEC_OK;
}

webrtc::VideoEncoder::EncoderInfo H265Encoder::GetEncoderInfo() const {
  constexpr int kFinestQuantiser = 28, kCoarsestQuantiser = 42;  // Beyond these, another size looks better.
  EncoderInfo info;
  info.implementation_name = "libx265";
  info.scaling_settings = ScalingSettings(kFinestQuantiser, kCoarsestQuantiser);
  info.requested_resolution_alignment = 2;
  info.supports_simulcast = false;
  return info;
}

}  // namespace rtcimp
