#include "wyl/wylcommon/offered/deviceidcompatibility.h"

namespace rtcimp {

std::string DeviceIdCompatibilityManager::GetCompatibleId(const std::string& userId, const std::string& deviceId) {
  webrtc::MutexLock lock(&lock_);
  return compatibleIds_.try_emplace(deviceId, MakeCompatibleId(userId, deviceId)).first->second;
}

std::string DeviceIdCompatibilityManager::MakeCompatibleId(const std::string& userId, const std::string& deviceId) {
  return deviceId.find('_') != std::string::npos ? deviceId : userId + "_" + deviceId;
}

}  // namespace rtcimp
