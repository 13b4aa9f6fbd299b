#include "wyl/wylengine/engineoptions.h"

#include <json/json.h>

#include <iterator>

#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/stream/mediasettings.h"
#include "wyl/thread/threadmanager.h"
#include "wyl/wylbase/peerconnection/mediaoptions.h"
#include "wyl/wylcommon/capabilitytable.h"
#include "wyl/wylcommon/optiontext.h"
#include "wyl/wylcommon/rtcoption.h"
#include "wyl/wylrecord/restfulclient.h"

namespace rtcimp {

using namespace qelv::wyl;  // Every option's name stands there.

namespace {

const OptionWords kQualities = {{"normal", 2}, {"low", 1}, {"high", 4}};
const OptionWords kRatios = {{"4_3", 0}, {"16_9", 1}, {"cif", 2}};
const OptionWords kCodecs = {{"vp8", 0}, {"h264", 1}, {"vp9", 2}, {"h265", 3}};

const std::map<EngineOption, OptionForm> kForms = [] {
  std::map<EngineOption, OptionForm> forms = {
      {eo_video_quality_default, {0, &kQualities}},
      {eo_video_subscribe_quality_default, {0, &kQualities}},
      {eo_video_ratio_default, {0, &kRatios}},
      {eo_video_codec_priority, {0, &kCodecs}},
  };
  for (const EngineOption option : {eo_default_camera_by_type,
                                    eo_video_publish_assist_streams,
                                    eo_media_connect_type,
                                    eo_reserved_9,
                                    eo_video_capability_16byte_align,
                                    eo_video_swap_size_by_rotation,
                                    eo_reserved_12,
                                    eo_audio_aec_Enable,
                                    eo_audio_aec_DAEcho_Enable,
                                    eo_audio_noiseSuppression_Enable,
                                    eo_audio_autoGainControl_Enable,
                                    eo_audio_highpassFilter_Enable,
                                    eo_reserved_26,
                                    eo_reserved_27,
                                    eo_video_renderusecapture,
                                    eo_dump_audio_pcm_record,
                                    eo_video_resolution_lowNosupported,
                                    eo_video_enable_simulcast,
                                    eo_rest_use_get,
                                    eo_auto_change_resolution,
                                    eo_use_magnification,
                                    eo_reserved_1000,
                                    eo_listener_call_on_new_thread,
                                    eo_auto_drop_frame}) {
    forms[option] = {false};
  }
  for (const EngineOption option :
       {eo_audio_aec_AudioDelayOffset, eo_media_server_port, eo_audio_noiseSuppression_Level,
        eo_video_localrender_lowfps, eo_test_rtc_int_1, eo_network_ignore_mask, eo_auto_drop_frame_limit_bitrate_times,
        eo_auto_drop_frame_target_framerate}) {
    forms[option] = {0};
  }
  for (const EngineOption option : {eo_audio_agc_PlayoutGainMultipleValue, eo_audio_agc_RecordGainMultipleValue}) {
    forms[option] = {1.0f};
  }
  for (const EngineOption option :
       {eo_mcu_region, eo_media_server_host, eo_test_rtc_string_1, eo_hardware_identifier}) {
    forms[option] = {std::string()};
  }
  return forms;
}();

CameraCapability parseCapability(const std::string& text) {
  CameraCapability capability;
  Json::Value json;
  try {
    if (!Json::Reader(Json::Features::strictMode()).parse(text, json)) return {};
    capability.width = json["width"].asUInt();
    capability.height = json["height"].asUInt();
    capability.maxFPS = json["maxFPS"].asUInt();
  } catch (const Json::Exception&) {
    return {};  // An empty one is refused.
  }
  return capability;
}

std::string formatCapability(const CameraCapability& capability) {
  Json::Value json;
  json["width"] = capability.width;
  json["height"] = capability.height;
  json["maxFPS"] = capability.maxFPS;
  return Json::FastWriter().write(json);
}

/// Options that only set something off, or that belong to the media engine.
bool setProcessWide(EngineOption option, const void* value) {
  const auto number = [value] { return *static_cast<const int32_t*>(value); };
  const auto flag = [value] { return *static_cast<const bool*>(value); };
  switch (option) {
    case eo_listener_call_on_new_thread:
      if (flag()) ThreadManagerImp::Instance()->newSignalThread();
      return true;
    case eo_network_ignore_mask:
      mediaSettings.networkIgnoreMask = number() | MediaSettings::kLoopback;
      return true;
    case eo_auto_drop_frame:
      mediaSettings.autoDropFrame = flag();
      return true;
    case eo_auto_drop_frame_limit_bitrate_times:
      mediaSettings.autoDropFrameLimitBitrateTimes = static_cast<float>(number());
      return true;
    case eo_auto_drop_frame_target_framerate:
      mediaSettings.autoDropFrameTargetFramerate = number();
      return true;
    default:
      return false;
  }
}

/// What others have to know at once.
void tellOthers(EngineOption option, const OptionValue& value) {
  if (option == eo_video_capability_16byte_align) SetCapability16ByteAlign(std::get<bool>(value));
  if (option == eo_rest_use_get) RestFulClient::setUseGet(std::get<bool>(value));
  if (option == eo_video_codec_priority) {
    const char* const names[] = {"VP8", "H264", "VP9", "H265"};
    const auto codec = static_cast<size_t>(std::get<int32_t>(value));
    setPreferredVideoCodecName(names[codec < std::size(names) ? codec : 0]);
  }
}

}  // namespace

EngineOptions::EngineOptions()
    : values_{
          {eo_default_camera_by_type, false},
          {eo_video_publish_assist_streams, false},
          {eo_video_codec_priority, 0},
          {eo_media_connect_type, false},
          {eo_reserved_9, true},
          {eo_video_capability_16byte_align, false},
          {eo_mcu_region, std::string()},
          {eo_video_enable_simulcast, false},
          {eo_rest_use_get, true},
          {eo_reserved_1000, true},
          {eo_hardware_identifier, std::string()},
      } {
  resetEngineOptions();
  for (const auto& [option, value] : values_) tellOthers(option, value);
  webrtc::MutexLock lock(&lock_);
  keepCapability({.width = 320, .height = 240, .maxFPS = 10});
  values_[eo_video_subscribe_quality_default] = values_[eo_video_quality_default];
}

int EngineOptions::setOption(EngineOption option, const void* value) {
  if (option == eo_camera_capability_default) return setCapability(*static_cast<const CameraCapability*>(value));
  if (option == eo_reserved_12) {
    const int result = setEngineOption(eo_reserved_26, value);
    return result != WYL_Success ? result : setEngineOption(eo_reserved_27, value);
  }
  if (keep(option, value) || setProcessWide(option, value)) return WYL_Success;
  const int result = setEngineOption(option, value);
  return result != WYL_Error_Not_Implemented ? result : RTCOption::Instance()->setOption(option, value);
}

int EngineOptions::getOption(EngineOption option, void* value) const {
  if (option == eo_reserved_12) {
    bool first = false, second = false;
    getEngineOption(eo_reserved_26, &first);
    getEngineOption(eo_reserved_27, &second);
    *static_cast<bool*>(value) = first && second;
    return WYL_Success;
  }
  if (option == eo_auto_drop_frame) {
    *static_cast<bool*>(value) = mediaSettings.autoDropFrame;
    return WYL_Success;
  }
  {
    webrtc::MutexLock lock(&lock_);
    if (option == eo_camera_capability_default) {
      *static_cast<CameraCapability*>(value) = capability_;
      return WYL_Success;
    }
    if (const auto kept = values_.find(option); kept != values_.end()) {
      copyTo(value, kept->second);
      return WYL_Success;
    }
  }
  const int result = getEngineOption(option, value);
  return result != WYL_Error_Not_Implemented ? result : RTCOption::Instance()->getOption(option, value);
}

int EngineOptions::setOption(EngineOption option, const std::string& text) {
  WYL_LOG_OF(this, INFO) << "type1=" << option << ", value=" << text;
  if (option == eo_camera_capability_default) return setCapability(parseCapability(text));
  const auto form = kForms.find(option);
  if (form == kForms.end()) return WYL_Error_Not_Implemented;
  return std::visit([&](const auto& value) { return setOption(option, &value); }, form->second.parse(text));
}

std::string EngineOptions::getOption(EngineOption option) const {
  if (option == eo_camera_capability_default) return formatCapability(get<CameraCapability>(option));
  const auto form = kForms.find(option);
  if (form == kForms.end()) return "";
  OptionValue value = form->second.type;
  const int result = std::visit([&](auto& held) { return getOption(option, &held); }, value);
  return result == WYL_Success ? form->second.format(value) : "";
}

bool EngineOptions::keep(EngineOption option, const void* value) {
  webrtc::MutexLock lock(&lock_);
  const auto kept = values_.find(option);
  if (kept == values_.end()) return false;
  kept->second = readLike(kept->second, value);
  WYL_LOG_OF(this, INFO) << "type=" << option << ", value=" << loggedText(kept->second);
  tellOthers(option, kept->second);
  if (option == eo_video_quality_default || option == eo_video_ratio_default) {
    capability_ = VideoDeviceOptions::getDefaultCapability(
        static_cast<VideoQuality>(std::get<int32_t>(values_[eo_video_quality_default])),
        static_cast<VideoRatio>(std::get<int32_t>(values_[eo_video_ratio_default])));
  }
  return true;
}

int EngineOptions::setCapability(const CameraCapability& wanted) {
  if (!IsSupportedResolution(wanted)) {
    WYL_LOG_OF(this, ERROR) << "type=" << eo_camera_capability_default
                            << ",NotSupportResolution cap=" << toString(wanted);
    return WYL_Error_Video_NotSupportResolution;
  }
  webrtc::MutexLock lock(&lock_);
  CameraCapability capability = capability_;
  capability.width = wanted.width;
  capability.height = wanted.height;
  if (wanted.maxFPS != 0) capability.maxFPS = wanted.maxFPS;
  keepCapability(capability);
  SetDefaultCapability(capability);
  WYL_LOG_OF(this, INFO) << "type=" << eo_camera_capability_default << ", value=" << toString(capability);
  return WYL_Success;
}

void EngineOptions::keepCapability(const CameraCapability& capability) {
  capability_ = capability;
  values_[eo_video_quality_default] = static_cast<int32_t>(VideoDeviceOptions::getQualityByCapability(capability));
  values_[eo_video_ratio_default] = static_cast<int32_t>(VideoDeviceOptions::getRatioByCapability(capability));
}

}  // namespace rtcimp
