#ifndef WYL_WYLCOMMON_RTCOPTION_H_
#define WYL_WYLCOMMON_RTCOPTION_H_

#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/engineoption.h"
#include "wyl/wylcommon/optionvalue.h"

namespace rtcimp {

/// The engine options of sound processing and local video. They outlive the engine: what was set stays set until the
/// process ends. From any thread.
class RTCOption {
 public:
  static RTCOption* Instance();

  RTCOption();

  /// `value` points to the type that `EngineOption` names. A refused value leaves the old one in place.
  int32_t setOption(qelv::wyl::EngineOption option, const void* value);
  int32_t getOption(qelv::wyl::EngineOption option, void* value) const;

  /// The folder of the kit's own files.
  void setTempDir(const std::string& folder);
  std::string getTempDir() const;

  /// Whether statistics are logged.
  void setRTC_LOGStats(bool on);
  bool getRTC_LOGStats() const;

 private:
  struct Option {
    const char* logged;                // What its log line begins with.
    std::optional<OptionValue> value;  // Holds the type that callers' pointers point to; nothing when not supported.
    std::optional<OptionValue> minimum{}, maximum{};
  };

  mutable webrtc::Mutex lock_;
  std::map<qelv::wyl::EngineOption, Option> options_ RTC_GUARDED_BY(lock_);
  std::string tempdir_ RTC_GUARDED_BY(lock_);
  bool RTC_LOGStats_ RTC_GUARDED_BY(lock_) = false;
};

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_RTCOPTION_H_
