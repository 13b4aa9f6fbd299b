#ifndef WYL_WYLCOMMON_MODULE_DEVICEID2USERID_H_
#define WYL_WYLCOMMON_MODULE_DEVICEID2USERID_H_

#include <map>
#include <string>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/wylcommon/module/participantlimit.h"

namespace rtcimp {

/// Whose camera, microphone or screen a device id of a room names. From any thread.
///
/// Participants choose the ids of their devices, and may choose one that somebody else has. The later device goes by
/// another id here: nobody can take a device from its owner, nor hide it.
class DeviceId2UserId {
 public:
  /// False when the device was known before; it belongs to this user now.
  bool AddIdsMap(const std::string& deviceId, const std::string& userId);

  /// Empty for an unknown device.
  std::string GetUserId(const std::string& deviceId) const;

  void Remove(const std::string& deviceId);
  void RemoveUser(const std::string& userId);
  void Clear();

  /// The id here of what a participant calls `given`; a new device is entered. Empty when one of the two is, and when
  /// he has too many already.
  std::string enter(const std::string& userId, const std::string& given);
  /// The same, but empty for an unknown device.
  std::string find(const std::string& userId, const std::string& given) const;
  /// What its owner calls it.
  std::string givenId(const std::string& deviceId) const;

 private:
  struct Device {
    std::string userId, given;
  };
  using Ids = std::map<std::string, std::string>;  // By what their owner calls them.

  void add(const std::string& deviceId, const Device& device) RTC_EXCLUSIVE_LOCKS_REQUIRED(lock_);
  void remove(const std::string& deviceId) RTC_EXCLUSIVE_LOCKS_REQUIRED(lock_);

  mutable webrtc::Mutex lock_;
  std::map<std::string, Device> devices_ RTC_GUARDED_BY(lock_);
  std::map<std::string, Ids> users_ RTC_GUARDED_BY(lock_);
  ParticipantLimit limit_ RTC_GUARDED_BY(lock_){ParticipantLimit::kDevices};
};

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_MODULE_DEVICEID2USERID_H_
