#ifndef WYL_WYLCOMMON_MODULE_DEVICEID2USERID_H_
#define WYL_WYLCOMMON_MODULE_DEVICEID2USERID_H_

#include <map>
#include <string>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"

namespace rtcimp {

/// Whose camera, microphone or screen a device id of a room names. From any thread.
class DeviceId2UserId {
 public:
  /// False when the device was known before; it belongs to this user now.
  bool AddIdsMap(const std::string& deviceId, const std::string& userId);

  /// Empty for an unknown device.
  std::string GetUserId(const std::string& deviceId) const;

  void Remove(const std::string& deviceId);
  void Clear();

 private:
  mutable webrtc::Mutex lock_;
  std::map<std::string, std::string> deviceIds_ RTC_GUARDED_BY(lock_);
};

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_MODULE_DEVICEID2USERID_H_
