#ifndef WYL_WYLCOMMON_OFFERED_DEVICEIDCOMPATIBILITY_H_
#define WYL_WYLCOMMON_OFFERED_DEVICEIDCOMPATIBILITY_H_

#include <map>
#include <string>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"

namespace rtcimp {

/// Some clients name their devices without their user: "mic" in place of "anna_mic". This gives the full name. From any
/// thread.
class DeviceIdCompatibilityManager {
 public:
  /// A device keeps the name that it was given first, whoever is named later.
  std::string GetCompatibleId(const std::string& userId, const std::string& deviceId);

  static std::string MakeCompatibleId(const std::string& userId, const std::string& deviceId);

 private:
  webrtc::Mutex lock_;
  std::map<std::string, std::string> compatibleIds_ RTC_GUARDED_BY(lock_);
};

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_OFFERED_DEVICEIDCOMPATIBILITY_H_
