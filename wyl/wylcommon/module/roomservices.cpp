#include "wyl/wylcommon/module/roomservices.h"

#include "wyl/log/log.h"
#include "wyl/wylcommon/module/deviceid2userid.h"

namespace rtcimp {

bool RoomServices::isOfOthers(const std::string& deviceId) {
  const std::string owner = getDeviceId2UserId().GetUserId(deviceId);
  return !owner.empty() && owner != getSelfUser().userId;
}

qelv::wyl::User RoomServices::senderOf(uint32_t node) const {
  qelv::wyl::User sender = findUserByNodeId(node);
  const bool isOther = !sender.userId.empty() && sender.userId != getSelfUser().userId;
  sender.nodeId = isServer(node) && !isOther ? kServer : node;
  return sender;
}

std::string RoomServices::subjectOf(int32_t nodeId, const qelv::wyl::User& sender) const {
  const std::string userId = findUserByNodeId(static_cast<uint32_t>(nodeId)).userId;
  if (maySpeakFor(nodeId, sender) && userId != getSelfUser().userId) return userId;
  WYL_LOG_OF(this, INFO) << "not taken from node " << sender.nodeId << " about " << nodeId;
  return "";
}

}  // namespace rtcimp
