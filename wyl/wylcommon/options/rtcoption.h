#ifndef WYL_WYLCOMMON_OPTIONS_RTCOPTION_H_
#define WYL_WYLCOMMON_OPTIONS_RTCOPTION_H_

#include <cstdint>
#include <map>
#include <string>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/engineoption.h"
#include "wyl/videooption.h"
#include "wyl/wylcommon/options/optionvalue.h"

namespace rtcimp {

/// The engine options of the process, and two further settings. What there is and how long it lasts stands in
/// engineoptiontable.cpp. From any thread.
class RTCOption {
 public:
  using EngineOption = qelv::wyl::EngineOption;

  static RTCOption* Instance();

  RTCOption();

  /// For a new engine: options that live as long as one get their first values.
  void beginAnew();

  /// `value` points to the type that `EngineOption` names. A refused value leaves the old one in place.
  int32_t setOption(EngineOption option, const void* value);
  int32_t getOption(EngineOption option, void* value) const;

  /// The same as text: "true" and "false", numbers, the words of qualities, ratios and codecs. A text that means
  /// nothing stands for the option's usual value. Not for `eo_camera_capability_default`.
  int32_t setText(EngineOption option, const std::string& text);
  std::string getText(EngineOption option) const;

  /// For the kit itself, which knows the types and may read everything. False for an option without a value.
  OptionValue value(EngineOption option) const;
  template <typename Value>
  Value get(EngineOption option) const {
    return std::get<Value>(value(option));
  }

  /// `eo_camera_capability_default`: what is captured and published by default.
  qelv::wyl::CameraCapability capability() const;

  /// The folder of the kit's own files.
  void setTempDir(const std::string& folder);
  std::string getTempDir() const;

  /// Whether statistics are logged.
  void setRTC_LOGStats(bool on);
  bool getRTC_LOGStats() const;

 private:
  int32_t setCapability(const qelv::wyl::CameraCapability& wanted);

  /// The default capability, quality and ratio follow each other.
  void keepCapability(const qelv::wyl::CameraCapability& capability) RTC_EXCLUSIVE_LOCKS_REQUIRED(lock_);
  void followQualityAndRatio() RTC_EXCLUSIVE_LOCKS_REQUIRED(lock_);

  mutable webrtc::Mutex lock_;
  std::map<EngineOption, OptionValue> values_ RTC_GUARDED_BY(lock_);
  qelv::wyl::CameraCapability capability_ RTC_GUARDED_BY(lock_);
  std::string tempdir_ RTC_GUARDED_BY(lock_);
  bool RTC_LOGStats_ RTC_GUARDED_BY(lock_) = false;
};

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_OPTIONS_RTCOPTION_H_
