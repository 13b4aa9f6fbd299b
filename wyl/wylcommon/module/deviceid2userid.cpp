#include "wyl/wylcommon/module/deviceid2userid.h"

#include "rtc_base/helpers.h"
#include "wyl/log/log.h"

namespace rtcimp {

bool DeviceId2UserId::AddIdsMap(const std::string& deviceId, const std::string& userId) {
  webrtc::MutexLock lock(&lock_);
  const auto known = devices_.find(deviceId);
  const bool isNew = known == devices_.end();
  if (isNew || known->second.userId != userId) {
    remove(deviceId);
    add(deviceId, {userId, deviceId});
  }
  WYL_LOG_OF(this, VERBOSE) << (isNew ? "deviceId = " : "update deviceId = ") << deviceId << ",userId" << userId
                            << ",size = " << devices_.size();
  return isNew;
}

std::string DeviceId2UserId::GetUserId(const std::string& deviceId) const {
  if (deviceId.empty()) return "";
  webrtc::MutexLock lock(&lock_);
  const auto found = devices_.find(deviceId);
  return found != devices_.end() ? found->second.userId : "";
}

void DeviceId2UserId::Remove(const std::string& deviceId) {
  webrtc::MutexLock lock(&lock_);
  remove(deviceId);
}

void DeviceId2UserId::RemoveUser(const std::string& userId) {
  webrtc::MutexLock lock(&lock_);
  const auto user = users_.extract(userId);
  if (user.empty()) return;
  for (const auto& [given, deviceId] : user.mapped()) devices_.erase(deviceId);
}

void DeviceId2UserId::Clear() {
  webrtc::MutexLock lock(&lock_);
  devices_.clear();
  users_.clear();
  limit_.clear();
}

std::string DeviceId2UserId::enter(const std::string& userId, const std::string& given) {
  if (userId.empty() || given.empty()) return "";
  webrtc::MutexLock lock(&lock_);
  const Ids& ids = users_[userId];
  if (const auto known = ids.find(given); known != ids.end()) return known->second;
  if (!limit_.allows(userId, ids.size() + 1)) return "";
  const std::string deviceId = devices_.contains(given) ? userId + "_" + rtc::CreateRandomUuid() : given;
  add(deviceId, {userId, given});
  return deviceId;
}

std::string DeviceId2UserId::find(const std::string& userId, const std::string& given) const {
  webrtc::MutexLock lock(&lock_);
  const auto user = users_.find(userId);
  if (user == users_.end()) return "";
  const auto device = user->second.find(given);
  return device != user->second.end() ? device->second : "";
}

std::string DeviceId2UserId::givenId(const std::string& deviceId) const {
  webrtc::MutexLock lock(&lock_);
  const auto found = devices_.find(deviceId);
  return found != devices_.end() ? found->second.given : "";
}

void DeviceId2UserId::add(const std::string& deviceId, const Device& device) {
  devices_[deviceId] = device;
  users_[device.userId][device.given] = deviceId;
}

void DeviceId2UserId::remove(const std::string& deviceId) {
  const auto device = devices_.extract(deviceId);
  if (device.empty()) return;
  const auto user = users_.find(device.mapped().userId);
  user->second.erase(device.mapped().given);
  if (user->second.empty()) users_.erase(user);
}

}  // namespace rtcimp
