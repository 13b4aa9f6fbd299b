#ifndef WYL_DEVICEMANAGER_DEVICEIDS_H_
#define WYL_DEVICEMANAGER_DEVICEIDS_H_

#include <map>
#include <string>
#include <utility>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"

namespace rtcimp {

enum class DeviceKind { camera, microphone, speaker, screen };

/// The ids under which rooms know devices. The system's own would be the same for two people with the same webcam. From
/// any thread.
class DeviceIds {
 public:
  /// Devices that are seen for the first time from now on carry the user's id in front of theirs.
  void setOwner(const std::string& userId);

  /// A device keeps the id that it was given first, also while it is unplugged.
  std::string idOf(DeviceKind kind, const std::string& realid);

  /// Empty for an id that was not given to a device of that kind.
  std::string realidOf(DeviceKind kind, const std::string& id) const;

 private:
  mutable webrtc::Mutex lock_;
  std::string owner_ RTC_GUARDED_BY(lock_);
  std::map<std::pair<DeviceKind, std::string>, std::string> ids_ RTC_GUARDED_BY(lock_);  // By real id.
};

}  // namespace rtcimp

#endif  // WYL_DEVICEMANAGER_DEVICEIDS_H_
