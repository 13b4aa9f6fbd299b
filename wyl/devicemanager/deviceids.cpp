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
  std::string& id = ids_[{kind, realid}];
  if (id.empty() && isProcessEnding()) return "";  // There are no random numbers any more.
  if (id.empty()) id = (owner_.empty() ? "" : owner_ + "_") + rtc::CreateRandomUuid();
  return id;
}

std::string DeviceIds::realidOf(DeviceKind kind, const std::string& id) const {
  webrtc::MutexLock lock(&lock_);
  const auto entry =
      std::ranges::find_if(ids_, [&](const auto& known) { return known.first.first == kind && known.second == id; });
  return entry == ids_.end() ? "" : entry->first.second;
}

}  // namespace rtcimp
