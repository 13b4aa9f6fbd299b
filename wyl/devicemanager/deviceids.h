#ifndef WYL_DEVICEMANAGER_DEVICEIDS_H_
#define WYL_DEVICEMANAGER_DEVICEIDS_H_

#include <string>
#include <vector>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"

namespace rtcimp {

enum class DeviceKind { camera, microphone, speaker, screen };

/// The ids under which rooms know devices. The system's own would be the same for two people with the same webcam. From
/// any thread.
class DeviceIds {
 public:
  /// From now on, cameras, microphones and speakers carry the user's id in front of theirs. Those that somebody else
  /// had get another one: nobody sees who was here before.
  void setOwner(const std::string& userId);

  /// A device keeps its id as long as the owner is the same, also while it is unplugged. One that it was given without
  /// an owner, it keeps for good.
  std::string idOf(DeviceKind kind, const std::string& realid);

  /// For any id that a device of that kind was ever given; empty for others.
  std::string realidOf(DeviceKind kind, const std::string& id) const;

 private:
  struct Device {
    DeviceKind kind;
    std::string realid, owner, id;
  };

  mutable webrtc::Mutex lock_;
  std::string owner_ RTC_GUARDED_BY(lock_);
  std::vector<Device> devices_ RTC_GUARDED_BY(lock_);
};

}  // namespace rtcimp

#endif  // WYL_DEVICEMANAGER_DEVICEIDS_H_
