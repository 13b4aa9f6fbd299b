#include "wyl/devicemanager/deviceids.h"

#include <algorithm>

#include "rtc_base/helpers.h"
#include "wyl/thread/processend.h"

namespace rtcimp {

void DeviceIds::setOwner(const std::string& userId) {
  webrtc::MutexLock lock(&lock_);
  constexpr size_t kLongest = 1000;  // Every join lists all devices, and their ids stay.
  owner_ = userId.size() <= kLongest ? userId : "";
}

std::string DeviceIds::idOf(DeviceKind kind, const std::string& realid) {
  webrtc::MutexLock lock(&lock_);
  const std::string owner = kind == DeviceKind::screen ? "" : owner_;
  const auto known = std::ranges::find_if(devices_, [&](const Device& device) {
    return device.kind == kind && device.realid == realid && (device.owner.empty() || device.owner == owner);
  });
  if (known != devices_.end()) return known->id;
  if (isProcessEnding()) return "";  // There are no random numbers any more.
  devices_.push_back({kind, realid, owner, (owner.empty() ? "" : owner + "_") + rtc::CreateRandomUuid()});
  return devices_.back().id;
}

std::string DeviceIds::realidOf(DeviceKind kind, const std::string& id) const {
  webrtc::MutexLock lock(&lock_);
  const auto known =
      std::ranges::find_if(devices_, [&](const Device& device) { return device.kind == kind && device.id == id; });
  return known == devices_.end() ? "" : known->realid;
}

}  // namespace rtcimp
