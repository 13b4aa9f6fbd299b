#include "wyl/wylcommon/options/rtcoption.h"

#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/options/engineoptiontable.h"
#include "wyl/wylcommon/values/capabilitytable.h"

namespace rtcimp {

using namespace qelv::wyl;

namespace {

constexpr CameraCapability kFirstCapability = {.width = 320, .height = 240, .maxFPS = 10};

std::string limitText(const OptionValue& limit) {
  const float* const number = std::get_if<float>(&limit);
  return number ? withDigits(*number, 1) : loggedText(limit);
}

}  // namespace

RTCOption* RTCOption::Instance() {
  static auto* const store = new RTCOption;
  return store;
}

RTCOption::RTCOption() {
  webrtc::MutexLock lock(&lock_);
  for (const EngineOptionRow& row : engineOptionTable()) values_[row.option] = row.form.type;
  keepCapability(kFirstCapability);
}

void RTCOption::beginAnew() {
  {
    webrtc::MutexLock lock(&lock_);
    for (const EngineOptionRow& row : engineOptionTable()) {
      if (row.life == EngineOptionRow::Life::engine) values_[row.option] = row.form.type;
    }
    keepCapability(kFirstCapability);
  }
  SetCapability16ByteAlign(get<bool>(eo_video_capability_16byte_align));
}

int32_t RTCOption::setOption(EngineOption option, const void* value) {
  if (!value) return WYL_Error_Invalid_Arg;
  if (option == eo_camera_capability_default) return setCapability(*static_cast<const CameraCapability*>(value));
  if (option == eo_reserved_12) {
    setOption(eo_reserved_26, value);
    return setOption(eo_reserved_27, value);
  }
  if (option == eo_use_magnification) {
    WYL_LOG_OF(this, INFO) << " not support use_magnification";
    return WYL_Success;
  }

  const EngineOptionRow* const row = findEngineOption(option);
  if (!row) return WYL_Error_Not_Implemented;
  if (row->access == EngineOptionRow::Access::none) {
    WYL_LOG_OF(this, INFO) << row->logged << ", This param is not supported.";
    return WYL_Error_Not_Implemented;
  }
  const OptionValue given = readLike(row->form.type, value);
  if (!row->form.accepts(given)) {
    WYL_LOG_OF(this, WARNING) << "invalid value: [" << limitText(*row->form.minimum) << ", "
                              << limitText(*row->form.maximum) << "], curr=" << loggedText(given);
    return WYL_Error_Invalid_Arg;
  }
  WYL_LOG_OF(this, INFO) << (row->logged ? row->logged : "type=" + std::to_string(option) + ", value=")
                         << loggedText(given);
  {
    webrtc::MutexLock lock(&lock_);
    values_[option] = given;
    if (option == eo_video_quality_default || option == eo_video_ratio_default) followQualityAndRatio();
  }
  if (option == eo_video_capability_16byte_align) SetCapability16ByteAlign(std::get<bool>(given));
  return WYL_Success;
}

int32_t RTCOption::getOption(EngineOption option, void* value) const {
  if (!value) return WYL_Error_Invalid_Arg;
  if (option == eo_camera_capability_default) {
    *static_cast<CameraCapability*>(value) = capability();
    return WYL_Success;
  }
  if (option == eo_use_magnification) WYL_LOG_OF(this, INFO) << " not support use_magnification";
  const EngineOptionRow* const row = findEngineOption(option);
  const bool isReadable =
      row ? row->access == EngineOptionRow::Access::full : option == eo_reserved_12 || option == eo_use_magnification;
  if (!isReadable) return WYL_Error_Not_Implemented;
  copyTo(value, this->value(option));
  return WYL_Success;
}

int32_t RTCOption::setText(EngineOption option, const std::string& text) {
  WYL_LOG_OF(this, INFO) << "type1=" << option << ", value=" << text;
  const EngineOptionRow* const row = findEngineOption(option);
  const OptionForm form = row ? row->form : OptionForm{false};
  return std::visit([&](const auto& value) { return setOption(option, &value); }, form.parse(text));
}

std::string RTCOption::getText(EngineOption option) const {
  const EngineOptionRow* const row = findEngineOption(option);
  const OptionForm form = row ? row->form : OptionForm{false};
  OptionValue value = form.type;
  const int result = std::visit([&](auto& held) { return getOption(option, &held); }, value);
  return result == WYL_Success ? form.format(value) : "";
}

OptionValue RTCOption::value(EngineOption option) const {
  if (option == eo_reserved_12) return get<bool>(eo_reserved_26) && get<bool>(eo_reserved_27);
  webrtc::MutexLock lock(&lock_);
  const auto found = values_.find(option);
  return found == values_.end() ? false : found->second;
}

CameraCapability RTCOption::capability() const {
  webrtc::MutexLock lock(&lock_);
  return capability_;
}

int32_t RTCOption::setCapability(const CameraCapability& wanted) {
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

void RTCOption::keepCapability(const CameraCapability& capability) {
  capability_ = capability;
  values_[eo_video_quality_default] = static_cast<int32_t>(VideoDeviceOptions::getQualityByCapability(capability));
  values_[eo_video_ratio_default] = static_cast<int32_t>(VideoDeviceOptions::getRatioByCapability(capability));
}

void RTCOption::followQualityAndRatio() {
  capability_ = VideoDeviceOptions::getDefaultCapability(
      static_cast<VideoQuality>(std::get<int32_t>(values_[eo_video_quality_default])),
      static_cast<VideoRatio>(std::get<int32_t>(values_[eo_video_ratio_default])));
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
