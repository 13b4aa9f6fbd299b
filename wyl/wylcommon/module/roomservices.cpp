#include "wyl/wylcommon/module/roomservices.h"

#include "wyl/log/log.h"

namespace rtcimp {

bool RoomServices::mayHaveDevice(const std::string& userId, const std::string& deviceId) {
  const std::string owner = getDeviceId2UserId().GetUserId(deviceId);
  return !deviceId.empty() && (owner.empty() || owner == userId || findUser(owner).userId.empty());
}

std::string RoomServices::ownerOf(const std::string& deviceId, int32_t nodeId, const qelv::wyl::User& sender) {
  const auto node = static_cast<uint32_t>(nodeId);
  const std::string owner = findUserByNodeId(node).userId;
  const bool mayTell = sender.nodeId == kServer || sender.nodeId == node;
  const bool isOthers = !owner.empty() && owner != getSelfUser().userId;
  if (mayTell && isOthers && mayHaveDevice(owner, deviceId)) return owner;
  WYL_LOG_OF(this, INFO) << "not taken from node " << sender.nodeId << ". deviceId=" << deviceId;
  return "";
}

}  // namespace rtcimp
