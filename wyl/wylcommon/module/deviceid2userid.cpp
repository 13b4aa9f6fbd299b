#include "wyl/wylcommon/module/deviceid2userid.h"

#include "wyl/log/log.h"

namespace rtcimp {

bool DeviceId2UserId::AddIdsMap(const std::string& deviceId, const std::string& userId) {
  webrtc::MutexLock lock(&lock_);
  const bool isNew = deviceIds_.insert_or_assign(deviceId, userId).second;
  WYL_LOG_OF(this, VERBOSE) << (isNew ? "deviceId = " : "update deviceId = ") << deviceId << ",userId" << userId
                            << ",size = " << deviceIds_.size();
  return isNew;
}

std::string DeviceId2UserId::GetUserId(const std::string& deviceId) const {
  if (deviceId.empty()) return "";
  webrtc::MutexLock lock(&lock_);
  const auto found = deviceIds_.find(deviceId);
  return found != deviceIds_.end() ? found->second : "";
}

void DeviceId2UserId::Remove(const std::string& deviceId) {
  webrtc::MutexLock lock(&lock_);
  deviceIds_.erase(deviceId);
}

void DeviceId2UserId::Clear() {
  webrtc::MutexLock lock(&lock_);
  deviceIds_.clear();
}

}  // namespace rtcimp
