#ifndef WYL_WYLENGINE_ENGINEOPTIONS_H_
#define WYL_WYLENGINE_ENGINEOPTIONS_H_

#include <cstdint>
#include <map>
#include <string>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/engineoption.h"
#include "wyl/videooption.h"
#include "wyl/wylcommon/optionvalue.h"

namespace rtcimp {

/// The engine's options. It keeps those that the engine and the rooms read, and leads the others to whom they concern.
/// From any thread.
class EngineOptions {
 public:
  using EngineOption = qelv::wyl::EngineOption;

  EngineOptions();

  /// `value` points to the type that `EngineOption` names.
  int setOption(EngineOption option, const void* value);
  int getOption(EngineOption option, void* value) const;

  /// The same as text: "true" and "false", numbers, the words of qualities, ratios and codecs, a capability as JSON. A
  /// text that means nothing stands for the option's usual value.
  int setOption(EngineOption option, const std::string& text);
  std::string getOption(EngineOption option) const;

  /// An option whose type the caller knows.
  template <typename Value>
  Value get(EngineOption option) const {
    Value value{};
    getOption(option, &value);
    return value;
  }

 private:
  /// Stores an option of the engine's own; false when it is none.
  bool keep(EngineOption option, const void* value);

  int setCapability(const qelv::wyl::CameraCapability& wanted);
  void keepCapability(const qelv::wyl::CameraCapability& capability) RTC_EXCLUSIVE_LOCKS_REQUIRED(lock_);

  mutable webrtc::Mutex lock_;
  std::map<EngineOption, OptionValue> values_ RTC_GUARDED_BY(lock_);
  qelv::wyl::CameraCapability capability_ RTC_GUARDED_BY(lock_);  // What is captured and published by default.
};

}  // namespace rtcimp

#endif  // WYL_WYLENGINE_ENGINEOPTIONS_H_
