#include "wyl/wylcommon/rtcoption.h"

#include "wyl/log/log.h"
#include "wyl/resultcode.h"

namespace rtcimp {

using qelv::wyl::EngineOption;
using enum EngineOption;

RTCOption* RTCOption::Instance() {
  static auto* const store = new RTCOption;
  return store;
}

RTCOption::RTCOption()
    : options_{
          {eo_audio_agc_PlayoutGainMultipleValue,
           {"type=15eo_audio_agc_PlayoutGainMultipleValue, value=", 1.0f, 0.2f, 10.0f}},
          {eo_audio_agc_RecordGainMultipleValue,
           {"type=16eo_audio_agc_RecordGainMultipleValue, value=", 1.0f, 0.2f, 10.0f}},
          {eo_audio_aec_AudioDelayOffset,
           {"type=17eo_audio_aec_AudioDelayOffset, This param is not supported.", std::nullopt}},
          {eo_audio_aec_Enable, {"type=18eo_audio_aec_Enable, value=", true}},
          {eo_audio_aec_DAEcho_Enable, {"type=19eo_audio_aec_DAEcho_Enable, value=", false}},
          {eo_audio_noiseSuppression_Enable, {"type=20eo_audio_noiseSuppression_Enable, value=", true}},
          {eo_audio_autoGainControl_Enable, {"type=21eo_audio_autoGainControl_Enable, value=", true}},
          {eo_audio_highpassFilter_Enable, {"type=22eo_audio_highpassFilter_Enable, value=", true}},
          {eo_video_renderusecapture, {"type=28eo_video_renderusecapture, value=", false}},
          {eo_audio_noiseSuppression_Level,
           {"type=29eo_audio_noiseSuppression_Level, This param is not supported.", std::nullopt}},
          {eo_dump_audio_pcm_record, {"type=30eo_dump_audio_pcm_record, This param is not supported.", std::nullopt}},
          {eo_video_resolution_lowNosupported, {"type=31eo_video_resolution_lowNosupported, value=", false}},
          {eo_video_localrender_lowfps, {"type=32eo_video_localrender_lowfps, value=", 3, 1, 3}},
          {eo_auto_change_resolution, {"type=101eo_auto_change_resolution, value=", true}},
          {eo_test_rtc_string_1, {"eo_test_rtc_string_1:=", std::string()}},
          {eo_test_rtc_int_1, {"eo_test_rtc_int_1:=", 0}},
      } {}

int32_t RTCOption::setOption(EngineOption type, const void* value) {
  if (type == eo_use_magnification) {
    WYL_LOG_OF(this, INFO) << " not support use_magnification";
    return WYL_Success;
  }

  webrtc::MutexLock lock(&lock_);
  const auto found = options_.find(type);
  if (found == options_.end()) return WYL_Error_Not_Implemented;
  Option& option = found->second;
  if (!option.value) {
    WYL_LOG_OF(this, INFO) << option.logged;
    return WYL_Error_Not_Implemented;
  }

  const OptionValue given = readLike(*option.value, value);
  const bool accepted = !option.minimum || (*option.minimum <= given && given <= *option.maximum);
  if (!accepted && std::holds_alternative<float>(given)) {
    WYL_LOG_OF(this, WARNING) << "invalid value: [0.2, 10.0], curr=" << loggedText(given);
  } else {
    WYL_LOG_OF(this, INFO) << option.logged << loggedText(given);
  }
  if (!accepted) return WYL_Error_Invalid_Arg;
  option.value = given;
  return WYL_Success;
}

int32_t RTCOption::getOption(EngineOption type, void* value) const {
  if (type == eo_use_magnification) {
    WYL_LOG_OF(this, INFO) << " not support use_magnification";
    *static_cast<bool*>(value) = false;
    return WYL_Success;
  }

  webrtc::MutexLock lock(&lock_);
  const auto found = options_.find(type);
  if (found == options_.end() || !found->second.value) return WYL_Error_Not_Implemented;
  copyTo(value, *found->second.value);
  return WYL_Success;
}

void RTCOption::setTempDir(const std::string& folder) {
  WYL_LOG_OF(this, INFO) << "tempdir=" << folder;
  webrtc::MutexLock lock(&lock_);
  tempdir_ = folder;
}

std::string RTCOption::getTempDir() const {
  webrtc::MutexLock lock(&lock_);
  return tempdir_;
}

void RTCOption::setRTC_LOGStats(bool on) {
  WYL_LOG_OF(this, INFO) << "RTC_LOGStats=" << on;
  webrtc::MutexLock lock(&lock_);
  RTC_LOGStats_ = on;
}

bool RTCOption::getRTC_LOGStats() const {
  webrtc::MutexLock lock(&lock_);
  return RTC_LOGStats_;
}

}  // namespace rtcimp
