#include "wyl/video/videocontext.h"

#include <algorithm>

namespace rtcimp {

using qelv::wyl::Camera;
using qelv::wyl::DeviceStatus;
using qelv::wyl::UserStatus;

MediaId VideoContext::mediaOf(const std::string& deviceId) const {
  const std::string owner = room.getDeviceId2UserId().GetUserId(deviceId);
  const std::string& self = room.getSelfUser().userId;
  const Camera* const own = owner.empty() ? cameras.findLocalCamera(deviceId) : nullptr;  // By an id of before.
  return {.userId = own ? self : owner,
          .deviceId = own ? own->id : deviceId,
          .type = MediaType::video,
          .isself = own || (!owner.empty() && owner == self)};
}

void VideoContext::UpdateUserCameraStatus(const std::string& userId) const {
  const std::vector<Camera> owned = cameras.camerasOf(userId);
  const bool isOn = std::any_of(owned.begin(), owned.end(), [](const Camera& camera) {
    return camera.status == DeviceStatus::published || camera.status == DeviceStatus::muted;
  });
  UserStatus status;
  if (!owned.empty()) status.setFlag(UserStatus::kHasCamera);
  if (isOn) status.setFlag(UserStatus::kCameraOn);
  room.updateUserStatus(userId, UserStatus::kHasCamera | UserStatus::kCameraOn, status);
}

}  // namespace rtcimp
